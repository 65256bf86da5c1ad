/*
 * Checks how a fault id leads to its bit, its SNMP position, its wait and hold, and the settings
 * of the detector or meter behind it. Many tests build a FaultMgr of their own for one input
 * through Watched; others use the manager of a started input, an empty one, or a bare FaultSet. A
 * level goes into the manager first and reaches the registers only with a refresh. Building a
 * manager takes objects from the pools, so these have to be installed before.
 */
#include <set>

#include "board/fpga/fpga.h"
#include "board/fpga/inputs/input_signal.h"
#include "libvisin/faults/fault_names.h"
#include "libvisin/faults/fault_table.h"
#include "libvisin/faults/time_stamp.h"
#include "tests/libvisin/inputs_test.h"
#include "tests/libvisin/one_input.h"
#include "tests/qosl/call_log.h"
#include "zyk/clock.h"

namespace mv {
namespace {

constexpr u32 INPUT = 21;
constexpr visin_fault_id_t id(u32 n) { return visin_fault_id_t(n); }

// The video and audio objects come from the base class, so they exist by the time the factory
// takes their addresses. The pools have to be filled before the build, which aborts on an empty
// one.
struct Watched : OneInput<> {
    Watched() : OneInput(INPUT) {
        fault_pools_install();
        visinit_build_fault_mgr(factory, faults);
    }
    // Numbers the bits through all words: word 5, bit 30 is 190.
    u32 bit(visin_fault_id_t fault) const { return faults.wordOf(fault) * 32 + faults.bitOf(fault); }

