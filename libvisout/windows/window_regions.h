// Which video window has which of an output's slots. They are worked out after each change, and take effect
// once their streams have been scaled. Call these functions with the window manager's lock.
#pragma once
#include <span>

#include "lib/util/geometry/rect.h"

namespace mv {

// The part of a window that one viewport shows.
struct WindowRegion {
    u32 cropX, cropY;  // so much of the window lies left of and above the viewport
    s32 outX, outY;    // on the output
    u32 width, height;
    Rect window;
    s32 zOrder;
    u32 asid, lsid;        // its area and stream
    bool inFront = false;  // of the slots that lie in their order, and not above all those before them
};

constexpr u32 WINDOW_SLOTS = 64;  // of an output; further regions are not shown

// Region n has slot n: viewport by viewport, and in each from left to right.
std::span<const WindowRegion> windowRegions(u32 output);

void buildWindowRegions();     // the next ones; amid a WindowsChange that is left to its end
void takeNextWindowRegions();  // if there are any; the frame's work does it right after the scaling

}  // namespace mv
