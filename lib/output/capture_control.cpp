/*
 * Steps a capture through its frames, one call of capture_control_step() at a time. Arming only
 * sets the shared record; the steps then count, note the times, and report completion once the
 * wanted number is reached.
 */
#include "lib/output/capture_control.h"

#include "lib/output/output_capture.h"
#include "lib/util/number.h"
#include "sw/cardinfo.h"
#include "zyk/clock.h"
#include "zyk/critical.h"
#include "zyk/kprintf.h"

namespace mv {

static struct {
    bool armed = false, complete = false;
    bool first = false;  // the running frame began before the capture
    bool interlaced = false;
    u32 output = 0;
    u32 wanted = MAX_CAPTURE_FRAMES;
    u32 frame = 0;  // being written; afterwards, the one behind the last
    u64 times[MAX_CAPTURE_FRAMES] = {};
} capture;

void capture_control_init() {
    capture = {};
    for (u32 output = 0; output < cardinfo_num_video_outputs(); ++output) output_capture_setup(output, 0);
}

int output_capture_arm(u32 output, bool burst, u32 frames, bool interlaced) {
    if (burst && frames > MAX_CAPTURE_FRAMES) return -1;
    // Keeps the interrupt from seeing a record that is half old and half new.
    critical_section no_frame_ends;
    capture.complete = false;
    capture.wanted = burst ? frames : 1;
    capture.output = output;
    capture.interlaced = interlaced;
    capture.first = capture.armed = true;
    return 0;
}

bool output_capture_complete() { return capture.complete; }
u64 output_capture_frame_time(u32 frame) { return frame < MAX_CAPTURE_FRAMES ? capture.times[frame] : 0; }

static void count_frame() {
    // The frame that was running at arming is not counted, so a single capture needs two steps:
    // one to start at 0, one to end it.
    if (capture.first)
        capture.frame = 0;
    else
        capture.times[capture.frame++] = uptime_us();
    capture.first = false;
    // A burst of 0 frames is complete at the first step.
    if (capture.frame < capture.wanted) return;
    kprintf("Frames captured = %d \n", capture.frame);
    capture.armed = false;
    capture.complete = true;
}

void capture_control_step() {
    // Interlaced captures advance only at steps where the status is 1.
    const bool ready = !capture.interlaced || output_capture_hw_status(capture.output) == 1;
    if (capture.armed && ready) count_frame();
    // There is no room for a frame behind the last: the hardware goes on writing that one.
    output_capture_setup(capture.output, min(capture.frame, MAX_CAPTURE_FRAMES - 1));
}

}  // namespace mv
