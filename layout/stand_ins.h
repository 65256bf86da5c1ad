// Stands in for the layouts, which the card can't show yet. Whoever builds a piece of them takes its names
// out of here.
#pragma once
#include "lib/util/types.h"
#include "zyk/kprintf.h"

namespace mv {

struct ImageManifest {
    static void init() {}
};
namespace FontManager {
inline void loadFallbackFont(const char* /*name*/) {}
inline void init(int /*priority*/) {}
}  // namespace FontManager
struct DataDriverMgr {
    static void registerAll() {}
};
struct LayoutTheme {
    static void initAll() {}
};
struct AnalogClock {
    static void loadFaces() {}
};
struct LayoutMgr {
    static void init(u32 /*objects*/) {}
    static int setLayout(u32 /*display*/, const char* /*json*/, u32 /*length*/, u32 /*scale_mode*/,
                         char* /*errors*/, u32 /*size*/) {
        puts("Layouts are not there yet");
        return -1;
    }
};

}  // namespace mv
