/*
 * Makes a one-bit picture of each caption code from a font file. init() has to load the face
 * before render() can do anything. render() first measures all glyphs of the national option to
 * find a size at which they fit, then loads each again and draws it on a common baseline. A glyph
 * takes as many words of the output as the cell has lines, with the leftmost dot in bit 31.
 */
#include "captions/osd/osd_font.h"

#include <cstring>
#include <optional>

#include "board/door.h"
#include "captions/osd/caption_codes.h"
#include "captions/osd/osd_caption_buffer.h"
#include "fs/ftsystem.h"
#include "fs/streams/file_stream.h"
#include "lib/util/number.h"
#include "zyk/kprintf.h"
#include "zyk/memory/pmem.h"

namespace mv {
namespace {

constexpr char FONT_FILE[] = "cf:cc_font.ttf";

void free_file(FT_Stream stream) { pmem_free(to_address(stream->base), u32(stream->size)); }

// Into page memory, so that the card may leave its slot.
bool read_file(FT_Stream stream) {
    card_devfile_t file;
    if (devfile_open(&file, FONT_FILE, 'r') < 0) return false;
    const int size = devfile_size(&file);
    const u32 memory = size > 0 ? pmem_try_alloc(u32(size), 32) : 0;
    stream->base = to_pointer<u8>(memory);
    stream->size = u32(size);
    stream->close = free_file;
    // A short read counts as a failure, and the memory is then freed here, since no face will do
    // it.
    const bool whole = memory && devfile_read(&file, 0, stream->base, u32(size)) == size;
    devfile_close(&file);
    if (memory && !whole) free_file(stream);
    return whole;
}

const FT_GlyphSlotRec* load_glyph(FT_Face face, u32 code, u32 nationalOption) {
    constexpr FT_Int32 DOTS = FT_LOAD_RENDER | FT_LOAD_TARGET_MONO | FT_LOAD_NO_BITMAP;
    // A face has one glyph slot, so the next load overwrites what this returns.
    return FT_Load_Char(face, caption_character(u8(code), nationalOption), DOTS) ? nullptr : face->glyph;
}

struct Extent {  // of all glyphs, in dots
    s32 width = 0, above = 0, below = 0;

    s32 height() const { return above + below; }
};

std::optional<Extent> measure(FT_Face face, u32 nationalOption) {
    Extent all;
    for (u32 code = 0; code < CAPTION_CODES; ++code) {
        const FT_GlyphSlotRec* glyph = load_glyph(face, code, nationalOption);
        if (!glyph) return {};
        all.width = max(all.width, s32(glyph->bitmap.width));
        all.above = max(all.above, glyph->bitmap_top);
        all.below = max(all.below, s32(glyph->bitmap.rows) - glyph->bitmap_top);
    }
    return all;
}

// Lowers the face's size in each direction until all glyphs fit a cell, or it is 1. Letters are narrower
// than their size says, so that starts at twice the cell's width.
std::optional<Extent> fit(FT_Face face, s32 width, s32 height, u32 nationalOption) {
    const auto lower = [](s32& size, s32 taken, s32 room) {
        if (taken <= room || size == 1) return false;
        // Size 40 with 25 dots taken and room for 20 becomes 32. The size falls each time, so the
        // loop below ends.
        size = max(size * room / taken, 1);
        return true;
    };
    for (s32 across = 2 * width, down = height;;) {
        if (FT_Set_Pixel_Sizes(face, u32(across), u32(down))) return {};
        const std::optional<Extent> all = measure(face, nationalOption);
        if (!all) return {};
        // Both calls come before the test, so that one round can lower both sizes.
        const bool narrower = lower(across, all->width, width), shorter = lower(down, all->height(), height);
        if (!narrower && !shorter) return all;
    }
}

void draw_glyph(const FT_GlyphSlotRec& glyph, s32 width, s32 height, s32 baseline, u32* lines) {
    const FT_Bitmap& bitmap = glyph.bitmap;
    // Even at size 1 a glyph may be too wide; its dots past the cell's width are cut off.
    const s32 dots = min(s32(bitmap.width), width), left = (width - dots) / 2;
    for (s32 line = 0; line < height; ++line) {
        const s32 row = line - baseline + glyph.bitmap_top;
        if (row < 0 || row >= s32(bitmap.rows)) continue;
        for (s32 x = 0; x < dots; ++x)
            if (bitmap.buffer[row * bitmap.pitch + x / 8] & 0x80 >> x % 8)
                lines[line] |= 1u << (31 - left - x);
    }
}

}  // namespace

TAVOSDFontGenerator& TAVOSDFontGenerator::instance() {
    static constinit TAVOSDFontGenerator generator;
    return generator;
}

void TAVOSDFontGenerator::init() {
    // Static, because the face goes on reading through it after init() returns.
    static FT_StreamRec stream;
    if (_face) return;
    ft_system_init();
    static const FT_Library library = ft_library_new();
    if (!library || !read_file(&stream) || ft_open_face(library, &stream, &_face))
        kprintf("%s: no caption font\n", FONT_FILE);
}

// Needs room for 128 times the clamped height in words. If there is no scalable font or no size
// can be found, the output stays as it was.
void TAVOSDFontGenerator::render(u32 width, u32 height, u32 nationalOption, u32* out) {
    if (!_face) return;
    if (!FT_IS_SCALABLE(_face)) return void(puts("Not scalable"));
    width = clamp(width, MIN_SIZE, MAX_SIZE);
    height = clamp(height, MIN_SIZE, MAX_SIZE);
    const std::optional<Extent> all = fit(_face, s32(width), s32(height), nationalOption);
    if (!all) return void(puts("Failed to load glyph"));

    // Centres the common extent: height 32 with 20 above and 6 below gives 3 + 20, or 23.
    const s32 baseline = (s32(height) - all->height()) / 2 + all->above;
    memset(out, 0, CAPTION_CODES * height * sizeof *out);
    for (u32 code = 0; code < CAPTION_CODES; ++code)
        if (const FT_GlyphSlotRec* glyph = load_glyph(_face, code, nationalOption))
            draw_glyph(*glyph, s32(width), s32(height), baseline, out + code * height);
}

void osd_font_render(TAVOSDFontGenerator& generator, u32 source, u32 width, u32 height, u32* out,
                     u32 national_option) {
    // Digital captions use the table of option 0, whatever option the caller passes.
    const bool digital = osd_cc_get_caption_type(osd_cc_buffer_get(source));
    generator.render(width, height, digital ? 0 : national_option, out);
}

}  // namespace mv
