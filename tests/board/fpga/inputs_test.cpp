/*
 * Checks the video inputs of the virtual FPGAs as the firmware meets them: their interrupts, their
 * lock, the registers that show what they measure, and the text lines that change a signal. Those
 * lines count inputs from 1, the registers from 0. attach connects serve to the interrupt of each
 * bank; serve acknowledges one source a call and adds to the shared counts, which count_for
 * clears, lets grow for a time on the card's clock and returns. An input locks when the rate code
 * written to its receiver fits the signal that arrives.
 */
#include <filesystem>
#include <fstream>

#include "board/fpga/fpga.h"
#include "board/fpga/fpga_interrupts.h"
#include "board/fpga/inputs/input_signal.h"
#include "sw/cardinfo.h"
#include "sw/fpga_reg_if.h"
#include "sw/sdi/input_hardware.h"
#include "sw/sdi/visin/scalers.h"
#include "sw/sdi/visin_counts.h"
#include "tests/support/hardware_test.h"
#include "tests/support/host.h"
#include "zyk/clock.h"
#include "zyk/interrupts/extintr_pic.h"

namespace mv {

using board::input_signal;
using board::input_signal_set;

class Inputs : public HardwareTest {
  protected:
    struct Counts {
        u32 interrupts[MAX_VID_INPUTS], second_fields[MAX_VID_INPUTS], scalers[MAX_SCALERS], false_ones;
    };
    // Static, because serve is a plain callback that is given nothing but its bank number.
    static inline Counts counts;

    // Serves one source, as the firmware does: the line must stay up for the others.
    static void serve(void* bank_number) {
        const u32 bank = u32(reinterpret_cast<uintptr_t>(bank_number));
        // Inputs are asked before scalers, and the call returns after one of them. If two are
        // pending, the line is still up after the first and brings a second call.
        if (const s32 input = hw_get_input_interrupt_src(bank); input >= 0) {
            hw_ack_input_interrupt(input);
            ++counts.interrupts[input];
            // Adds the bit itself, so for an interlaced signal this grows at half the rate of the
            // interrupts.
            counts.second_fields[input] += hw_get_input_reg2_bit0(input);
            return;
        }
        for (u32 s = visinit_bank_first_scaler(bank); s < visinit_bank_scaler_end(bank); ++s) {
            if (!visin::hw_get_scaler_interrupt(s)) continue;
            visin::hw_ack_scaler_interrupt(s);
            ++counts.scalers[s];
            return;
        }
        // Nothing was pending in this bank, so the interrupt had no cause; count_for expects none
        // of these.
        ++counts.false_ones;
    }
    static void attach() {
        // Bank 0 uses interrupt 14 and bank 1 uses 13. The bank number travels inside the pointer
        // argument.
        for (uintptr_t bank = 0; bank < cardinfo_num_banks(); ++bank)
            intr_enable(intr_establish_mode(14 - int(bank), 7, 1, serve, reinterpret_cast<void*>(bank)));
    }
    // Returns the live counts and not a copy: they go on changing while the card's time passes,
    // and the next call clears them.
    static const Counts& count_for(u32 ms) {
        counts = {};
        sleep_ms(ms);
        EXPECT_EQ(counts.false_ones, 0u);
        return counts;
    }

