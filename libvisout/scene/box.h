// The filled box of an object and the frame around it, recorded through Graphics. A rounded box has no frame:
// two lines at its top and two at its bottom tell its elevation.
#pragma once
#include "libvisout/src/bevel.h"

namespace mv {

enum : s32 { BOX_SQUARE, BOX_ROUNDED };                             // no box is drawn in any other style
enum : s32 { ELEVATION_NONE, ELEVATION_SUNKEN, ELEVATION_RAISED };  // BevelShape::style, as layouts give it

void drawBox(const Rect& rect, Colour colour, s32 radius, BevelShape bevel, s32 style);
void queueBevelIfDeep(const Rect& rect, Colour colour, s32 depth, BevelShape bevel, s32 style);

}  // namespace mv
