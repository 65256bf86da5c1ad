// Rounded rectangles and circles in whole pixels, moved by the state's offset and cut to its clip rectangle.
// Their cost depends on the rows that it shows, not on the radius.
#pragma once
#include "libvisout/src/oxu/graphics_state.h"

namespace mv {

enum : s32 { ROUND_TOP = 1, ROUND_MIDDLE = 2, ROUND_BOTTOM = 4, ROUND_ALL = 7 };
enum : s32 { CORNER_TOP_LEFT, CORNER_TOP_RIGHT, CORNER_BOTTOM_LEFT, CORNER_BOTTOM_RIGHT };

void GR_fillRoundRect(GraphicsState* s, const Rect& r, s32 radius, s32 sections, Colour c);
// No pixel is painted twice.
void GR_drawRoundRect(GraphicsState* s, const Rect& r, s32 radius, s32 thickness, Colour c);
// A quarter of a ring, in the square whose top left is at x, y.
void GR_fillRoundCorner(GraphicsState* s, s64 x, s64 y, s32 size, s32 thickness, s32 quadrant, Colour c);

void GR_drawCircle(GraphicsState* s, Point centre, s32 radius, Colour c);  // unblended
// Without anti-aliasing, rows near the top and the bottom are blended more than once.
void GR_fillCircle(GraphicsState* s, Point centre, s32 radius, Colour c);
// In half pixels of the target, without the offset.
void GR_fillCircleAA(GraphicsState* s, s64 cx, s64 cy, s64 radius, Colour c);

}  // namespace mv
