// The faces of the font slots, and the glyphs rendered from them: for each size a table with its own pixels,
// in which a new glyph replaces the one that was least used in the last two minutes. One mutex guards it all,
// so a face can be replaced while the renderer draws. Glyphs are asked for with FontManager::getGlyph.
#pragma once
#include "fs/ftsystem.h"
#include "fs/objects/filesys.h"
#include "layout/resources/font_manager.h"

namespace mv {

namespace GlyphCache {

constexpr u32 ENTRIES_PER_SIZE = 480;
constexpr u32 MEMORY_BYTES = ENTRIES_PER_SIZE * pixelsOfAllFontSizes();

bool init(void* memory);  // false: FreeType has none. Without `memory` no glyph is found.
bool openFace(u32 slot, ZAQFile* file, const char* path);  // as FontFace::open

// ---- Sizes, by their index
constexpr u32 numSizes() { return NUM_FONT_SIZES; }
constexpr s32 largestSize() { return FONT_SIZES[NUM_FONT_SIZES - 1]; }
constexpr u32 nextSmallerSize(u32 index) { return index > 0 && index < numSizes() ? index - 1 : index; }
constexpr u32 nextLargerSize(u32 index) { return index < numSizes() - 1 ? index + 1 : index; }
constexpr u32 nearestSize(s32 pixels) {  // of two that are as near, the smaller
    u32 index = 0;
    while (index < numSizes() - 1 && (FONT_SIZES[index] + FONT_SIZES[index + 1]) / 2 < pixels) ++index;
    return index;
}

// ---- For finding faults
void clear();
void dumpSize(FontRef font);
bool selfTest(FontRef font, const char* name);
bool selfTestAllSizes(FontRef font, const char* name);

}  // namespace GlyphCache

namespace FontManager {
void clearSlot(u32 slot);  // closes its face, and forgets its glyphs
FT_Library getLibrary();
}  // namespace FontManager

}  // namespace mv
