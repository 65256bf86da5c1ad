/*
 * Runs slow per-frame work in three threads, each of which sleeps until it is asked for a pass. A
 * request sets a flag and signals the thread; the thread makes its pass and clears the flag, so at
 * most one pass is asked for at a time. A task has to be started before its first request, because
 * starting sets up the flag and the object that the thread waits on.
 */
#include "sw/app/frame_tasks.h"

#include "lib/avm/audio/loudness.h"
#include "lib/output/display_output.h"
#include "lib/scale/tav_thumbnail_manager.h"
#include "lib/util/trace.h"
#include "libvisin/audio/audio_alarm_cfg.h"
#include "libvisin/input_objects.h"
#include "sw/cardinfo.h"
#include "zyk/kprintf.h"
#include "zyk/kthread.h"
#include "zyk/procure.h"

namespace mv {
namespace {

class FrameTask {
  public:
    // The flag and the wakeup object are set up before the thread exists, since its first act is
    // to wait on them.
    void start(const char* name, int priority, kthread_entry entry) {
        _requested = false;
        procure_object_init(&_wakeup, 0);
        kthread_create(&_thread, name, priority, entry, nullptr);
    }

    void request() {
        if (_requested) return;
        _requested = true;
        procure_signal_one(&_wakeup);
    }

    [[noreturn]] void serve(u32 trace, const char* trace_text, void (*pass)()) {
        for (;;) {
            procure_one(&_wakeup, "procure");
            trace_name(trace, trace_text);
            trace_begin(trace, 0);
            pass();
            trace_end(trace, 0);
            // Cleared after the pass, not before: a request that comes during the pass is dropped
            // instead of leading to another one right after it.
            _requested = false;
        }
    }

  private:
    bool _requested;
    procure_object _wakeup;
    kthread_t _thread;
};

FrameTask thumbnails, audio_meter, output_clock;

// ---- Thumbnails

void capture_thumbnail() {
    TAVThumbnailManager::getInstance().read();
    TAVThumbnailManager::getInstance().assign();
}

// The kernel wants a plain function, so each task has one that names its object. It needs no
// return, as serve never comes back.
u32 thumb_capture_thread(void*) { thumbnails.serve(8, "Thumbnail Capture", capture_thumbnail); }

// ---- Audio meters

bool audio_lost[MAX_VID_INPUTS];  // its meters were reset when its video went

void meter_input(u32 input) {
    AudioAlarmCfg& alarms = *audio_alarm_cfg_for_input(input);
    const bool present = video_input_of(input).isVideoPresent();
    if (present) {
        alarms.pollMeters();
        avm_loudness_poll(input);
    } else if (!audio_lost[input]) {
        alarms.resetChannels();
        avm_loudness_reset_energy(input);
    }
    audio_lost[input] = !present;
}

void meter_next_inputs() {
    constexpr u32 INPUTS_A_PASS = 8;
    static u32 input;
    // The position is kept between passes: with 32 inputs each has its turn in every fourth pass,
    // with 4 inputs twice in one. The count is tested before the modulo, so zero inputs can't lead
    // to a division by zero.
    for (u32 i = 0; i < INPUTS_A_PASS && cardinfo_num_video_inputs() > 0; ++i) {
        input = (input + 1) % cardinfo_num_video_inputs();
        meter_input(input);
    }
}

u32 audio_meter_thread(void*) { audio_meter.serve(3, "Audio LP", meter_next_inputs); }

u32 output_clock_thread(void*) { output_clock.serve(4, "Output Clock", display_switch_clock); }

}  // namespace

void thumb_capture_start() { thumbnails.start("thumb_capt", 17, thumb_capture_thread); }
void thumb_capture_request() { thumbnails.request(); }

void audio_meter_start() {
    puts("\nInitilizing TAV Audio Meter");
    for (u32 input = 0; input < cardinfo_num_video_inputs(); ++input) {
        audio_alarm_cfg_for_input(input)->init(input);
        audio_lost[input] = false;
    }
    puts("\n Initilizing Audio Loudness Monitoring");
    avm_loudness_init();
    // The thread comes last, as its passes use the alarms, the flags and the loudness monitor set
    // up above.
    audio_meter.start("aud_meter", 12, audio_meter_thread);
}

void audio_meter_request() { audio_meter.request(); }

void output_clock_start() { output_clock.start("output_clock", 17, output_clock_thread); }
void output_clock_request() { output_clock.request(); }

}  // namespace mv
