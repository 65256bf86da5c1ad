/*
 * Turns what the hardware and the decoders found on an input into a true or false sample for each
 * fault and hands it to the input, where debouncing decides when the fault rises and falls. A
 * thread goes round the inputs and takes one at each turn through captions, ancillary data,
 * events, Nielsen codes and sound; the picture has an entry of its own. updateFaultState is given
 * the condition of the fault, updateLossFault whether the thing was seen.
 */
#include "libvisin/fault_status.h"

#include "lib/avm/avm.h"
#include "libvisin/audio/audio_alarm_cfg.h"
#include "libvisin/audio/audio_input.h"
#include "libvisin/input_objects.h"
#include "libvisin/standards/input_standard.h"
#include "libvisin/visin_init.h"
#include "sw/sdi/input_table.h"
#include "sw/sdi/visin/picture.h"
#include "sw/sdi/visin_counts.h"
#include "zyk/clock.h"
#include "zyk/kthread.h"

namespace mv {
namespace {

using visin::VideoInput;

// `raw` gets the place in the group, not the id: in FAULT_AUDIO_LOSS it is 9 for channel 9, whose
// id is 105.
template <class Raw>
void update_each(VideoInput& video, const fault_group& faults, Raw raw) {
    for (u32 n = 0; n < faults.size; ++n) video.updateFaultState(faults[n], raw(n));
}

void poll_708_services(VideoInput& video) {
    const u32 seen = avm_services_seen(video.getInputNumber());
    for (u32 n = 0; n < FAULT_708_SERVICE_LOSS.size; ++n)
        video.updateLossFault(FAULT_708_SERVICE_LOSS[n], seen >> n & 1);
}

void poll_ancillary(VideoInput& video) {
    const u32 input = video.getInputNumber();
    const bool present = video.isVideoPresent();
    const visin::SignalFlags& found = video.signalFlags();
    // Without video the two waveform faults are fed false, so a missing picture isn't reported as
    // them too. The three after them take no account of it.
    video.updateFaultState(FAULT_CC_WAVEFORM_LOSS, present && !found.ccWaveform);
    video.updateFaultState(FAULT_VITC_WAVEFORM_LOSS, present && !video.isDecoderOff() && !found.vitcWaveform);
    video.updateFaultState(FAULT_VITC_LOSS, !found.vitc);
    video.updateFaultState(FAULT_SOURCE_ID_LOSS, !found.sourceId);
    video.updateFaultState(FAULT_WSS_LOSS, !found.wss);
    video.updateLossFault(FAULT_AFD_LOSS, avm_afd_present(input));
    video.updateFaultState(FAULT_AFD_CHANGE, avm_afd_changed(input));
    video.updateLossFault(FAULT_TELETEXT_LOSS, avm_wst_seen(input));
    const u32 type = video.getRasterCode();  // without video that of the last signal, if there was one
    // No video and no known type is no mismatch. A picture of unknown type is one, unless unknown
    // is what is expected.
    const bool hasType = present || type != INPUTSTD_UNKNOWN;
    video.updateFaultState(FAULT_VIDEO_TYPE_MISMATCH, hasType && type != video.getExpectedStandard());
}

void poll_events(VideoInput& video) {
    // The faults of a break have the last ids.
    static constexpr u8 event_of_fault[visin::SCTE104_EVENTS] = {0,  1,  2,  3,  4,  5,  6,  7,  8, 9,
                                                                 12, 13, 14, 15, 16, 17, 18, 10, 11};
    visin::InputEvents& events = video.events();
    // Taken once, before the lambdas run for each fault, so that a whole group is judged on the
    // same bits.
    const u32 scte104Gpi = events.scte104Gpi.take(), scte104 = events.scte104.take();
    const u32 timecodeGpi = events.timecodeGpi;
    update_each(video, FAULT_SCTE104_GPI, [&](u32 n) { return scte104Gpi >> n & 1; });
    update_each(video, FAULT_TIMECODE_GPI, [&](u32 n) { return timecodeGpi >> n & 1; });
    // Fault 10 looks at bit 12, and the last two, 17 and 18, at bits 10 and 11.
    update_each(video, FAULT_SCTE104_EVENT, [&](u32 n) { return scte104 >> event_of_fault[n] & 1; });
}

void poll_nielsen(VideoInput& video) {
    // poll() is given seconds, like `now`, while the waits are milliseconds: 2500 becomes 2, and
    // less than 1000 becomes 0.
    const auto wait = [&](visin_fault_id_t id) { return video.getFaultMgr().getWait(id) / 1000; };
    const u32 now = u32(uptime_s());
    const visin::NielsenData::Poll found =
        video.nielsen()->poll(now, {.naesSource = wait(FAULT_NAES_SOURCE_LOSS),
                                    .naesCode = wait(FAULT_NAES_DATA_LOSS),
                                    .amolSource = wait(FAULT_AMOL_SOURCE_LOSS),
                                    .watermark = wait(FAULT_WATERMARK_LOSS)});
    video.updateFaultState(FAULT_NAES_SOURCE_LOSS, found.naesStale);
    video.updateLossFault(FAULT_NAES_DATA_LOSS, found.naesSeen);
    video.updateFaultState(FAULT_AMOL_SOURCE_LOSS, found.amolStale);
    video.updateLossFault(FAULT_AMOL_DATA_LOSS, found.amolSeen);
    video.updateLossFault(FAULT_WATERMARK_LOSS, found.watermarkSeen);

    // Reports are rare: the polls between two of them don't restart the wait.
    const auto update_mismatch = [&](visin_fault_id_t id, bool reported) {
        // A false sample goes only to a fault that is up, to let its hold run. With a wait of 10
        // seconds, reports at 0 and 12 seconds raise the fault at the second one; a false sample
        // between them would stop the timer.
        if (reported || video.getFaultPresent(id)) video.updateFaultState(id, reported);
    };
    update_mismatch(FAULT_NAES_MISMATCH, found.mismatches.naes);
    update_mismatch(FAULT_AMOL_MISMATCH, found.mismatches.amol);
    update_mismatch(FAULT_WATERMARK_MISMATCH, found.mismatches.watermark);
}

void poll_audio(VideoInput& video) {
    visin::AudioInput& audio = *video.getAudioInput();
    const AudioAlarmCfg& alarms = *audio_alarm_cfg_for_input(video.getInputNumber());
    update_each(video, FAULT_AUDIO_LOSS, [&](u32 channel) { return !audio.isAudioPresent(channel); });
    update_each(video, FAULT_AUDIO_TOO_QUIET, [&](u32 channel) { return alarms.channelFlagB(channel); });
    update_each(video, FAULT_AUDIO_TOO_LOUD, [&](u32 channel) { return alarms.channelFlagA(channel); });
    update_each(video, FAULT_NON_PCM_LOSS, [&](u32 pair) { return !audio.isNonPcmPresent(pair); });
    update_each(video, FAULT_NON_PCM_CHANGE, [&](u32 pair) {
        const bool changed = audio.isNonPcmChanged(pair);
        // The fault needs true samples throughout its wait, so the flag stays until the fault is
        // up and is cleared only then. This poll still gives true; the hold can begin at the next
        // one.
        if (changed && video.getFaultPresent(FAULT_NON_PCM_CHANGE[pair])) audio.clearNonPcmChanged(pair);
        return changed;
    });
    update_each(video, FAULT_LOUDNESS_SILENCE,
                [&](u32 programme) { return audio.isProgramSilent(programme); });
    update_each(video, FAULT_LOUDNESS_OVER, [&](u32 programme) { return audio.isProgramOver(programme); });
}

u32 collector(void*) {
    constexpr u32 POLLS_A_SECOND = 30;
    const u32 inputs = visinit_num_video_inputs();
    // The inputs take turns: with 8 of them there are 240 turns a second, which makes 30 for each.
    // The thread ends at an input without a fault manager.
    for (u32 input = 0; visinit_get_fault_mgr(input); input = (input + 1) % inputs) {
        timeout_t turn;
        timeout_in_hz(&turn, POLLS_A_SECOND * inputs);
        procure_one(timeout_event(&turn));
        timeout_complete(&turn);
        fault_status_poll(input);
    }
    return 0;
}

}  // namespace

void fault_status_update_video(u32 input) {
    VideoInput& video = video_input_of(input);
    const bool present = video.isVideoPresent(), frozen = present && visin::hw_is_video_frozen(input);
    video.updateFaultState(FAULT_VIDEO_LOSS, !present);
    video.updateFaultState(FAULT_VIDEO_TYPE_CHANGE, video.isStandardChanged());
    video.updateFaultState(FAULT_VIDEO_FROZEN, frozen);
    // True means no motion here, so lost video counts as that even though `frozen` is false then.
    video.updateFaultState(FAULT_MOTION, !present || frozen);  // its debouncer turns that round
    video.updateFaultState(FAULT_VIDEO_BLACK, present && visin::hw_is_video_black(input));
    video.updateFaultState(FAULT_MACROBLOCKING, video.isMacroblocking());
}

void fault_status_poll(u32 input) {
    VideoInput* video = visin_input_table()->get(input);
    if (!video) return;
    poll_708_services(*video);
    poll_ancillary(*video);
    poll_events(*video);
    poll_nielsen(*video);
    poll_audio(*video);
}

void fault_status_start() {
    // Static because the thread outlives this call. A second call would use the same object again,
    // so this is for one call only.
    static kthread_t thread;
    kthread_create(&thread, "fault_status", 23, collector, nullptr);
}

}  // namespace mv
