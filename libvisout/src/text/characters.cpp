#include "libvisout/src/text/characters.h"

#include "libvisout/src/oxu/graphics.h"

namespace mv::Text {

// ---- Sizes and places

s32 glyphTop(u32 code, FontRef font) {
    const Glyph* glyph = FontManager::getGlyph(font, code);
    return glyph ? glyph->top : 0;
}

void glyphSize(u32 code, FontRef font, Size* size) {
    *size = {glyphAdvance(code, font), glyphTop(code, font)};
}

void measureRunImmediate(const u32* codes, u32 count, FontRef font, Size* size) {
    *size = {};
    for (u32 i = 0; i < count; ++i)
        *size = {size->w + glyphAdvance(codes[i], font), max(size->h, glyphTop(codes[i], font))};
}

void measureStackedImmediate(const u32* codes, u32 count, FontRef font, Size* size, s32* row) {
    measureRunImmediate(codes, count, font, size);
    *row = size->h;
    measureStacked(font, count, codes, size);
    size->h = *row * s32(count);
}

void alignBox(const Rect& rect, Size size, s32 hAlign, s32 vAlign, Point* at) {
    if (u32(hAlign) <= ALIGN_END) at->x = aligned(rect.x, rect.w, size.w, hAlign);
    if (u32(vAlign) <= ALIGN_END) at->y = aligned(rect.y, rect.h, size.h, vAlign);
}

static Rect place(const Rect& rect, Size size, s32 hAlign, s32 vAlign) {
    Point at = {rect.x, rect.y};
    alignBox(rect, size, hAlign, vAlign, &at);
    return {at.x, at.y, size.w, size.h};
}

void layoutRun(const u32* codes, u32 count, const Rect& rect, s32 hAlign, s32 vAlign, FontRef font,
               Rect* box) {
    Size size;
    measureRunImmediate(codes, count, font, &size);
    *box = place(rect, size, hAlign, vAlign);
}

void layoutStacked(const u32* codes, u32 count, const Rect& rect, s32 hAlign, s32 vAlign, FontRef font,
                   Rect* box) {
    Size size;
    s32 row;
    measureStackedImmediate(codes, count, font, &size, &row);
    *box = place(rect, size, hAlign, vAlign);
}

void layoutStyled(const u32* codes, u32 count, const Rect& rect, const TextStyle& style, FontRef font,
                  Rect* box) {
    *box = {};
    if (style.stacked == 0) layoutRun(codes, count, rect, style.hAlign, style.vAlign, font, box);
    if (style.stacked == 1) layoutStacked(codes, count, rect, style.hAlign, style.vAlign, font, box);
}

// ---- Recording

s32 drawGlyph(u32 code, FontRef font, Point at, s32 baseline, Colour colour) {
    const Glyph* glyph = FontManager::getGlyph(font, code);
    if (!glyph) return 0;
    Graphics::drawChar(moved(at, glyph->left, s64(baseline) - glyph->top), code, colour);
    return glyph->advance;
}

static void draw_row(const u32* codes, u32 count, Point at, s32 baseline, Colour colour, FontRef font) {
    for (u32 i = 0; i < count; ++i) at = moved(at, drawGlyph(codes[i], font, at, baseline, colour), 0);
}

void drawString(const u32* codes, u32 count, Point at, Colour colour, FontRef font) {
    Graphics::setFont(font);
    draw_row(codes, count, at, glyphTop('W', font), colour, font);
}

void drawInRect(const u32* codes, u32 count, const Rect& rect, s32 hAlign, s32 vAlign, Colour colour,
                FontRef font) {
    Rect box;
    layoutRun(codes, count, rect, hAlign, vAlign, font, &box);
    draw_row(codes, count, {box.x, box.y}, box.h, colour, font);
}

void drawStackedInRect(const u32* codes, u32 count, const Rect& rect, s32 hAlign, s32 vAlign, Colour colour,
                       FontRef font) {
    Rect box;
    layoutStacked(codes, count, rect, hAlign, vAlign, font, &box);
    for (u32 i = 0; i < count; ++i) {
        const s32 row = box.h / s32(count);
        const Point at = moved({box.x, box.y}, box.w / 2 - glyphAdvance(codes[i], font) / 2, s64(i) * row);
        drawGlyph(codes[i], font, at, row, colour);
    }
}

void drawStackedAt(const u32* codes, u32 count, Point at, Colour colour, FontRef font) {
    Graphics::setFont(font);
    drawStackedInRect(codes, count, {at.x, at.y, 0, 0}, ALIGN_START, ALIGN_START, colour, font);
}

void drawStyled(const u32* codes, u32 count, const Rect& rect, const TextStyle& style, Colour colour,
                FontRef font) {
    Graphics::setFont(font);
    (style.stacked ? drawStackedInRect : drawInRect)(codes, count, rect, style.hAlign, style.vAlign, colour,
                                                     font);
}

}  // namespace mv::Text
