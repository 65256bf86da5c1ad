// What drawing needs of fonts. The layout's font manager owns the records; a glyph's holds until the next
// glyph is asked for. Only the render thread asks.
#pragma once
#include <iterator>

#include "lib/util/types.h"

namespace mv {

constexpr s32 FONT_SIZES[] = {8, 12, 16, 20, 24, 28, 36, 48, 72, 96, 144};  // in pixels

namespace Text {
// Of the largest size that is not larger, or of the smallest.
constexpr u16 fontSizeIndex(s32 pixels) {
    u16 index = std::size(FONT_SIZES) - 1;
    while (index > 0 && FONT_SIZES[index] > pixels) --index;
    return index;
}
}  // namespace Text

struct FontRef {
    u16 slot;        // 0 to 11
    u16 size_index;  // into FONT_SIZES

    constexpr u32 word() const { return u32(slot) << 16 | size_index; }
    static constexpr FontRef fromWord(u32 word) { return {u16(word >> 16), u16(word)}; }
    bool operator==(const FontRef&) const = default;
};

struct FontMetrics {
    s32 ascent;        // of the baseline, below the top of a line
    s32 descent;       // not positive
    s32 extent;        // ascent - descent: the height of one line
    s32 line_spacing;  // from baseline to baseline
};

struct Glyph {
    s16 left;  // of the mask, from the pen
    s16 top;   // of the mask, above the baseline
    u16 advance;
    u16 width, height, pitch;
    u8* mask;  // coverage, 0 to 128
};

struct EmoticonBitmap {
    u16 width, height;
    u32 pitch;  // in pixels
    u32* pixels;
};

// ---- Answered by the layout. Null where a font, a size or a glyph is not there.

namespace FontManager {
const FontMetrics* getFont(FontRef font);
const Glyph* getGlyph(FontRef font, u32 code);
}  // namespace FontManager

namespace Emoticons {
// Whether the codes begin with an emoticon's characters; if so, with which, and how many they are.
bool find(u32 count, const u32* codes, u32* index, u32* length);
const EmoticonBitmap* getBitmap(FontRef font, u32 index);
}  // namespace Emoticons

}  // namespace mv
