#include "layout/resources/font_face.h"

#include FT_SIZES_H

#include <utility>

#include "libvisout/src/oxu/colour.h"
#include "zyk/kprintf.h"

namespace mv {

// FreeType counts in 64ths of a pixel.
static s32 wholePixels(FT_Pos length) { return s32((length + 63) >> 6); }
static float pixels(FT_Pos length) { return float(length) / 64; }

// ---- Opening

FontFile FontFile::read(ZAQFile* file, const char* path) {
    if (file->open(path, 'r') < 0) return {};
    FontFile copy = {nullptr, u32(file->size())};
    if (copy.size > 0) copy.bytes = static_cast<u8*>(ft_alloc(nullptr, long(copy.size)));
    if (copy.bytes && file->read(copy.bytes, copy.size) != int(copy.size)) copy.release();
    file->close();
    return copy;
}

void FontFile::release() {
    if (bytes) ft_free(nullptr, std::exchange(bytes, nullptr));
}

bool FontFace::open(FT_Library library, FontFile file, const char* path) {
    if (isOpen()) {
        file.release();
        return false;
    }
    _file = file;
    _stream = {};
    _stream.base = file.bytes;
    _stream.size = file.size;

    if (file.bytes) {
        const FT_Error error = ft_open_face(library, &_stream, &_face);
        if (error == FT_Err_Unknown_File_Format)
            kprintf("%s: not a supported font file format\n", path);
        else if (error)
            kprintf("%s: error %d opening face\n", path, error);
        else if (!FT_IS_SCALABLE(_face))
            kprintf("%s: not a scalable face\n", path);
        else {
            makeSizes();
            return true;
        }
    }
    close();
    return false;
}

void FontFace::makeSizes() {
    for (u32 i = 0; i < NUM_FONT_SIZES; ++i) {
        _sizes[i] = {};
        FT_Size size;
        if (FT_New_Size(_face, &size)) continue;
        if (FT_Activate_Size(size) || FT_Set_Pixel_Sizes(_face, 0, FT_UInt(FONT_SIZES[i]))) {
            FT_Done_Size(size);
            continue;
        }
        const FT_Size_Metrics& m = size->metrics;
        const FT_Pos extent = m.ascender - m.descender;
        _sizes[i] = {
            size,
            {wholePixels(m.ascender), wholePixels(m.descender), wholePixels(extent), wholePixels(m.height)}};
        _scaleMetrics = {pixels(m.ascender), pixels(m.descender), pixels(extent), pixels(m.height)};
    }
}

void FontFace::close() {
    if (_face) FT_Done_Face(std::exchange(_face, nullptr));
    _file.release();
}

// ---- Glyphs

// Half of a pixel's coverage is its own, the rest that of its four neighbours.
static u8 softened(const FT_Bitmap& bitmap, s32 x, s32 y) {
    const auto at = [&](s32 column, s32 row) {
        return u32(column) < bitmap.width && u32(row) < bitmap.rows
                   ? bitmap.buffer[row * bitmap.pitch + column]
                   : 0;
    };
    const s32 sum = at(x, y - 1) + at(x - 1, y) + 4 * at(x, y) + at(x + 1, y) + at(x, y + 1);
    return u8((sum / 8 * s32(A_MAX) + 128) / 255);
}

bool FontFace::render(u32 sizeIndex, u32 code, Glyph* glyph) {
    constexpr s32 MARGIN = 2;
    const FT_Size size = _sizes[sizeIndex].handle;
    if (!size || FT_Activate_Size(size)) return false;
    if (FT_Load_Glyph(_face, FT_Get_Char_Index(_face, code), FT_LOAD_RENDER | FT_LOAD_NO_BITMAP))
        return false;
    const FT_GlyphSlotRec& loaded = *_face->glyph;
    const s32 columns = s32(loaded.bitmap.width), rows = s32(loaded.bitmap.rows);
    if (columns && rows && loaded.bitmap.pixel_mode != FT_PIXEL_MODE_GRAY) return false;

    // What is larger than the size keeps its middle.
    const s32 width = min(columns + 2 * MARGIN, FONT_SIZES[sizeIndex]), dx = (width - columns) / 2;
    const s32 height = min(rows + 2 * MARGIN, FONT_SIZES[sizeIndex]), dy = (height - rows) / 2;
    glyph->left = s16(loaded.bitmap_left - dx);
    glyph->top = s16(loaded.bitmap_top + dy);
    glyph->advance = u16(wholePixels(loaded.advance.x));
    glyph->width = glyph->pitch = u16(width);
    glyph->height = u16(height);
    for (s32 y = 0; y < height; ++y)
        for (s32 x = 0; x < width; ++x) glyph->mask[y * width + x] = softened(loaded.bitmap, x - dx, y - dy);
    return true;
}

}  // namespace mv
