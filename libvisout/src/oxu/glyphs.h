// Single characters. Each is fetched from the font manager and stays the state's bitmap and texture
// afterwards. A character without a glyph draws nothing.
#pragma once
#include "libvisout/src/oxu/graphics_state.h"

namespace mv {

inline void GR_setFont(GraphicsState* s, FontRef font) { s->font = font; }

// `at` is the top left of the glyph's mask: the bearings are the caller's to apply.
void GR_drawGlyph(GraphicsState* s, Point at, Colour colour, const Glyph& glyph);
void GR_drawChar(GraphicsState* s, Point at, Colour colour, u32 code);
// Scaled to the vector font's size, as a quad in the current colour; a full one unless texturing is on.
// No vertices are bound afterwards.
void GR_drawVectorChar(GraphicsState* s, FloatPoint at, u32 code);

}  // namespace mv
