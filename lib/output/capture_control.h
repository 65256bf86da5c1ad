// Counts the frames of a capture of an output, and tells the hardware where each goes. The capture's thread
// arms it, waits until it is complete, and then reads frames and times; the output interrupt does the rest.
#pragma once
#include "lib/util/types.h"

namespace mv {

constexpr u32 MAX_CAPTURE_FRAMES = 7;

// One frame, or `frames` in a burst. -1: they are too many, and nothing has changed.
int output_capture_arm(u32 output, bool burst, u32 frames, bool interlaced);
bool output_capture_complete();
u64 output_capture_frame_time(u32 frame);  // in us since the start; 0 for a frame that no capture has

// ---- The output interrupt's
void capture_control_init();
void capture_control_step();

}  // namespace mv
