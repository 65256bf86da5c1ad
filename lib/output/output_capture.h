// Saves what an output shows as BMP files on the CompactFlash card, "cap_000.bmp" and so on. One capture runs
// at a time, on a thread of its own: see that it is not busy, set the options, then make the request.
#pragma once
#include "lib/util/types.h"

namespace mv {

// `output` counts from 1. A burst has up to 6 frames. A refusal is printed, and leaves it not busy.
void output_capture_request(u32 output, bool burst, u32 frames);
bool output_capture_busy();
bool output_capture_encrypted();  // then requests are refused

// The lines y1 to y2 - 1 and the columns x1 to x2 - 1, for one capture. An end of 0 is the frame's.
void output_capture_set_crop(u32 y1, u32 y2, u32 x1, u32 x2);
void output_capture_set_ntp_mark(bool on);    // files are named by their frame's time
void output_capture_set_bypass_rgb(bool on);  // files hold Y, Cb and Cr

// ---- The display modes'
void output_capture_set_bank_enable(u32 bank, bool on);
void output_capture_set_encrypted(bool encrypted);

// ---- The output interrupt's; outputs count from 0
void output_capture_start();
void output_capture_alloc_buffers();
void output_capture_setup(u32 output, u32 frame);  // where the hardware writes the next frame
u32 output_capture_hw_status(u32 output);          // 1: it has written both fields

}  // namespace mv
