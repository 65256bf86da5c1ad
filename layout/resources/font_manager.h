// The twelve fonts of on-screen text. A slot takes "cf:font_N.knt" if that has the digest written beside it,
// and the fallback font otherwise. Slots count from 0, their files from 1. Any thread may call; what drawing
// asks for is in oxu/font.h.
#pragma once
#include "libvisout/src/oxu/font.h"

namespace mv {

constexpr u32 NUM_FONT_SIZES = std::size(FONT_SIZES);

constexpr u32 pixelsOfAllFontSizes() {  // a square of each
    u32 sum = 0;
    for (const s32 size : FONT_SIZES) sum += u32(size * size);
    return sum;
}

// FontMetrics of the largest size, not rounded.
struct FontScaleMetrics {
    float ascent, descent, extent, line_spacing;
};

namespace FontManager {

constexpr u32 NUM_SLOTS = 12;

// One of these comes before `init`.
void loadFallbackFont(const char* name);  // from the flash archive
void setFallbackFont(u32 length, const void* data);
void init(int priority);  // of the thread "font"

bool isLoaded(u32 slot);                            // with its own file
bool getFontInfo(u32 slot, u8 digest[32]);          // false unless it is
u16 findByDigest(const u8 digest[32]);              // an unknown one selects slot 0
const FontScaleMetrics* getScaleMetrics(u32 slot);  // null while it has no face
void dump();

void ageGlyphCache(u32 ms);  // once a pass

// ---- New files. Who writes a slot's files holds the slot, which keeps a reload waiting.
bool procure(u32 slot);  // false: somebody has it
void release(u32 slot);
// -1: no such slot. It has no face until the thread has read the files, which then counts as a change.
int reloadFont(u32 slot);
enum : u32 { FOR_JSON_RPC, FOR_DISPLAYS, NUM_CHANGE_KINDS };
bool takeChanged(u32 slot, u32 kind);

}  // namespace FontManager

namespace Emoticons {
// Once, as high as the ascent of slot 0 and no higher than their size. Without that face there are none.
void render();
}  // namespace Emoticons

}  // namespace mv
