/*
 * Sets signals on the board's inputs and checks what VideoDetection makes of them. In the first
 * test, watch() prepares the detections and connects serve() to the interrupt of each bank;
 * serve() then calls detect() and stores the raster code, which the test reads after sleeping long
 * enough for a hunt. The other tests call detect() themselves, so that a number of calls stands
 * for a number of interrupts. Register writes captured by writes() show when a receiver is
 * switched to another mode.
 */
#include "libvisin/standards/video_detection.h"

#include "board/fpga/inputs/input_signal.h"
#include "libvisin/standards/input_standard.h"
#include "sw/cardinfo.h"
#include "sw/fpga_reg_if.h"
#include "sw/sdi/input_hardware.h"
#include "sw/sdi/tav_xcvr_reconfig.h"
#include "sw/sdi/visin/raster.h"
#include "sw/sdi/visin_counts.h"
#include "tests/support/hardware_test.h"
#include "zyk/clock.h"
#include "zyk/interrupts/extintr_pic.h"

namespace mv::visin {
namespace {

// A whole rate and its fractional neighbour share a standard, as 1080p60 and 1080p59.94 share 9,
// so just the name found through the raster code tells them apart. The order matters too: the
// shifts in the first test count on it.
const struct Signal {
    const char* words;
    u32 standard;
    const char* name;
} signals[] = {
    {"525i59.94", 0, "525i/59.94 (SDI)"},
    {"625i50", 1, "625i/50 (SDI)"},
    {"720p60", 3, "720p/60 (HD-SDI)"},
    {"720p59.94", 3, "720p/59.94 (HD-SDI)"},
    {"720p50", 6, "720p/50 (HD-SDI)"},
    {"720p30", 71, "720p/30 (HD-SDI)"},
    {"720p29.97", 71, "720p/29.97 (HD-SDI)"},
    {"720p25", 72, "720p/25 (HD-SDI)"},
    {"1080i60", 2, "1080i/60 (HD-SDI)"},
    {"1080i59.94", 2, "1080i/59.94 (HD-SDI)"},
    {"1080i50", 4, "1080i/50 (HD-SDI)"},
    {"1080sf24", 5, "1080p/24sF (HD-SDI)"},
    {"1080sf23.98", 5, "1080p/23.98sF (HD-SDI)"},
    {"1080p30", 7, "1080p/30 (HD-SDI)"},
    {"1080p29.97", 7, "1080p/29.97 (HD-SDI)"},
    {"1080p25", 8, "1080p/25 (HD-SDI)"},
    {"1080p24", 70, "1080p/24 (HD-SDI)"},
    {"1080p23.98", 70, "1080p/23.98 (HD-SDI)"},
    {"1080p60", 9, "1080p/60 (HD-SDI)"},
    {"1080p59.94", 9, "1080p/59.94 (HD-SDI)"},
    {"1080p50", 10, "1080p/50 (HD-SDI)"},
    {"1080p60b", 11, "1080p/60/B (HD-SDI)"},
    {"1080p59.94b", 11, "1080p/59.94/B (HD-SDI)"},
    {"1080p50b", 12, "1080p/50/B (HD-SDI)"},
};
constexpr u32 SIGNALS = std::size(signals);

class Detection : public HardwareTest {
  protected:
    // Static, since serve() is a plain callback that is handed nothing but a bank number. Both
    // arrays are indexed by input, counted from 0.
    static inline VideoDetection detections[MAX_VID_INPUTS];
    static inline u32 raster_codes[MAX_VID_INPUTS];

    void run_with_receivers(Body body) {
        run_ready([&] {
            visinit_freeze_counts();
            visin_hw_init();
            TavXcvrReconfig_instance().init(cardinfo_inputs_per_bank());
            body();
        });
    }

    // Handles one input per interrupt. A negative source must not reach the arrays, and ASSERT_GE
    // returns before it can. The raster code is fetched after detect(), so that it reflects the
    // reading just taken.
    static void serve(void* bank) {
        const s32 input = hw_get_input_interrupt_src(u32(reinterpret_cast<uintptr_t>(bank)));
        ASSERT_GE(input, 0);
        hw_ack_input_interrupt(input);
        detections[input].detect();
        raster_codes[input] = detections[input].getRasterCode();
    }
    static void watch(u32 inputs) {
        for (u32 input = 0; input < inputs; ++input) {
            // The flags after the input are analog, HD, 3G and UHD, so these receivers hunt
            // through B, 3G, HD and SD.
            detections[input].init(input, false, true, true, false);
            hw_enable_input_interrupt(input);
            hw_set_mgt_raster_standard(input);
            hw_set_input_irq_timeout(input, 21000, 5250);
        }
        // Handlers are connected after the loop above, so no detection is served before its
        // init(). The bank number itself travels in the pointer argument, and serve() casts it
        // back.
        for (uintptr_t bank = 0; bank < cardinfo_num_banks(); ++bank)
            intr_enable(intr_establish_mode(14 - int(bank), 7, 1, serve, reinterpret_cast<void*>(bank)));
    }

