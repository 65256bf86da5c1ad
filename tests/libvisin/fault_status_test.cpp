// Which raw condition feeds which fault, for the conditions that no signal of the virtual card brings about.
#include "libvisin/fault_status.h"

#include <algorithm>
#include <set>

#include "board/fpga/inputs/input_signal.h"
#include "libvisin/audio/audio_input.h"
#include "libvisin/audio/audio_isr.h"
#include "libvisin/audio/card_audio_hw.h"
#include "libvisin/faults/time_stamp.h"
#include "tests/libvisin/inputs_test.h"
#include "zyk/clock.h"

namespace mv {
namespace {

using namespace visin;
using Collector = InputsTest;

// Faults see only the time of the last update(), so it has to come after the sleep and before the
// poll. With 0 ms the input is polled without a further wait.
void poll_after(u32 ms, u32 input) {
    sleep_ms(ms);
    visinit_aux_object()->update();
    fault_status_update_video(input);
    fault_status_poll(input);
}

std::set<u32> standing(u32 input) {
    std::set<u32> ids;
    for (u32 id = 0; id < MAX_FAULTS; ++id)
        if (video_input(input).getFaultPresent(visin_fault_id_t(id))) ids.insert(id);
    return ids;
}

// Input n gets case n and one input gets none, all under the same signal, so a fault that the
// signal itself raises stands on both sides and cancels out. The 65 rounds of a second outlast
// waits such as the 30 s of the VITC waveform loss.
TEST_F(Collector, EachConditionChangesItsOwnFault) {
    const struct {
        void (*condition)(VideoInput&);
        // An id is listed whether the condition raises it or ends it. Bit masks spread over
        // consecutive ids: 0x21 has bits 0 and 5 and gives 191 and 196, 0x22 has bits 1 and 5 and
        // gives 203 and 207, counted from 202.
        std::set<u32> changed;  // against an input without it
    } cases[] = {
        {[](VideoInput& v) { v.signalFlags().vitc = true; }, {15}},
        {[](VideoInput& v) { v.signalFlags().sourceId = true; }, {16}},
        {[](VideoInput& v) { v.signalFlags().wss = true; }, {31}},
        {[](VideoInput& v) {
             // A picture with nothing else changes 2, 11, 27, 28 and 190. The waveform flag keeps
             // 27 as it is on the plain input, so 27 is missing from the list.
             v.setVideoPresent(true);
             v.signalFlags().ccWaveform = true;
         },
         {2, 11, 28, 190}},
        {[](VideoInput& v) {
             // With this flag it is 28 that does not change.
             v.setVideoPresent(true);
             v.signalFlags().vitcWaveform = true;
         },
         {2, 11, 27, 190}},
        {[](VideoInput& v) { v.setMacroblocking(true); }, {153}},
        {[](VideoInput& v) {
             // Expecting the very raster that is there keeps 190 out; with neither waveform, 27
             // and 28 both change.
             v.setVideoPresent(true);
             v.setExpectedStandard(v.getRasterCode());
         },
         {2, 11, 27, 28}},
        {[](VideoInput& v) { v.updateFaultState(FAULT_708_SERVICE_LOSS[2], false); }, {78}},
        {[](VideoInput& v) { v.events().scte104Gpi.post(0x21); }, {191, 196}},
        {[](VideoInput& v) { v.events().timecodeGpi = 0x22; }, {203, 207}},
        {[](VideoInput& v) { v.events().scte104.post(1 << SCTE104_PLACEMENT_END); }, {218}},
        {[](VideoInput& v) { v.events().scte104.post(1 << SCTE104_BREAK_END); }, {227}},
        {[](VideoInput& v) { v.events().scte104.post(1 << SCTE104_WEB_RESTRICTION); }, {219}},
        {[](VideoInput& v) { v.events().scte104.post(1 << SCTE104_SPLICE_CANCEL); }, {225}},
        {[](VideoInput& v) { v.getAudioInput()->setProgramSilent(9, true); }, {163}},
        {[](VideoInput& v) { v.getAudioInput()->setProgramOver(1, true); }, {171}},
        {[](VideoInput& v) { v.getAudioInput()->setNonPcmStatus(5, true, 3); }, {145}},
    };
    board::input_signal_set("all audio=none");
    run_inputs([&] {
        // Past the last case, so no condition reaches it.
        constexpr u32 PLAIN = 35;
        for (u32 second = 0; second < 65; ++second) {
            poll_after(1000, PLAIN);
            for (u32 n = 0; n < std::size(cases); ++n) {
                // Applied again before each poll, because an event posted once would be over after
                // its hold, long before the comparison.
                cases[n].condition(video_input(n));
                poll_after(0, n);
            }
        }
        for (u32 n = 0; n < std::size(cases); ++n) {
            std::set<u32> changed;
            // The algorithm needs sorted ranges, which std::set provides.
            std::ranges::set_symmetric_difference(standing(n), standing(PLAIN),
                                                  std::inserter(changed, changed.end()));
            EXPECT_EQ(changed, cases[n].changed) << "case " << n;
        }
    });
}

TEST_F(Collector, WhatHappensOnceStandsForItsHold) {
    run_inputs([] {
        VideoInput& video = video_input(0);
        video.events().scte104.post(1 << SCTE104_PROGRAM_START);
        video.events().scte104.post(1 << SCTE104_CHAPTER_END);
        video.getAudioInput()->setNonPcmStatus(6, true, 3);
        video.getAudioInput()->setNonPcmStatus(6, true, 12);
        for (u32 poll = 1; poll <= 40; ++poll) {
            poll_after(100, 0);
            // Poll 29 comes after 2.9 s and poll 36 after 3.6 s; the hold may end anywhere between
            // them.
            if (poll < 2 || (poll > 29 && poll < 36)) continue;
            for (const auto id : {FAULT_SCTE104_EVENT[0], FAULT_SCTE104_EVENT[3], FAULT_NON_PCM_CHANGE[6]})
                EXPECT_EQ(video.getFaultState(id), poll < 30) << id << " at poll " << poll;
        }
    });
}

TEST_F(Collector, ALossEndsAlthoughTheThingComesLessOftenThanThePolls) {
    run_inputs([] {
        VideoInput& video = video_input(0);
        const auto feed = [&](u32 polls, auto seen) {
            for (u32 n = 0; n < polls; ++n) {
                sleep_ms(100);
                visinit_aux_object()->update();
                video.updateLossFault(FAULT_AFD_LOSS, seen(n));
            }
            return video.getFaultState(FAULT_AFD_LOSS);
        };
        EXPECT_TRUE(feed(310, [](u32) { return false; }));
        // Every sixth poll, from n = 0 on, sees nothing. These lone misses, 600 ms apart, must not
        // keep the loss standing.
        EXPECT_FALSE(feed(35, [](u32 n) { return n % 6; }));
    });
}

using AudioInterrupt = InputsTest;

TEST_F(AudioInterrupt, MetersSamplesOnceItIsStarted) {
    run_inputs([] {
        audio_isr_start();
        audio_hw_instance()->setPairEnabled(3, 0, true);
        std::fill_n(audio_hw_instance()->sampleBlock(3), AudioHw::BLOCK_SAMPLES * AUDIO_PAIRS, 0x4000'4000);
        const AudioPairMeter& meter = *audio_hw_instance()->pairMeter(3, 0);
        // One run is to be passed over, so the count stays at 0 and then grows by one block.
        audio_isr_skip(3, 1);
        audio_isr_run(3);
        EXPECT_EQ(meter.sampleCount, 0u);
        audio_isr_run(3);
        EXPECT_EQ(meter.sampleCount, AudioHw::BLOCK_SAMPLES);
        sleep_ms(45);
        EXPECT_GT(meter.peak[0], 0u);

        audio_isr_handler(1);
        EXPECT_EQ(lines(), "false audio interrupt! 1\n1 0000000000000000\n");
    });
}

}  // namespace
}  // namespace mv
