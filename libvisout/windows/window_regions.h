// Which video window has which of an output's slots. The video manager decides it, and the output frame's
// work brings the slots to the FPGA, with their pages. Read it under the window manager's lock.
#pragma once
#include <span>

#include "lib/scale/uc_scaler.h"
#include "libvisout/windows/video_window.h"

namespace mv {

// The part of a window that one viewport shows.
struct WindowRegion {
    u32 cropX, cropY;  // so much of the window lies left of and above the viewport
    s32 outX, outY;    // on the output
    u32 width, height;
    const VideoWindow* window;
    u32 lsid;  // of its stream, which may change before the region does
    StreamPicture picture;
    bool inFront = false;  // of the slots that lie in their order, and not above all those before them
};

constexpr u32 WINDOW_SLOTS = 64;  // of an output; further regions are not shown

// Region n has slot n: viewport by viewport, and in each from left to right.
std::span<const WindowRegion> windowRegions(u32 output);

// Works the regions out again and notes the slots' rectangles. It takes the lock itself. False: all stays as
// it is, amid a WindowsChange, or because the next frame would lack the pictures of streams that are newer
// than the last scaling.
bool buildWindowRegions(u32 numOutputs);

}  // namespace mv