    // Inputs count from 1 in the command: plug(0, "on 1080p60") sends "1 on 1080p60". Words
    // without "on" change the signal and leave the switch alone.
    static void plug(u32 input, const std::string& words) {
        ASSERT_TRUE(board::input_signal_set(std::to_string(input + 1) + " " + words));
    }
    // The name comes from the code that serve() stored last, so this works just in tests that have
    // called watch().
    static void expect_found(u32 input, const Signal& signal) {
        EXPECT_TRUE(detections[input].isPresent()) << signal.words;
        EXPECT_EQ(detections[input].getStandard(), signal.standard) << signal.words;
        EXPECT_STREQ(inputStdGetName(raster_codes[input]), signal.name);
    }
    static constexpr u32 HUNT_MS = 1600;  // once through the modes, and eleven of the slowest frames

    // What the receiver of input 0 is set to within twelve interrupts; "-" when it stays as it is.
    static std::string next_mode(VideoDetection& detection) {
        // Twelve calls suffice for one move, because a receiver without video is switched at the
        // twelfth interrupt at the latest.
        const std::string written = writes([&] {
            for (u32 i = 0; i < 12; ++i) detection.detect();
        });
        // The digit written after this text is the rate code: 0 for SD, 1 for HD, 2 for 3G and 3
        // for B. So " 0:0x10000=2" reads as "3G", or as "3G+6" if the state also has six_g set.
        // 12G is told by the state alone and is therefore tested first.
        const std::string rate_code = " 0:0x10000=";
        const size_t at = written.find(rate_code);
        if (at == std::string::npos) return "-";
        if (visin_state(0).twelve_g) return "12G";
        const std::string rates[] = {"SD", "HD", "3G", "B"};
        return rates[written[at + rate_code.size()] - '0'] + (visin_state(0).six_g ? "+6" : "");
    }
};

TEST_F(Detection, FindsEverySignalFromAColdReceiverAndAfterEveryChange) {
    run_with_receivers([] {
        ASSERT_GE(cardinfo_num_video_inputs(), SIGNALS);
        for (u32 input = 0; input < SIGNALS; ++input) plug(input, std::string("on ") + signals[input].words);
        watch(SIGNALS);
        sleep_ms(HUNT_MS);
        for (u32 input = 0; input < SIGNALS; ++input) expect_found(input, signals[input]);

        // Losing the signal clears isPresent(), but the raster code has to keep the last format
        // found.
        board::input_signal_set("all off");
        sleep_ms(300);
        for (u32 input = 0; input < SIGNALS; ++input) {
            EXPECT_FALSE(detections[input].isPresent());
            EXPECT_STREQ(inputStdGetName(raster_codes[input]), signals[input].name)
                << "no change of standard";
        }
        // No signal is named here, so each input gets back the one it had before "all off".
        board::input_signal_set("all on");
        sleep_ms(HUNT_MS);
        for (u32 input = 0; input < SIGNALS; ++input) expect_found(input, signals[input]);

        // Shift 18 moves input 0 from 525i59.94 to 1080p60 and wraps input 6 round to 525i59.94.
        // Shift 19 then takes input 0 to 1080p59.94, where the standard stays and the rate alone
        // changes. Shift 8 brings it to 1080i60.
        for (const u32 shift : {18, 19, 8}) {  // the first takes SD to 3G, the second changes little
            for (u32 input = 0; input < SIGNALS; ++input)
                plug(input, signals[(input + shift) % SIGNALS].words);
            sleep_ms(HUNT_MS);
            for (u32 input = 0; input < SIGNALS; ++input)
                expect_found(input, signals[(input + shift) % SIGNALS]);
        }
    });
}

TEST_F(Detection, TakesTheFractionalRateWithTheEleventhReading) {
    run_with_receivers([] {
        plug(0, "on 1080p60");
        VideoDetection& detection = detections[0];
        detection.init(0, false, true, true, false);
        // Fifty rounds settle the rate at 60. Each pairs detect() with getRasterCode(), as serve()
        // does, although the code isn't needed here.
        for (u32 i = 0; i < 50; ++i) {
            detection.detect();
            detection.getRasterCode();
        }
        plug(0, "1080p59.94");
        // Both signals are standard 9, so the name alone can show the change. Ten readings must
        // still say 60, so a brief wobble doesn't alter the format.
        for (u32 reading = 1; reading <= 11; ++reading) {
            detection.detect();
            EXPECT_STREQ(inputStdGetName(detection.getRasterCode()),
                         reading < 11 ? "1080p/60 (HD-SDI)" : "1080p/59.94 (HD-SDI)");
        }
    });
}

TEST_F(Detection, MovesOnAtTheTwelfthInterruptWithoutVideo) {
    run_with_receivers([] {
        plug(0, "off");
        VideoDetection& detection = detections[0];
        // Gives the number of the call that first writes to a register: 12 means eleven silent
        // calls and a write at the twelfth. The result 100 stands for no move, after 99 silent
        // calls.
        const auto interrupts_until_move = [&] {
            u32 count = 1;
            while (count < 100 && writes([&] { detection.detect(); }).empty()) ++count;
            return count;
        };
        detection.init(0, false, true, true, false);
        EXPECT_EQ(interrupts_until_move(), 2u) << "a cold receiver doesn't wait";
        EXPECT_EQ(interrupts_until_move(), 12u);

        // Seven interrupts without video are already counted when the signal arrives. Once it has
        // gone again the full twelve must pass, not the five that were left, so video starts the
        // count afresh.
        for (u32 i = 0; i < 7; ++i) detection.detect();
        plug(0, "on 1080p50");
        detection.detect();
        EXPECT_EQ(interrupts_until_move(), 100u);
        plug(0, "off");
        EXPECT_EQ(interrupts_until_move(), 12u) << "a short drop-out costs no hunt";
    });
}

TEST_F(Detection, HuntsThroughWhatTheReceiverCanDo) {
    run_with_receivers([] {
        plug(0, "off");
        // Each string lists ten moves from a cold start, each followed by a blank. With UHD the
        // ten modes all differ; without HD and 3G there is nowhere to go, hence the dashes.
        const struct {
            bool analog, stay, hd, three_g, uhd;
            const char* modes;
        } cases[] = {
            {0, 0, 1, 1, 0, "B 3G HD SD B 3G HD SD B 3G "},
            {0, 0, 1, 1, 1, "SD+6 12G B B+6 3G 3G+6 HD HD+6 SD SD+6 "},
            {0, 0, 1, 0, 0, "HD SD HD SD HD SD HD SD HD SD "},
            {0, 0, 0, 0, 0, "- - - - - - - - - - "},
            {0, 0, 0, 1, 0, "B 3G - - - - - - - - "},
            {1, 0, 1, 0, 0, "HD SD HD SD HD SD HD SD HD SD "},
            {1, 1, 1, 0, 0, "SD HD SD SD HD SD SD HD SD SD "},  // analog is received as SD
        };
        for (const auto& c : cases) {
            // A new detection for each case keeps the place reached in one hunt from shifting the
            // next.
            VideoDetection detection;
            detection.init(0, c.analog, c.hd, c.three_g, c.uhd);
            detection.setStay(c.stay);
            std::string modes;
            for (u32 move = 0; move < 10; ++move) modes += next_mode(detection) + " ";
            EXPECT_EQ(modes, c.modes);
        }
    });
}

TEST_F(Detection, TellsTheAnalogModeAndTheLinkedOnes) {
    run_with_receivers([] {
        plug(0, "off");
        VideoDetection analog, linked;
        analog.init(0, true, true, false, false);
        analog.setStay(true);
        // One move brings the analog receiver to its first mode, shown as SD in the table of the
        // previous test.
        next_mode(analog);
        EXPECT_FALSE(analog.isMode11()) << "not without video";
        plug(0, "on 625i50");
        analog.detect();
        EXPECT_EQ(next_mode(analog), "-");
        EXPECT_TRUE(analog.isMode11());
        // The signal is still there, so it was the stay flag that held the analog mode; without it
        // the hunt goes on to HD.
        analog.setStay(false);
        EXPECT_EQ(next_mode(analog), "HD");

        plug(0, "off");
        linked.init(0, false, true, true, true);
        // Five moves pass SD+6, 12G, B, B+6 and 3G, so the sixth reaches 3G+6. A change in the
        // hunting order needs a new count here.
        for (u32 move = 0; move < 5; ++move) next_mode(linked);
        ASSERT_EQ(next_mode(linked), "3G+6");
        EXPECT_FALSE(linked.isLink());
        // In this mode a 1080p60 signal counts as one part of a 2160p60 picture, and the link is
        // reported just while video is present.
        plug(0, "on 1080p60");
        linked.detect();
        EXPECT_TRUE(linked.isLink());
        EXPECT_EQ(linked.getStandard(), VIDSTD_2160P60_2SI);
        plug(0, "off");
        linked.detect();
        EXPECT_FALSE(linked.isLink());
    });
}

}  // namespace
}  // namespace mv::visin