    static void set_rate_code(u32 input, u32 code) { fpga_write(hw_in_reg(input, 0), code); }
    // Takes the code from the signal's present format, so a format that is set later needs another
    // call to lock again.
    static void lock(u32 input) { set_rate_code(input, input_signal(input).format->rate_code); }
    static u64 read(u32 input, u32 reg) { return fpga_read(hw_in_reg(input, reg)); }
};

class InputsOfProduct : public Inputs, public testing::WithParamInterface<unsigned> {};
INSTANTIATE_TEST_SUITE_P(, InputsOfProduct, testing::Values(5, 10, 2));

TEST_P(InputsOfProduct, EachInterruptAtTheirOwnRate) {
    static const struct {
        const char* name;
        double fields;
        bool interlaced;
    } signals[] = {{"1080i50", 50, true},      {"1080p59.94", 59.94, false},  {"720p25", 25, false},
                   {"525i59.94", 59.94, true}, {"1080sf23.98", 47.952, true}, {"1080p60b", 60, true},
                   {"1080p30", 30, false}};
    card.product = GetParam();
    // Sets a signal for the largest possible number of inputs, since the product's own number is
    // asked only once the card runs.
    for (u32 input = 0; input < MAX_VID_INPUTS; ++input)
        input_signal_set(std::to_string(input + 1) + " on " + signals[input % 7].name);
    run_ready([] {
        for (u32 input = 0; input < cardinfo_num_video_inputs(); ++input) {
            lock(input);
            // The time-out counts in microseconds. At 21 ms it is shorter than the 40 ms between
            // the frames of 720p25, yet it must not add interrupts while the input is locked.
            hw_set_input_irq_timeout(input, 21'000, 5'250);
            hw_enable_input_interrupt(input);
        }
        attach();
        const Counts& in_2_s = count_for(2000);
        for (u32 input = 0; input < cardinfo_num_video_inputs(); ++input) {
            const auto& signal = signals[input % 7];
            // Over two seconds 1080i50 gives 100 interrupts, 50 of them for second fields; 720p25
            // gives 50 and no second field.
            EXPECT_NEAR(in_2_s.interrupts[input], 2 * signal.fields, 1) << input;
            EXPECT_NEAR(in_2_s.second_fields[input], signal.interlaced ? signal.fields : 0, 1) << input;
        }
    });
}

TEST_F(Inputs, TellAThousandthOfTheirRate) {
    input_signal_set("1 1080p60\n2 1080p59.94");
    run_ready([] {
        for (const u32 input : {0, 1}) {
            lock(input);
            hw_enable_input_interrupt(input);
        }
        attach();
        // A minute is needed to tell the two apart: the rates differ by 3.6 interrupts, more than
        // the tolerance of 1 on either side can hide.
        count_for(60'000);
        EXPECT_NEAR(counts.interrupts[0], 3600, 1);
        EXPECT_NEAR(counts.interrupts[1], 3596.4, 1);
    });
}

TEST_F(Inputs, InterruptAtTheirTimeOutWithoutLock) {
    run_ready([] {
        lock(20);
        lock(21);
        hw_enable_input_interrupt(20);
        attach();
        input_signal_set("21 off");
        EXPECT_EQ(count_for(1000).interrupts[20], 0u) << "it has no time-out";
        hw_set_input_irq_timeout(20, 100'000, 1);
        // Ten time-outs of 100 ms fit into 1050 ms, with half a period to spare, so the count can
        // be exact.
        EXPECT_EQ(count_for(1050).interrupts[20], 10u);
        EXPECT_EQ(counts.second_fields[20], 0u);
        input_signal_set("21 on");
        EXPECT_NEAR(count_for(1000).interrupts[20], 50, 1);
        // Only the signal changes here. The receiver keeps the code that lock gave it, so the
        // input falls back to its time-out.
        input_signal_set("21 1080p50");
        EXPECT_EQ(count_for(1050).interrupts[20], 10u) << "the receiver is set to another rate";
        EXPECT_EQ(counts.interrupts[21], 0u) << "it is not enabled";
    });
}

TEST_F(Inputs, ShareTheirLineWithTheScalers) {
    run_ready([] {
        attach();
        board::fpga_scaler_interrupt(board::fpga_registers(1), 0);
        board::fpga_scaler_interrupt(board::fpga_registers(1), 3);
        // Scalers 0 and 3 of bank 1 are numbers 4 and 7 of the card.
        EXPECT_EQ(count_for(1).scalers[4], 0u) << "it is not enabled";
        visin::hw_enable_scaler_interrupts(1);
        // Not count_for, which would clear the counts: both interrupts are pending already and may
        // be served as soon as they are enabled.
        sleep_ms(1);
        EXPECT_EQ(counts.scalers[4], 1u);
        EXPECT_EQ(counts.scalers[7], 1u);
        EXPECT_EQ(counts.false_ones, 0u);
    });
}

TEST_F(Inputs, ShowWhatTheyMeasure) {
    run_ready([] {
        const auto expect = [](const char* line, u32 rate_code, std::vector<u64> registers) {
            input_signal_set(line);
            set_rate_code(20, rate_code);
            // These registers show measurements, so the written pattern must not turn up in any of
            // the values read back.
            for (const u32 reg : {3, 0x0B, 0x0C, 0x0D, 0x0E, 0x12}) fpga_write(hw_in_reg(20, reg), 0x7777777);
            EXPECT_EQ((std::vector{read(20, 3), read(20, 0x0B), read(20, 0x0C), read(20, 0x0D),
                                   read(20, 0x0E), read(20, 0x12)}),
                      registers)
                << line;
        };
        expect("21", 0, {0x10000 | 31777, 0, 0, 0, 0, 0});
        expect("21 frozen", 1, {17777, 3, 0x783'0A4F, 0x21B'0464, 0xF, 4});
        // 1080p60 has 2200 samples a line and 1125 lines a frame, blanking included. The low
        // halves of the third and fourth value hold one less: 0x897 is 2199 and 0x464 is 1124. The
        // two audio levels give 3 in the fifth.
        expect("21 1080p60 black audio=-1,0", 2, {7407, 3, 0x783'0897, 0x437'0464, 3, 0xC});
        // Without a signal the sizes stay those of the 1080p60 before it, and the first value
        // keeps its 7407 with bit 16 added. The new format shows only when the signal is on again.
        expect("21 off 625i50", 0, {0x10000 | 7407, 0, 0x783'0897, 0x437'0464, 0, 0});
        expect("21 on moving audio=none", 0, {32000, 3, 0x5A3'06BF, 0x11F'0270, 0, 0});
        EXPECT_EQ(read(20, 0x1B), 0x10000u);
    });
}

TEST_F(Inputs, SkipABadLineAsAWhole) {
    run([] {
        // A copy to compare with. Many of the lines begin with a valid word, such as off, which
        // must not take effect when a later word is bad.
        const board::InputSignal before = input_signal(0);
        for (const char* line :
             {"rubbish",        "0 off",          "37 off",
              "-1 off",         "1x off",         "all off 1080i51",
              "1 off on=1",     "1 off audio",    "1 audio=",
              "1 audio=-1,",    "1 audio=-1,,-2", "1 audio=3",
              "1 audio=nan",    "1 audio=-inf",   "1 audio=0,0,0,0,0,0,0,0,0,0,0,0,0,0,0,0,0",
              "1 captions=yes", "1 afd=16",       "1 afd=",
              "1 coded=1",      "1 coded=0:1",    "1 coded=9:1",
              "1 coded=1:32"}) {
            testing::internal::CaptureStderr();
            EXPECT_FALSE(input_signal_set(line)) << line;
            EXPECT_NE(testing::internal::GetCapturedStderr().find(line), std::string::npos) << line;
            EXPECT_TRUE(input_signal(0) == before) << line;
        }
        // Empty lines, tabs, a carriage return and comments are accepted. What follows a # does
        // not count, so input 1 does not turn black and input 36 stays off.
        EXPECT_TRUE(input_signal_set("\n# 1 black\n\t1  audio=-20.5,-3\r\n36 off # on"));
        EXPECT_EQ(input_signal(0).audio, (std::vector{-20.5, -3.0}));
        EXPECT_EQ(input_signal(0).picture, board::InputSignal::MOVING);
        EXPECT_FALSE(input_signal(35).on);
    });
}

TEST_F(Inputs, FollowTheirFileWhileTheCardRuns) {
    card.folder = new_folder();
    for (const std::string name : {"environment", "inputs"})
        std::filesystem::copy(source_path("tools/new-card/" + name), card.folder);
    std::vector<unsigned> noticed;
    run_ready([&] {
        board::input_signal_listen([&](unsigned input) { noticed.push_back(input); });
        // Appends a line to the file, gives the running card 101 ms to notice it, and tells from
        // register 0x0B whether the input is locked.
        const auto locked_after = [&](const char* line) {
            std::ofstream(card.folder + "/inputs", std::ios::app) << line << "\n";
            sleep_ms(101);
            return read(2, 0x0B) == 3;
        };
        lock(2);
        EXPECT_FALSE(locked_after("3 off"));
        EXPECT_FALSE(locked_after("3 on rubbish"));
        EXPECT_TRUE(locked_after("3 on"));
        EXPECT_STREQ(input_signal(2).format->name, "720p50");
    });
    // Two changes for input 2, off and on: the bad line between them was not reported.
    EXPECT_EQ(noticed, (std::vector{2u, 2u}));
    std::filesystem::remove_all(card.folder);
}

}  // namespace mv
