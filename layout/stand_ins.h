// Stands in for the layouts, which the card can't show yet. Whoever builds a piece of them takes its names
// out of here.
#pragma once
#include "lib/util/types.h"

namespace mv {

struct ImageManifest {
    static void init() {}
    static bool getBackgroundPath(const u8 digest[32], char* path);
    // Null without a picture that can be drawn.
    static const struct BitmapImage* findImage(const u8* /*digest*/) { return nullptr; }
    static const struct BitmapImage* findVideoLossImage(const u8* /*digest*/) { return nullptr; }
};
namespace FontManager {
inline void loadFallbackFont(const char* /*name*/) {}
inline void init(int /*priority*/) {}
inline u32 findByDigest(const u8* /*digest*/) { return 0; }
inline void ageGlyphCache(u32 /*ms*/) {}
inline bool takeChanged(u32 /*slot*/, u32 /*kind*/) { return false; }
inline bool getFontInfo(u32 /*slot*/, u8* /*digest*/) { return false; }
}  // namespace FontManager
struct AnalogClock {
    static void loadFaces() {}
};

}  // namespace mv
