/*
 * Feeds a square wave into the audio metering and checks the levels, phase and faults of one pair.
 * play fills the sample buffer once and then repeats the steps of a period in order: samples for
 * both groups, the period update, a sleep so that time passes, the auxiliary update and the slow
 * updates. Meter state carries over between calls of play, so later checks start from what earlier
 * sound left behind.
 */
#include <cmath>

#include "libvisin/faults/fault_table.h"
#include "libvisin/faults/time_stamp.h"
#include "tests/libvisin/one_input.h"
#include "zyk/clock.h"

namespace mv {
namespace {

constexpr u32 INPUT = 3, PAIR = 2, LEFT = 4, RIGHT = 5;

// One pair of one input is fed with a square wave.
struct Metered : OneInput<> {
    Metered() : OneInput(INPUT) {
        fault_pools_install();
        hw.init(4, 2);
        hw.setPairEnabled(INPUT, PAIR, 1);
    }
    void play(s32 left, s32 right, int periods) {
        for (u32 i = 0; i < AudioHw::BLOCK_SAMPLES; ++i) {
            // The negative of -32768 does not fit into 16 bits, so that half of the wave is held
            // at 32767.
            const auto sample = [&](s32 v) { return u16(i % 2 ? v : std::min(-v, 32767)); };
            // All four pairs get the sound, so one whose peak stays at 0 does so because it is not
            // metered.
            for (u32 pair = 0; pair < 4; ++pair)
                hw.sampleBlock(INPUT)[4 * i + pair] = u32(sample(right)) << 16 | sample(left);
        }
        while (periods--) {
            for (int group = 0; group < 2; ++group) hw.processSamples(INPUT);
            hw.updatePeriod(INPUT);
            sleep_ms(10);
            visinit_aux_object()->update();
            for (int group = 0; group < 2; ++group) hw.updateSlow();
        }
    }

    AudioHw& hw = *audio_hw_instance();
    // Bound before the constructor's body calls init, so pairMeter must give the lasting address
    // even then.
    AudioPairMeter& meter = *hw.pairMeter(INPUT, PAIR);
};

using SampleMetering = HardwareTest;

TEST_F(SampleMetering, MeasuresLevelsAndPhase) {
    run_ready([] {
        Metered m;
        m.play(3000, 1000, 100);
        // Peaks are on twice the scale of the samples. The rms is raised by the root of 2 to match
        // the peak of a sine, and the ratio is 256 * (3000 - 1000) / (3000 + 1000) = 128.
        EXPECT_EQ(std::pair(m.meter.peak[0], m.meter.peak[1]), std::pair(6000u, 2000u));
        EXPECT_NEAR(m.meter.rms[0].value, 6000 * std::sqrt(2), 2);
        EXPECT_NEAR(m.meter.level[1], 2000, 1);
        EXPECT_NEAR(m.meter.phaseRatio, 128, 1);
        EXPECT_EQ(m.hw.pairMeter(INPUT, PAIR + 1)->peak[0], 0u) << "it is not enabled";

        m.play(-32768, -32768, 300);
        EXPECT_EQ(m.meter.peak[0], 65535u);
        EXPECT_EQ(m.meter.level[0], 65535u);
        EXPECT_EQ(m.meter.phaseRatio, 0u);

        m.hw.setMeterBallistics(INPUT, PAIR, 3);
        m.meter.lrMode = 0;
        m.play(3000, 1000, 3);
        // The middle is (3000 + 1000) / 2 and the side (3000 - 1000) / 2, both doubled as before.
        // Three periods after full scale are enough here, so the old peak does not linger.
        EXPECT_EQ(std::pair(m.meter.peak[0], m.meter.peak[1]), std::pair(4000u, 2000u)) << "middle and side";
        m.play(0, 0, 5);
        const u32 ratio = m.meter.phaseRatio;
        m.play(1000, -1000, 5);
        EXPECT_EQ(m.meter.phaseRatio, ratio) << "there is no middle";
    });
}

TEST_F(SampleMetering, LeavesAGroupToTheDolbyEDecoder) {
    run_ready([] {
        Metered m;
        // PAIR / 2 is group 1, which holds pairs 2 and 3. It is left unmetered while the Dolby E
        // pair is 3, and measured again once that pair is 4.
        m.audio.setDolbyEChannelOverride(0, PAIR / 2);
        m.audio.setDolbyEPair(3);
        m.play(3000, 1000, 1);
        EXPECT_EQ(m.meter.peak[0], 0u);
        m.audio.setDolbyEPair(4);  // not one of those that are metered
        m.play(3000, 1000, 1);
        EXPECT_EQ(m.meter.peak[0], 6000u);
    });
}

TEST_F(SampleMetering, FindsFaults) {
    // The rows share one meter, so each also checks that the previous fault has gone. A sample of
    // 10 gives 20 of 65536, about -70 dB and below -60; 3000 against -2900 gives a ratio of 256 *
    // 5900 / 100, far above 200; equal sides give 0, below 10.
    const struct {
        s32 left, right;
        const char* faults;
    } cases[] = {
        {3000, 1000, ""},        {3000, 10, "low "}, {3000, 3000, "mono "}, {3000, -2900, "reversed "},
        {30000, 10000, "over "}, {3000, 1000, ""},   {0, 0, "low "},
    };
    run_ready([&] {
        Metered m;
        visin::AudioInput& a = m.audio;
        for (const u32 c : {LEFT, RIGHT}) {
            a.setLevelDuration(c, 1);
            a.setLowLevel(c, -60);
            a.setOverDuration(c, 50);
            a.setOverLevel(c, -3);
        }
        a.setPairDurationA(PAIR, 1);
        a.setPairRatioA(PAIR, 200);
        a.setPairDurationB(PAIR, 1);
        a.setPairRatioB(PAIR, 10);
        const auto faults = [&] {
            return std::string(a.isLevelLow(RIGHT) ? "low " : "") + (a.isChannelOver(LEFT) ? "over " : "") +
                   (a.isPairFaultA(PAIR) ? "reversed " : "") + (a.isPairFaultB(PAIR) ? "mono " : "");
        };
        for (const auto& c : cases) {
            m.play(c.left, c.right, 60);
            EXPECT_EQ(faults(), c.faults) << "row " << &c - cases;
        }

        m.hw.resetInputMeters(INPUT);
        EXPECT_EQ(faults(), "low ") << "a reset ends at the first pair that is not enabled";
        m.hw.setPairEnabled(INPUT, 0, 1);
        m.hw.setPairEnabled(INPUT, 1, 1);
        m.hw.resetInputMeters(INPUT);
        EXPECT_EQ(faults(), "");
    });
}

TEST_F(SampleMetering, DoesNothingBeforeInit) {
    run([] {
        AudioHw& hw = *audio_hw_instance();
        hw.setPairEnabled(0, 0, 1);
        hw.processSamples(0);
        hw.updatePeriod(0);
        hw.updateSlow();
        hw.resetInputMeters(0);
        EXPECT_FALSE(hw.isChannelOver(0, 0) || hw.isLevelLow(0, 0) || hw.isLevelLow(36, 0));
        EXPECT_EQ(hw.pairMeter(36, 0), nullptr);
        // The default can be read before init, here for input 35 and channel 15.
        EXPECT_EQ(hw.getOverRatio(35, 15), 10u);
    });
}

}  // namespace
}  // namespace mv
