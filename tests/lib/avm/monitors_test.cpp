// Coded sound, loudness and macroblocks on a running card.
#include "board/fpga/fpga.h"
#include "lib/avm/picture_monitors.h"
#include "lib/util/metadata/metadata_text.h"
#include "libvisin/audio/audio_input.h"
#include "snmp/fault_handlers.h"
#include "tests/lib/avm/avm_test.h"

namespace mv {
namespace {

using Monitors = AvmTest;

// Pairs count from 1 in the signal's words and from 0 in the fault arrays, so coded=6 belongs to
// index 5.
TEST_F(Monitors, NameWhatEachPairCarries) {
    start_with("720p50 audio=-20,-20,-20", [] {
        const auto types = [] {
            sleep_ms(150);
            std::string names;
            // Each of the eight pairs adds a slash, even when its name is empty. Three channels of
            // sound fill the first pair and half of the second, so two names and six bare slashes
            // follow. The slash in "L2/3" is part of a name.
            for (const u8 type : status().nonPcmType) names += audio_data_type_text(type) + std::string("/");
            return names;
        };
        EXPECT_EQ(types(), "PCM/PCM///////");
        FaultLog log;
        set_signal("coded=6:1");
        log.watch_until(3400);
        // Each entry gives a fault, its edge and the earliest and latest time in ms. The faults in
        // the last list, those of the pair next to it, must stay quiet.
        log.expect(INPUT,
                   {{FAULT_NON_PCM_CHANGE[5], RISES, 0, 200},
                    {FAULT_NON_PCM_CHANGE[5], FALLS, 3000, 3400},
                    {FAULT_NON_PCM_LOSS[5], FALLS, 3000, 3200}},
                   {FAULT_NON_PCM_CHANGE[4], FAULT_NON_PCM_LOSS[4]});
        // Pair 6 is not mentioned and keeps type 1 from before, hence AC3 in sixth place. The next
        // signal begins with coded=off, which returns pair 1 to PCM.
        set_signal("coded=1:0 coded=2:2 coded=3:3 coded=4:4 coded=5:5 coded=7:6 coded=8:8");
        EXPECT_EQ(types(), "Null Data/Time Stamp/Reserved/MPEG1 L1/MPEG1 L2/3/AC3/MPEG2+Extension/MPEG2 L1/");
        set_signal("coded=off coded=2:9 coded=3:16 coded=4:27 coded=5:28 coded=6:29 coded=7:30 coded=8:31");
        EXPECT_EQ(types(), "PCM/MPEG2 L2/3/EAC3/KLV/Dolby E/Captioning/User/Reserved/");
        set_signal("off");
        EXPECT_EQ(types(), "////////");
    });
}

TEST_F(Monitors, ShowTheLevelsOfDolbyE) {
    start_with("1080i50 coded=3:28 audio=-6,-12,-18,-24,-30,-36,-42,-48", [] {
        visin::AudioInput& audio = *video().getAudioInput();
        // Sends the first four decoded channels to group 3, meters 6 and 7, and the other four to
        // group 2, meters 4 and 5. The index of s.meters below follows from this.
        audio.setDolbyEChannelOverride(0, 3);
        audio.setDolbyEChannelOverride(1, 2);
        const auto expect_levels = [](bool there) {
            const input_status_t s = status();
            const u8 places[] = {4, 1, 0, 5, 3, 2, 6, 7};
            EXPECT_EQ(s.dolbyProgramConfig[0], there ? 0 : 39);
            for (u32 c = 0; c < 8; ++c) {
                // Channel c is at -6 * (c + 1) dB, so channel 0 stands at 54/60 = 0.9 of the scale
                // and channel 7, at -48 dB, at 0.2.
                const double height = there ? 0.9 - 0.1 * c : 0;  // on a scale of 60 dB
                EXPECT_NEAR(s.dolbyMeters[0].barB[places[c]], 255 * height, 3) << c;
                const audio_meter_status_t& meter = s.meters[c < 4 ? 6 + c / 2 : 2 + c / 2];
                EXPECT_NEAR(meter.barB[c % 2], 65535 * height, 700) << c;
                EXPECT_NEAR(meter.barA[c % 2], 65535 * height, 700) << c;
            }
        };
        // Pairs count from 0 here, so 2 is the coded=3 of the signal. Going away and back shows
        // that the levels vanish with the choice and return with it.
        for (const s32 pair : {1, 2, -1, 2}) {
            audio.setDolbyEPair(pair);
            sleep_ms(600);
            expect_levels(pair == 2);
        }
        // The chosen pair stays the same but no longer carries Dolby E, and its old levels must
        // not stand.
        set_signal("coded=3:1");
        sleep_ms(1100);
        expect_levels(false);
    });
}

// Loudness reads 3 below the level of the tone: -23.9 gives -26.9 and is too loud, while -24 gives
// -27 and is not. At the other end -49.1 gives -52.1 and is silence, while -49 gives -52 and is
// not.
TEST_F(Monitors, MeasureLoudnessAgainstTheLevelsOfItsFaults) {
    start_with("1080i50 audio=-26,-26,-26,-26,-26,-26,-26,-26,-26,-26", [] {
        // Channel 10 keeps its -26 throughout, which reads as -29, so this level alone makes it
        // silent.
        video().getFaultMgr().setLevel(FAULT_LOUDNESS_SILENCE[9], -28);
        FaultLog log;
        set_signal("audio=-23.9,-24,-49,-49.1,-26,-26,-26,-26,-10,-26");
        log.watch_until(3300);
        EXPECT_EQ(status().loudness12[0], -27);
        EXPECT_EQ(status().loudness34[0], -13);
        // The second array goes on with channel 9, here at -10. Its third entry is channel 11,
        // which has no sound and reads -99.
        EXPECT_EQ(status().loudness34[2], -99);
        set_signal("off");
        log.watch_until(6600);
        EXPECT_EQ(status().loudness12[0], -99);
        std::vector<FaultLog::Expected> expected;
        std::vector<visin_fault_id_t> all;
        for (u32 n = 0; n < 16; ++n)
            all.insert(all.end(), {FAULT_LOUDNESS_OVER[n], FAULT_LOUDNESS_SILENCE[n]});
        for (const auto id : {FAULT_LOUDNESS_OVER[0], FAULT_LOUDNESS_SILENCE[3], FAULT_LOUDNESS_OVER[8],
                              FAULT_LOUDNESS_SILENCE[9]})
            expected.insert(expected.end(), {{id, RISES, 3000, 3200}, {id, FALLS, 6300, 6600}});
        // Edges come 3 s after their cause: the signal at the start, then its loss at 3300 ms,
        // which ends silence as well as loudness. The other 28 faults in the list must not move.
        log.expect(INPUT, expected, all);
    });
}

TEST_F(Monitors, SendChangedLoudnessSettingsOnce) {
    start_with("1080i50", [] {
        // Static, so that the hook can fill it without a capture.
        static std::vector<u64> sent;
        on_register_write = [](const RuleRegisters& bank, u32 index, u64 value) {
            if (bank.number == 1 && index == 115) sent.push_back(value & 0xFFFFFFF);
        };
        video().getAudioInput()->setAudioGroupType(3, 1);
        sleep_ms(300);
        // Eight writes of 421, then eight of 53. The 300 ms leave time for a repeated write, which
        // would make the list longer and fail the comparison.
        std::vector<u64> expected(8, 26 << 4 | 5);
        expected.resize(16, 3 << 4 | 5);
        EXPECT_EQ(sent, expected);
    });
}

TEST_F(Monitors, FindMacroblocksByLevelAndWait) {
    start_with("720p50", [] {
        IFaultMgr& faults = video().getFaultMgr();
        const auto blocky_after = [](u32 ms) {
            sleep_ms(ms);
            return video().isMacroblocking();
        };
        const MacroblockRatios ratios = avm_macroblock_ratios(INPUT);
        EXPECT_TRUE(ratios.flat == 100 && ratios.shortEdges == 100 && ratios.longEdges == 100);
        // The picture has no blocks yet, so the flag comes from this call, and the running monitor
        // must not clear it within 100 ms.
        video().setMacroblocking(true);  // as the menu does
        EXPECT_TRUE(blocky_after(100));
        video().setMacroblocking(false);

        faults.setLevel(FAULT_MACROBLOCKING, 2);
        faults.setWait(FAULT_MACROBLOCKING, 500);
        set_signal("blocky=on");
        // Twice the wait has passed, so it is the level of 2 that keeps the blocks from being
        // reported. At 3 the same picture counts, and the 500 ms begin with that change.
        EXPECT_FALSE(blocky_after(1000));
        faults.setLevel(FAULT_MACROBLOCKING, 3);
        EXPECT_FALSE(blocky_after(490));
        EXPECT_TRUE(blocky_after(80));
        // The left side sleeps before the right side is evaluated, so the fault is read 700 ms
        // later.
        EXPECT_TRUE(blocky_after(700) && video().getFaultState(FAULT_MACROBLOCKING));
        set_signal("off");
        EXPECT_FALSE(blocky_after(300));
        set_signal("on");
        EXPECT_FALSE(blocky_after(490));  // the wait begins anew
        EXPECT_TRUE(blocky_after(1500));
        set_signal("blocky=off");
        EXPECT_FALSE(blocky_after(50));
    });
}

// Setting durations must leave the registers at their first values. Writing the level changes them
// even when the value is the one already reported, so such a write may not be skipped as
// unchanged.
TEST_F(Monitors, TellFrozenAndBlackByTheLevelOnceThatIsWritten) {
    start_with("720p50", [] {
        const auto expect_noise_and_tolerance = [](u32 noise, u32 tolerance) {
            const hw_reg r = hw_in_reg(INPUT, 0x14);
            EXPECT_EQ(fpga_registers(r.bank).written(r.index), noise);
            // The tolerance stands in the register twice, 12 bits apart: 75 gives 75 << 12 | 75 =
            // 307275.
            EXPECT_EQ(fpga_registers(r.bank).written(r.index + 1), tolerance << 12 | tolerance);
        };
        snmp_facade::setFault13Duration(INPUT, 50);
        snmp_facade::setFault13DurationReset(INPUT, 3);
        snmp_facade::setFaultList15DurationAll(INPUT, 50);
        expect_noise_and_tolerance(2, 75);
        snmp_facade::setFaultList14ThresholdAll(INPUT, 8);  // as it is reported already
        expect_noise_and_tolerance(36, 16);
    });
}

}  // namespace
}  // namespace mv
