// From a signal's levels through the FPGA's audio monitor to flags and bars.
#include "libvisin/audio/audio_alarm_cfg.h"

#include "board/fpga/fpga.h"
#include "board/fpga/inputs/input_signal.h"
#include "sw/tav_dma.h"
#include "tests/libvisin/one_input.h"

namespace mv {
namespace {

struct SomeChannels final : visin::AudioInput {
    u32 present = 0xFFFF;
    bool isAudioPresent(u32 channel) const override { return present >> channel & 1; }
};

struct Monitored : OneInput<SomeChannels> {
    // Signal texts count inputs from 1 and the code from 0, hence input + 1. The looked-up pointer
    // is dereferenced at once, so input may be 35 at most: for 36 the lookup gives null.
    Monitored(u32 input, const std::string& levels)
        : OneInput(input), cfg(*audio_alarm_cfg_for_input(input)) {
        EXPECT_TRUE(board::input_signal_set(std::to_string(input + 1) + " on audio=" + levels));
        cfg.init(input);
    }
    std::string flags() const {  // of the first channels: too quiet, too loud
        std::string text;
        // A set B flag adds 1 to the index and a set A flag adds 2, so B alone reads q, A alone l,
        // and both together ?.
        for (u32 c = 0; c < 6; ++c) text += ".ql?"[cfg.channelFlagB(c) + 2 * cfg.channelFlagA(c)];
        return text;
    }
    std::string polled() {
        cfg.pollMeters();
        return flags();
    }

    AudioAlarmCfg& cfg;
};

// Polls depend on this: until it has run, updateMeters returns false and flags and levels stay as
// they were.
void start_dma() { dma_init({11, 6, 11, 11}); }

using AudioAlarms = HardwareTest;

TEST_F(AudioAlarms, EachChannelIsHeldAgainstItsOwnThresholds) {
    run_ready([] {
        start_dma();
        Monitored a(2, "-70,0,-20,-60,-1"), b(20, "-1,-61,0,-20,-70"), next(21, "-20,-110");
        EXPECT_EQ(a.polled(), "ql....");
        EXPECT_EQ(b.polled(), ".ql.q.");

        // Channel 3 at -20 is below its new -19 and turns quiet, channel 1 at -61 is above -65 and
        // recovers, and channel 0 at -1 becomes loud. Channel 4 loses its flag because its bit in
        // present is cleared.
        b.cfg.setSilenceThreshold(3, -19);
        b.cfg.setSilenceThreshold(1, -65);
        next.cfg.setSilenceThreshold(1, -96);
        b.cfg.setOverThreshold(0, -1);
        b.audio.present = 0b01111;
        EXPECT_EQ(b.polled(), "l.lq..");
        EXPECT_EQ(a.polled(), "ql....");
        EXPECT_EQ(next.polled(), ".q....");

        b.cfg.resetChannels();
        EXPECT_EQ(b.flags(), "......");
        EXPECT_EQ(b.audio.getChannelRms(0) + b.audio.getChannelPeak(0), 0);
    });
}

TEST_F(AudioAlarms, AToneStandsAtItsLevelInThePacket) {
    run_ready([] {
        start_dma();
        dbTables_init();
        Monitored m(35, "-20,0,-59,-70,-10,-20");
        m.audio.present = ~(1u << 5);
        m.cfg.pollMeters();
        input_status_t pkt = {};
        m.audio.updateStatusPkt(&pkt);
        // -20 dB stands 40 above the bottom at -60 and gives 65535 * 40 / 60 = 43690. -70 is cut
        // off at 0, and channel 5 reads 0 because it is not present, though it has a tone.
        const int heights[] = {40, 60, 1, 0, 50, 0, 0};  // dB above the bottom
        for (u32 c = 0; c < std::size(heights); ++c) {
            EXPECT_EQ(pkt.meters[c / 2].barB[c % 2], 65535 * heights[c] / 60) << c;
            EXPECT_EQ(pkt.meters[c / 2].barA[c % 2], 65535 * heights[c] / 60) << c;
        }

        board::input_signal_set("36 off");
        EXPECT_EQ(m.polled(), "......");
        EXPECT_EQ(m.audio.getChannelRms(0), 0);
    });
}

TEST_F(AudioAlarms, TooLoudIsMoreThanATenthOfTheSamples) {
    run_ready([] {
        start_dma();
        Monitored m(0, "none");
        board::fpga_registers(0).add({{113, 0}});  // selecting measures nothing
        board::fpga_registers(0).show(246, 211);
        board::fpga_registers(0).show(247, 212);
        EXPECT_EQ(m.polled(), ".l....");
    });
}

TEST_F(AudioAlarms, APollThatCannotReadChangesNothing) {
    run_ready([] {
        Monitored m(0, "-70,0");  // no DMA yet
        m.audio.setChannelRms(1234, 0);
        EXPECT_EQ(m.polled(), "......");
        EXPECT_FALSE(m.cfg.updateMeters());
        EXPECT_EQ(m.audio.getChannelRms(0), 1234);
    });
}

TEST_F(AudioAlarms, OnlyWhatChangesIsWritten) {
    run_ready([] {
        AudioAlarmCfg& cfg = *audio_alarm_cfg_for_input(0);
        cfg.init(0);
        const std::pair<u32, u32> defaults[] = {{105, 32}, {106, 10},  {107, 32691}, {108, 253},
                                                {109, 10}, {110, 426}, {111, 10}};
        // The low bits of each word name the channel or pair, and the value starts at bit 9. After
        // init a register still shows the word for the last one, 15 or 7.
        for (const auto& [reg, value] : defaults)
            EXPECT_EQ(board::fpga_registers(0).written(reg), value << 9 | (reg < 108 ? 15 : 7)) << reg;
        EXPECT_EQ(writes([&] { cfg.init(0); }), "0:104=0x2ee0 1:104=0x2ee0");
        EXPECT_EQ(writes([&] {
                      // A value that already stands (-60, 10, the second -40) is not written
                      // again, and channel 16 and pair 8 are out of range. One write remains: 326
                      // << 9 | 1 = 0x28c01.
                      cfg.setSilenceThreshold(1, -60);
                      cfg.setSilenceThreshold(16, -40);
                      cfg.setSamePhaseThreshold(8, 5);
                      cfg.setSamePhaseDuration(7, 10);
                      cfg.setSilenceThreshold(1, -40);
                      cfg.setSilenceThreshold(1, -40);
                  }),
                  "0:105=0x28c01");  // 326
        EXPECT_EQ(audio_alarm_cfg_for_input(36), nullptr);
    });
}

}  // namespace
}  // namespace mv
