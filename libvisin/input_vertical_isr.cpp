/*
 * Splits the work on each field of an input between an interrupt and a slower thread. A bank's
 * interrupt finds and acknowledges its input, then moves the shared time on, picks the next page,
 * follows the format and feeds the video faults. Last, it marks the input as pending and signals
 * the thread, which runs the decoders for one pending input at a time. The two meet in the pending
 * flags and their semaphore, so both must be ready before the interrupts are attached.
 */
#include "libvisin/input_vertical_isr.h"

#include "lib/avm/audio/dolby_e.h"
#include "lib/avm/audio/smpte337.h"
#include "lib/avm/avm.h"
#include "lib/avm/picture_monitors.h"
#include "lib/input/input_ip.h"
#include "lib/scale/uc_scaler.h"
#include "lib/util/trace.h"
#include "libvisin/audio/audio_input.h"
#include "libvisin/fault_status.h"
#include "libvisin/faults/time_stamp.h"
#include "libvisin/input_objects.h"
#include "libvisin/pages/vid_pg_mgr.h"
#include "sw/app/output_vertical_isr.h"
#include "sw/cardinfo.h"
#include "sw/sdi/input_hardware.h"
#include "sw/sdi/visin/raster.h"
#include "sw/sdi/visin_counts.h"
#include "sw/sources/input_scaler.h"
#include "sw/sources/vidcfg.h"
#include "zyk/interrupts/extintr_pic.h"
#include "zyk/kprintf.h"
#include "zyk/kthread.h"
#include "zyk/procure.h"

