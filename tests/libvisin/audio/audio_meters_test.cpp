/*
 * Checks that resetting a pair meter clears its measurements but neither its lock nor its enabled
 * flag, and that the hardware interface derives the numbers of pairs and channels from the number
 * of groups.
 */
#include "libvisin/audio/audio_hw.h"
#include "tests/support/card_test.h"

namespace mv {

using AudioMeters = CardTest;

TEST_F(AudioMeters, AResetKeepsTheLockAndTheUse) {
    run([] {
        AudioPairMeter meter;
        // Held across the reset: if that overwrote the lock, the guard would later release a mutex
        // that is no longer locked.
        mutex_guard guard(&meter.lock);
        meter.enabled = 1;
        meter.peak[1] = 7;
        meter.lowMeter[1].detector.active = 0;
        meter.pairMeterA.detector.active = 0;
        meter.reset();
        EXPECT_EQ(meter.enabled, 1);
        EXPECT_EQ(meter.peak[1], 0u);
        EXPECT_EQ(meter.lowMeter[1].detector.active, 0xFFFFFFFF);  // inactive would be a fault
        EXPECT_EQ(meter.pairMeterA.detector.active, 0xFFFFFFFF);
    });
}

TEST_F(AudioMeters, TheSizesFollowTheGroups) {
    struct ThreeGroups final : IAudioHw {
        void updatePeriod(u32) override {}
        void updateSlow() override {}
        u32 numInputs() override { return 1; }
        u32 numGroups() override { return 3; }
        AudioPairMeter* pairMeterOf(u32, u32, u32) override { return nullptr; }
        AudioPairMeter* pairMeter(u32, u32) override { return nullptr; }
        AudioPairMeter* channelMeter(u32, u32) override { return nullptr; }
    } hardware;
    // Each group counts as two pairs and four channels.
    EXPECT_EQ(hardware.numPairs(), 6u);
    EXPECT_EQ(hardware.numChannels(), 12u);
}

}  // namespace mv
