// Lines along the axes and rectangles. Each is moved by the state's offset, cut to its clip rectangle and
// drawn in its blend mode. Any numbers may be given: a length or size below 1 draws nothing.
#pragma once
#include "libvisout/src/oxu/graphics_state.h"

namespace mv {

void GR_horzLine(GraphicsState* s, s64 x, s64 y, s64 length, Colour c);
void GR_vertLine(GraphicsState* s, s64 x, s64 y, s64 length, Colour c);
inline void GR_hline(GraphicsState* s, Point p, s32 n, Colour c) { GR_horzLine(s, p.x, p.y, n, c); }
inline void GR_vline(GraphicsState* s, s32 x, s32 y, s32 n, Colour c) { GR_vertLine(s, x, y, n, c); }

void GR_fillRectClipped(GraphicsState* s, const Area& r, Colour c);
inline void GR_fillRectRef(GraphicsState* s, const Area& r, const Colour& c) { GR_fillRectClipped(s, r, c); }
void GR_frameRect(GraphicsState* s, const Rect& r, s32 thickness, Colour c);  // inside r

enum : s32 { GRADIENT_RIGHTWARDS, GRADIENT_DOWNWARDS };  // any other value is downwards too
void GR_gradRect(GraphicsState* s, const Rect& r, s32 direction, Colour from, Colour to);

// These ignore the blend mode.
void GR_storeRect(GraphicsState* s, const Area& r, Colour c);
void GR_zeroRect(GraphicsState* s, const Rect& r);
void GR_fillRectXOR(GraphicsState* s, const Area& r);
void GR_drawRectXOR(GraphicsState* s, const Rect& r, s32 thickness);
void GR_putPixelClipped(GraphicsState* s, s32 x, s32 y, Colour c);  // ignores the offset too

}  // namespace mv