namespace mv {
namespace {

// Once all is started, the interrupt alone uses the rate and the interlace flag, and the thread
// alone the Dolby E state and the no-video flag. Only `pending` is written by both.
struct InputWork {
    bool pending;  // for "ivisr_lp": the interrupt sets it, the thread clears it
    bool noVideoDone;
    u32 frameRate;  // that the time-outs are set for
    bool interlaced;
    dolby_e_state_t dolbyE;
};
InputWork work[MAX_VID_INPUTS];
procure_object work_waiting;  // a signal for each input that is pending

// ---- "ivisr_lp"

void run_decoders(u32 input) {
    const visin::VideoInput& video = video_input_of(input);
    const visin::AudioInput& audio = *video.getAudioInput();
    if (video.isVideoPresent()) {
        work[input].noVideoDone = false;
        avm_process_frame(input, -1);
        avm_macroblock_detect(input);
        smpte337_poll(input);
        (audio.settings().dolbyEPair >= 0 ? dolby_e_metadata_poll
                                          : avm_audio_empty_init)(&work[input].dolbyE);
    } else if (!work[input].noVideoDone) {
        avm_video_lost(input);
        avm_macroblock_clear(input);
        smpte337_clear(input);
        avm_audio_empty_init(&work[input].dolbyE);
        // The clearing is done once for each loss, and once for an input that starts without
        // video. Later passes skip it until a picture has been seen again.
        work[input].noVideoDone = true;
    }
}

u32 ivisr_lp(void*) {
    constexpr u32 TRACE = 7;
    const u32 inputs = visinit_num_video_inputs();
    for (u32 input = 0;;) {
        procure_one(&work_waiting, "procure");
        // The search starts behind the input served last, so a busy one can't hold up the others:
        // with four inputs and 1 just served, it looks at 2, 3, 0, 1. It ends only because every
        // signal is preceded by a pending flag that nobody else clears.
        do input = (input + 1) % inputs;
        while (!work[input].pending);
        trace_name(TRACE, "Input ISR LP");
        trace_begin(TRACE, input);
        run_decoders(input);
        // Cleared only after the decoders are through. Fields that arrive while they run give no
        // second signal, so an input has at most one outstanding and a slow decoder skips fields
        // instead of building up a queue.
        work[input].pending = false;
        trace_end(TRACE, input);
    }
}

// ---- At each field

u32 turn_page(visin::VideoInput& video) {
    visin::VidPgMgr& pages = video.getPageMgr();
    const vidstd_entry_t& format = video.getFormat();
    pages.setNumPages(VISIN_NUM_INPUT_PAGES_PER_VID);
    pages.setInputProperties(format.rate, format.interlaced, format.segmented, format.link);
    pages.inputEvent(video.getField());
    return pages.getNextWritePage();
}

// Without a signal the input interrupts after a frame and a twentieth; never sooner than half a field.
void set_timeouts(u32 input, u32 frameRate, bool interlaced) {
    // For 25 interlaced frames this is 42000 us, with a lower bound of 10500 us, about half a
    // field. For 50 progressive frames it is 21000 and again 10500. The rate must not be 0.
    const u32 timeout_us = 1'050'000 / frameRate;
    hw_set_input_irq_timeout(input, timeout_us, timeout_us / (interlaced ? 4 : 2));
}

void follow_format(u32 input, const vidstd_entry_t& format) {
    // An interlaced format gives its rate in fields, so 50 means 25 frames. The hardware is
    // written only when the rate or the scan changes.
    const u32 frameRate = format.interlaced ? format.rate / 2 : format.rate;
    if (frameRate == work[input].frameRate && format.interlaced == work[input].interlaced) return;
    set_timeouts(input, frameRate, format.interlaced);
    work[input].frameRate = frameRate;
    work[input].interlaced = format.interlaced;
}

// The raster code has to be read before the update, as the comparison decides whether the teletext
// decoder starts afresh.
void follow_standard(visin::VideoInput& video) {
    const u32 before = video.getRasterCode();
    video.updateStandard();
    if (video.getRasterCode() == before) return;
    wst_decoder_reset(video.getInputNumber());
    hw_input_anc_service(video.getInputNumber());
}

// A change of standard is fed until its fault stands. While that does, one sample starts its hold again.
void feed_video_faults(visin::VideoInput& video) {
    fault_status_update_video(video.getInputNumber());
    if (!video.isStandardChanged() || !video.getFaultPresent(FAULT_VIDEO_TYPE_CHANGE)) return;
    video.clearStandardChanged();
    hw_input_anc_service(video.getInputNumber());
}

// One call serves one source, and an input goes before the scaler. The bank is a template
// parameter, so the handler needs no argument.
template <u32 BANK>
void bank_interrupt(void*) {
    if (hw_any_input_interrupt(BANK))
        ivisr_run(BANK);
    else if (hw_any_scaler_interrupt(BANK))
        uc_scaler_isr(BANK);
    else
        kprintf("false interrupt %d\n", BANK);
}

}  // namespace

void ivisr_run_video(u32 input) {
    constexpr u32 TRACE = 1;
    trace_name(TRACE, "Input ISR");
    trace_begin(TRACE, input);
    const u32 bank = visinit_input_to_bank(input);
    assert(bank < cardinfo_num_banks());
    visin::VideoInput& video = video_input_of(input);

    // Comes before the faults are fed, so that debouncers measure this field against the new time.
    visinit_aux_object()->update();
    const u32 field = hw_get_input_reg2_bit0(input);
    // The field must be stored before the page is turned, because turn_page reads it back from the
    // input.
    video.setField(field);
    video.updateVideoStatus();
    const u32 page = turn_page(video);
    vidcfg_set_raster_standard(input, video.getStandard());
    ivisr_scaler_work(input, page);

    follow_standard(video);
    // Uses the format as the standard update has just left it. Without video the last time-outs
    // stay in force.
    if (video.isVideoPresent()) follow_format(input, video.getFormat());
    // Faults are fed once a frame: interlaced video skips field 1, while progressive video and an
    // input without a signal are fed at each interrupt.
    const bool midFrame = video.isVideoPresent() && video.getFormat().interlaced && field;
    if (!midFrame) feed_video_faults(video);
    video.programFreezeWindow(field ^ 1);

    // An input that the thread has not finished is not signalled again, for a signal without a
    // flag of its own would leave the thread searching. The flag is set first so that the woken
    // thread finds it.
    if (!work[input].pending) {
        work[input].pending = true;
        procure_signal_one(&work_waiting);
    }
    trace_end(TRACE, input);
}

void ivisr_run(u32 bank) {
    assert(bank < cardinfo_num_banks());
    const s32 input = hw_get_input_interrupt_src(bank);
    if (input < 0) {
        puts("false input interrupt!");
        return;
    }
    // Acknowledged before the work, since doing it afterwards could also clear an interrupt that
    // came in meanwhile.
    hw_ack_input_interrupt(u32(input));
    ivisr_run_video(u32(input));
}

// ---- The start

void ivisr_init() {
    constexpr u32 FIRST_FRAME_RATE = 50;
    const u32 inputs = visinit_num_video_inputs();
    for (u32 input = 0; input < inputs; ++input) {
        hw_enable_input_interrupt(input);
        visin::hw_set_mgt_raster_standard(input);
        video_input_of(input).getPageMgr().enableSafeAdjust(false);
        video_input_of(input).getPageMgr().enableHold(true);
        input_ip_stream_init(input);
        // Gives 21000 us and 5250 us until a picture is there. The values are not noted in `work`,
        // whose rate is still 0, so the first real format always sets its own.
        set_timeouts(input, FIRST_FRAME_RATE, true);
    }
    input_counters_clear();
    avm_init();
    avm_video_detect_init();
    avm_macroblock_init();
    smpte337_reset_all();
    for (u32 input = 0; input < inputs; ++input) dolby_e_state_init(&work[input].dolbyE, input);
    puts("\nAVM features initialized");

    static kthread_t thread;
    // The count starts at 0, so the thread sleeps until the first field. The semaphore must exist
    // before the thread waits on it, and the decoder states above before it can use them.
    procure_object_init(&work_waiting, 0);
    kthread_create(&thread, "ivisr_lp", 16, ivisr_lp, nullptr);
}

void ivisr_attach_interrupts() {
    constexpr int OUTPUTS = 11, BANK_0 = 14, BANK_1 = 13, MODE = 1;
    const int outputs = intr_establish_mode(
        OUTPUTS, 5, MODE, [](void*) { oisr_run(0); }, nullptr);
    const int bank0 = intr_establish_mode(BANK_0, 7, MODE, bank_interrupt<0>, nullptr);
    if (cardinfo_num_banks() > 1)
        intr_enable(intr_establish_mode(BANK_1, 7, MODE, bank_interrupt<1>, nullptr));
    // From here on the handlers can run, so the input objects and the semaphore must be ready.
    // Each line is enabled only after its handler is in place.
    intr_enable(outputs);
    intr_enable(bank0);
}

}  // namespace mv
