// Text recorded character by character. A line is as high as its highest glyph above the baseline, whatever
// the font's metrics say, and a character without a glyph has no size. Where noted, the caller sets the font
// first.
#pragma once
#include "libvisout/src/text/text.h"

namespace mv::Text {

s32 glyphTop(u32 code, FontRef font);
void glyphSize(u32 code, FontRef font, Size* size);  // its advance and its top
void measureRunImmediate(const u32* codes, u32 count, FontRef font, Size* size);
void measureStackedImmediate(const u32* codes, u32 count, FontRef font, Size* size, s32* row);

// An unknown alignment leaves its coordinate as it is.
void alignBox(const Rect& rect, Size size, s32 hAlign, s32 vAlign, Point* at);
void layoutRun(const u32* codes, u32 count, const Rect& rect, s32 hAlign, s32 vAlign, FontRef font,
               Rect* box);
void layoutStacked(const u32* codes, u32 count, const Rect& rect, s32 hAlign, s32 vAlign, FontRef font,
                   Rect* box);
// All zeros unless `stacked` is 0 or 1.
void layoutStyled(const u32* codes, u32 count, const Rect& rect, const TextStyle& style, FontRef font,
                  Rect* box);

// `at` is the top left. The baseline of a string lies as low as "W" is high.
void drawString(const u32* codes, u32 count, Point at, Colour colour, FontRef font);
void drawStackedAt(const u32* codes, u32 count, Point at, Colour colour, FontRef font);
void drawStyled(const u32* codes, u32 count, const Rect& rect, const TextStyle& style, Colour colour,
                FontRef font);

// These need Graphics::setFont.
s32 drawGlyph(u32 code, FontRef font, Point at, s32 baseline, Colour colour);  // returns the advance
void drawInRect(const u32* codes, u32 count, const Rect& rect, s32 hAlign, s32 vAlign, Colour colour,
                FontRef font);
void drawStackedInRect(const u32* codes, u32 count, const Rect& rect, s32 hAlign, s32 vAlign, Colour colour,
                       FontRef font);

}  // namespace mv::Text
