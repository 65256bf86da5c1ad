// Frames inside a rectangle whose sides are shades of one colour, so that it looks raised or sunk. They are
// recorded through Graphics, one command whatever the depth. An unknown kind or side draws nothing.
#pragma once
#include "libvisout/src/oxu/graphics_state.h"

namespace mv {

enum : s32 {
    BEVEL_PLAIN,
    BEVEL_SHADED,  // a shade for each side
    BEVEL_GRADED,  // a shade for each line
    BEVEL_GRADED_BACK,
};
enum : s32 { BEVEL_RAISED, BEVEL_SUNK };  // any other value is raised too
enum : s32 { SIDE_TOP, SIDE_RIGHT, SIDE_BOTTOM, SIDE_LEFT };
// The ends of a side that slant inwards.
enum : s32 { MITRE_BOTTOM = 1, MITRE_RIGHT = 2, MITRE_TOP = 4, MITRE_LEFT = 8, MITRE_ALL = 15 };

struct BevelShape {
    s32 kind, style;
    bool operator==(const BevelShape&) const = default;
};

namespace Bevel {

void queueBox(const Rect& rect, BevelShape shape, s32 depth, Colour colour);
// With `reverse`, a top or bottom side of BEVEL_GRADED_BACK is that of BEVEL_GRADED.
void queueEdge(const Rect& rect, BevelShape shape, s32 depth, s32 side, s32 mitres, bool reverse,
               Colour colour);

}  // namespace Bevel
}  // namespace mv