    FaultTypeFactory factory{&video, &audio};
    FaultMgr faults;
};

// Gives the value last written to register n of the input, after hw_in_reg has turned that number
// into a bank and an index within it.
u64 input_register(u32 n) {
    const auto [bank, index] = hw_in_reg(INPUT, n);
    return board::fpga_registers(bank).written(index);
}

using FaultRegistry = HardwareTest;

TEST_F(FaultRegistry, EveryFaultHasABitAndAnSnmpIndexOfItsOwn) {
    run_ready([] {
        const Watched w;
        std::set<u32> registered, in_snmp_tables;
        u32 elsewhere = 0;
        for (u32 n = 0; n < 300; ++n) {
            if (!w.faults.isRegistered(id(n))) continue;
            registered.insert(n);
            // Counts the faults whose bit differs from their id. That is so for 134 of 177, so an
            // id must not be used in place of a bit.
            elsewhere += w.bit(id(n)) != n;
            EXPECT_EQ(w.faults.faultIdAt(w.faults.wordOf(id(n)), w.faults.bitOf(id(n))), n);
            EXPECT_FALSE(w.bit(id(n)) >= 96 && w.bit(id(n)) <= 103) << n << " is where the tallies go";
        }
        // An answer of 0 means that no fault has this position. The ranges reach beyond the types
        // and indexes in use, so a stray entry would show up as well.
        for (u32 type = 500; type < 520; ++type)
            for (u32 index = 0; index < 70; ++index)
                if (const u32 n = w.faults.faultIdOfSnmp(type, index)) in_snmp_tables.insert(n);
        EXPECT_EQ(registered.size(), 177u);
        EXPECT_EQ(elsewhere, 134u);
        // Equal sets mean that each registered fault can be found through SNMP and that no
        // unregistered one can.
        EXPECT_EQ(in_snmp_tables, registered);
        EXPECT_EQ(lines(), "");
    });
}

// The layouts know a fault by the bit that its key has.
TEST_F(FaultRegistry, AFaultHasTheBitOfItsKey) {
    const struct {
        visin_fault_id_t fault;
        const char* key;
        // The ids of a group need not follow each other, though its SNMP indexes may: audio loss
        // goes from 34 for entry 2 to 111 for entry 15, while the index goes from 46 to 59. Code
        // has to go through the arrays and not add a channel to an id.
        u32 number, snmpType, snmpIndex;
    } cases[] = {
        {FAULT_VIDEO_LOSS, "lossOfVideo", 2, 500, 0},
        {FAULT_MOTION, "motionDetAP", 11, 500, 3},
        {FAULT_CC_TEXT_LOSS[3], "lossOfT4", 25, 508, 11},
        {FAULT_AUDIO_LOSS[2], "GrACh3AudLoss", 34, 504, 46},
        {FAULT_AUDIO_LOSS[15], "GrDCh4AudLoss", 111, 504, 59},
        {FAULT_AUDIO_TOO_QUIET[8], "GrCCh1AudTooQuiet", 112, 504, 28},
        {FAULT_AUDIO_TOO_LOUD[7], "GrBCh4AudTooLoud", 63, 504, 11},
        {FAULT_AUDIO_TOO_LOUD[9], "GrCCh2AudTooLoud", 129, 504, 13},
        {FAULT_708_SERVICE_LOSS[15], "lossOf708Serv16", 91, 508, 27},
        {FAULT_NON_PCM_LOSS[4], "GrCCh12ComprAudLoss", 144, 510, 4},
        {FAULT_NON_PCM_CHANGE[7], "GrDCh34AudChg", 151, 510, 15},
        {FAULT_LOUDNESS_SILENCE[0], "AudLoudSilnc1", 154, 512, 16},
        {FAULT_LOUDNESS_OVER[7], "AudLoudOver8", 177, 512, 7},
        {FAULT_AMOL_DATA_LOSS, "lossOfAmolData", 95, 508, 54},
        {FAULT_AFD_CHANGE, "smpteAFDChg", 98, 508, 28},
        {FAULT_MACROBLOCKING, "macroblockingDet", 153, 508, 44},
        {FAULT_VIDEO_TYPE_MISMATCH, "videoStandardMismatch", 190, 518, 7},
        {FAULT_SCTE104_GPI[5], "Scte104Gpi06", 196, 508, 50},
        {FAULT_TIMECODE_GPI[2], "timecodeRctlGPI3", 204, 518, 2},
    };
    run_ready([&] {
        const Watched w;
        for (const auto& c : cases) {
            EXPECT_EQ(c.fault, c.number) << c.key;
            // Two separate tables have to agree here, the registration in the manager and the list
            // of keys.
            EXPECT_EQ(w.bit(c.fault), u32(fault_key_lookup(c.key))) << c.key;
            EXPECT_EQ(w.faults.faultIdOfSnmp(c.snmpType, c.snmpIndex), c.fault) << c.key;
        }
        // The entry after the sixteen channels holds NO_FAULT.
        EXPECT_EQ(FAULT_AUDIO_LOSS[16], NO_FAULT);
    });
}

TEST_F(FaultRegistry, AFaultFollowsItsOwnWaitAndHold) {
    run_ready([] {
        Watched w;
        // Feeds the same raw state every 100 ms until the fault shows it, and returns the time
        // this took. It would not return if the fault never followed.
        const auto ms_until = [&](bool state) {
            for (const u64 start = uptime_ms();; sleep_ms(100)) {
                visinit_aux_object()->update();
                w.faults.update(FAULT_CC_WAVEFORM_LOSS, state);
                if (w.faults.isSet(FAULT_CC_WAVEFORM_LOSS) == state) return double(uptime_ms() - start);
            }
        };
        // The time is a multiple of about 100 ms, so the middle of a step with 60 ms to either
        // side accepts a change at 15.0 s as well as at 15.1 s.
        EXPECT_NEAR(ms_until(true), 15'050, 60);
        EXPECT_NEAR(ms_until(false), 3'050, 60);
        // Wait and hold count from the next update on, without a refresh.
        w.faults.setWait(FAULT_CC_WAVEFORM_LOSS, 1000);
        w.faults.setHold(FAULT_CC_WAVEFORM_LOSS, 500);
        EXPECT_NEAR(ms_until(true), 1'050, 60);
        EXPECT_NEAR(ms_until(false), 550, 60);
        EXPECT_EQ(w.faults.getWait(FAULT_VITC_WAVEFORM_LOSS), 30'000u);

        ms_until(true);
        w.faults.refresh(FAULT_CC_WAVEFORM_LOSS);
        EXPECT_TRUE(w.faults.isSet(FAULT_CC_WAVEFORM_LOSS));
        // A refresh leaves a standing fault alone, whereas a reset ends it at once, without its
        // hold.
        w.faults.resetAll();
        EXPECT_FALSE(w.faults.isSet(FAULT_CC_WAVEFORM_LOSS));
    });
}

TEST_F(FaultRegistry, WhatIsNotRegisteredDoesNothing) {
    run([] {
        FaultMgr faults;  // as in safe mode
        // The first three are ids below 228 that nobody has registered, the others lie beyond the
        // table. Setters have to ignore both kinds and getters have to answer 0.
        for (const u32 n : {0u, 2u, 227u, 228u, 230u, ~0u}) {
            faults.setWait(id(n), 5);
            faults.setHold(id(n), 5);
            faults.setLevel(id(n), 5);
            faults.update(id(n), true);
            faults.refresh(id(n));
            faults.resetFault(id(n));
            EXPECT_FALSE(faults.isSet(id(n)) || faults.getWait(id(n)) || faults.getHold(id(n)) ||
                         faults.getLevel(id(n)) || faults.wordOf(id(n)) || faults.faultIdAt(n, n));
        }
        faults.refreshAll();
        faults.resetAll();
        EXPECT_EQ(faults.registerFault(id(228), nullptr, nullptr), -1);
    });
}

TEST_F(FaultRegistry, AnSnmpIndexOutsideTheTablesIsReported) {
    run([] {
        FaultMgr faults;
        clear_console();
        faults.setSnmpIndex(id(5), 59, 504);
        // Index 59 fits the table of type 504 but not that of 508, so only this call is reported,
        // and the position still reads 0 afterwards.
        faults.setSnmpIndex(id(6), 59, 508);
        faults.setSnmpIndex(id(7), 0, 501);
        EXPECT_EQ(lines(), "snmp_fault_index 59 out of range(58) \nType not recognized \n");
        EXPECT_EQ(faults.faultIdOfSnmp(504, 59), 5u);
        EXPECT_EQ(faults.faultIdOfSnmp(508, 59), 0u);
    });
}

TEST_F(FaultRegistry, TheFreezeLevelReachesTheDetectorWithARefresh) {
    run_ready([] {
        Watched w;
        constexpr u32 NOISE = 0x14, TOLERANCES = 0x15;
        EXPECT_EQ(input_register(NOISE), 36u);
        EXPECT_EQ(input_register(TOLERANCES), 16u << 12 | 16);
        // Levels run from 0 to 9; -1 and 10 give the same register values as the nearest end.
        for (const auto& [level, noise] : {std::pair{0, 1u}, {9, 39u}, {-1, 1u}, {10, 39u}}) {
            // Setting a level writes no register; that is left to the refresh.
            EXPECT_EQ(writes([&] { w.faults.setLevel(FAULT_VIDEO_BLACK, level); }), "");
            w.faults.refresh(FAULT_VIDEO_BLACK);
            EXPECT_EQ(input_register(NOISE), noise) << level;
        }
    });
}

TEST_F(InputsTest, AnAnalogPictureMayHaveMoreNoiseAndStillBeFrozen) {
    run_inputs([] {
        constexpr u32 NOISE = 0x14;
        visin::VideoDetection& detection = video_input(INPUT).getDetection();
        board::input_signal_set("all off");
        detection.init(INPUT, /*analog=*/true, true, false, false);
        detection.setStay(true);
        detection.detect();
        detection.detect();  // a cold receiver moves on at once
        board::input_signal_set("all on 625i50");
        detection.detect();
        // The noise limits below hold for an analog picture only, so there is no point in going on
        // without one.
        ASSERT_TRUE(detection.isMode11());

        FaultMgr& faults = *visinit_get_fault_mgr(INPUT);
        // The lowest level allows 28 here, against 1 in the test before, and the highest 40
        // against 39.
        for (const auto& [level, noise] : {std::pair{0, 28u}, {9, 40u}}) {
            faults.setLevel(FAULT_VIDEO_FROZEN, level);
            faults.refresh(FAULT_VIDEO_FROZEN);
            EXPECT_EQ(input_register(NOISE), noise) << level;
        }
    });
}

TEST_F(InputsTest, TheSourceTypeChoosesTheLevelFaultsOfTheFirstGroup) {
    run_inputs([] {
        // The cast is not checked at run time; it relies on the start-up having built a
        // BoardAudioInput.
        auto& audio = static_cast<BoardAudioInput&>(*video_input(INPUT).getAudioInput());
        const FaultMgr& faults = *visinit_get_fault_mgr(INPUT);
        // One bit and one SNMP position answer with fault 51 or 43, depending on the type. The
        // order goes back and forth between the two, so that each mapping is seen to replace the
        // other.
        for (const auto& [type, fourth] : {std::pair{1u, 51u}, {5, 51}, {2, 43}, {4, 51}, {0, 43}}) {
            audio.mapAudioLevelFaults(type);
            EXPECT_EQ(faults.faultIdAt(1, 11), fourth) << type;
            EXPECT_EQ(faults.faultIdOfSnmp(SNMP_FAULTS_AUDIO, 23), fourth) << type;
            // Bit 44 belongs to the first channel of the second group, which the mapping must
            // leave alone.
            EXPECT_EQ(faults.faultIdAt(1, 12), FAULT_AUDIO_TOO_QUIET[4]) << type;
        }
    });
}

TEST_F(FaultRegistry, AudioSettingsReachTheMeterOfTheirChannel) {
    run_ready([] {
        Watched w;
        AudioHw& hw = *audio_hw_instance();
        // Thresholds are fractions of 65536: -60 dB is a thousandth, 65.5, cut to 65, and -20 dB
        // is a tenth, 6553.
        EXPECT_EQ(hw.pairMeter(INPUT, 7)->lowMeter[1].threshold, 65u);  // -60 dB
        EXPECT_EQ(hw.pairMeter(INPUT - 1, 7)->lowMeter[1].threshold, 0u);

        // Channel 11 is side 1 of pair 5, so fault 115 has to show up there, and fault 130, for
        // channel 10, on side 0. For fault 51 the same -20 ends up 32 dB lower.
        for (const auto& [n, level] : {std::pair{115, -20}, {51, -20}, {130, -20}, {66, 50}, {143, 50}})
            w.factory.create(id(n), 17, 0, level)->refresh();
        const AudioPairMeter &first = *hw.pairMeter(INPUT, 1), &later = *hw.pairMeter(INPUT, 5);
        EXPECT_EQ(later.lowMeter[1].threshold, 6553u);
        EXPECT_EQ(later.lowMeter[1].detector.onsetPeriods, 12u);
        // The other side of the pair keeps its -60 dB.
        EXPECT_EQ(later.lowMeter[0].threshold, 65u);
        EXPECT_EQ(later.overLatch[0].threshold, 6553u);
        EXPECT_EQ(first.highMeter[1].threshold, 164u);  // 52 dB below full scale
        // A level of 50 becomes 128, half of 256.
        EXPECT_EQ(hw.pairMeter(INPUT, 2)->pairMeterA.ratio, 128u);
        EXPECT_EQ(hw.pairMeter(INPUT, 7)->pairMeterB.ratio, 128u);
        EXPECT_EQ(hw.pairMeter(INPUT, 7)->pairMeterB.detector.holdPeriods, 106u);
    });
}

TEST_F(FaultRegistry, SettingsAreWrittenAsUnsignedNumbers) {
    run_ready([] {
        Watched w;
        const auto text = [&](u32 n) {
            return written(
                [&](QoslWriter& writer) { w.factory.create(id(n), 10, 3000, -60)->writeSettings(writer); });
        };
        // Belongs to channel 9, whose fault is 129; it therefore adds a line there and none to
        // 144.
        w.audio.setOverRatio(9, 25);
        // -60 comes out as 2^32 - 60.
        EXPECT_EQ(text(144), "wait=10\nhold=3000\nlevel=4294967236\n");
        EXPECT_EQ(text(129), text(144) + "overratio=25\n");
    });
}

TEST_F(FaultRegistry, AnEmptyPoolStopsTheStart) {
    expect_panic("abort", [] {
        FaultTypeFactory factory(nullptr, nullptr);
        FaultMgr faults;
        // The pools were not installed, so the first fault type is null and the build stops there.
        visinit_build_fault_mgr(factory, faults);
    });
    EXPECT_TRUE(printed("assertion \"ft\" failed"));
}

TEST(FaultSet, KeepsWithinItsNineWords) {
    FaultSet set;
    EXPECT_EQ(set.setBit(8, 31, true), 0);
    EXPECT_EQ(set.setBit(5, 30, true), 0);
    EXPECT_EQ(set.setBit(9, 0, true), -1);
    EXPECT_EQ(set.setBit(0, 32, true), -1);
    EXPECT_EQ(set.getBit(0, 32), -1);
    // Nine words make 288 bits. Word 5, bit 30 is 190 and word 8, bit 31 is 287; numbers from 288
    // on read as false.
    for (u32 n = 0; n < 400; ++n) EXPECT_EQ(set.test(fault_bit_t(n)), n == 190 || n == 287) << n;
    set.setBit(5, 30, false);
    set.clearWord(8);
    // Also shows that the refused calls have left nothing behind.
    EXPECT_EQ(set, FaultSet{});
}

}  // namespace
}  // namespace mv
