/*
 * Checks the registers, transceivers and interrupts of the four video outputs on a simulated card.
 * With two banks the even outputs are in bank 0 and the odd ones in bank 1, and each bank has
 * register blocks at 0x8000 and 0xc000 for its two outputs. With one bank, outputs 0 and 1 take
 * those two blocks. Most tests compare logs of writes; the last one installs an interrupt handler
 * and counts frames over time.
 */
#include "sw/sdi/tav_hardware.h"

#include "board/fpga/fpga.h"
#include "sw/fpga_reg_if.h"
#include "tests/support/hardware_test.h"
#include "tools/patterns.h"
#include "zyk/clock.h"
#include "zyk/interrupts/extintr_pic.h"

namespace mv {

class OutputRegisters : public HardwareTest {
  protected:
    // Without the words of the transceivers' controllers.
    static std::string bank_writes(const Body& call) {
        // Takes out the listed words of whichever bank, along with the space after each. An
        // expected text may therefore end in a space, left over from the words that stood behind
        // it.
        return tools::replaced(writes(call), ".:(29|30|48|50|51|52)=\\w+ ?", "");
    }
};

TEST_F(OutputRegisters, OfTwoBanks) {
    run_ready([] {
        expect_writes({
            {hw_osd_init,
             "0:0x801b=0x48000000 0:0x801c=0x500 0:0x801d=0x1a02ea 1:0x801b=0x48000000 1:0x801c=0x500 "
             "1:0x801d=0x1a02ea 0:0xc01b=0x4c000000 0:0xc01c=0x500 0:0xc01d=0x1a02ea 1:0xc01b=0x4c000000 "
             "1:0xc01c=0x500 1:0xc01d=0x1a02ea"},
            {[] { hw_set_output_raster(3); }, "1:0xc01c=0x4f 1:0xc01d=0x1a02ea"},
            {[] {
                 hw_set_output_reg1a(1, true);
                 hw_set_output_reg1a(1, false);
             },
             "1:0x801a=1 1:0x801a=0"},
            {[] {
                 // The setting goes to both banks, so outputs 2 and 3 share it, and so do 0 and 1.
                 hw_set_output_genlock(2, true);
                 hw_set_output_genlock(1, false);
             },
             "0:0xc012=3 1:0xc012=3 0:0x8012=1 1:0x8012=1"},
            {[] { hw_set_output_timing_words(1, 0, 0x123, 1, 2, 3, 4, 5, 6, 7, 8); },
             "1:0x800b=0x10002 1:0x800c=0x30004 1:0x800d=0x50006 1:0x800e=0x70008 1:0=0x23"},
            {[] {
                 // Enable bits start at bit 32: output 1 is the first output of bank 1 and output
                 // 3 the second, which gives bits 32 and 33.
                 hw_enable_output_interrupt(1);
                 hw_enable_output_interrupt(3);
             },
             "1:1=0x100000000 1:1=0x300000000"},
            {[] {
                 // An acknowledgement sets the low bit and clears it again, with the enable bits
                 // unchanged. The bank's form does this for both outputs at once, hence the 3.
                 hw_ack_output_interrupt(3);
                 hw_ack_bank_output_interrupts(1);
             },
             "1:1=0x300000002 1:1=0x300000000 1:1=0x300000003 1:1=0x300000000"},
            {[] { hw_disable_output_interrupt(1); }, "1:1=0x200000000"},
            {[] { hw_ack_bank_output_interrupts(0); }, "0:1=3 0:1=0"},
        });
    });
}

TEST_F(OutputRegisters, OfOneBank) {
    // With a single bank, output 1 is the second output of bank 0, so it uses 0xc000 and bit 33.
    card.product = 10;
    run_ready([] {
        expect_writes({
            {[] { hw_set_output_raster(1); }, "0:0xc01c=0x4f 0:0xc01d=0x1a02ea"},
            {[] { hw_set_output_genlock(1, true); }, "0:0xc012=3"},
            {[] { hw_enable_output_interrupt(1); }, "0:1=0x200000000"},
            {[] { hw_ack_bank_output_interrupts(0); }, "0:1=0x200000003 0:1=0x200000000"},
        });
    });
}

TEST_F(OutputRegisters, ArePendingTogether) {
    run_ready([] {
        const struct {
            u32 banks[2];
            bool all;
        } cases[] = {{{3, 3}, true}, {{3, 1}, false}, {{2, 3}, false}, {{0xF, 0}, false}};
        // Both outputs of both banks must be pending. The extra bits of 0xF in bank 0 can't stand
        // in for an empty bank 1.
        for (const auto& c : cases) {
            for (u32 bank = 0; bank < 2; ++bank) board::fpga_registers(bank).show(2, c.banks[bank]);
            EXPECT_EQ(hw_get_output_interrupt_src(), c.all) << c.banks[0] << c.banks[1];
            EXPECT_EQ(hw_get_output_interrupt(3), c.banks[1] >> 1 & 1);
        }
    });
}

TEST_F(OutputRegisters, TransceiversFillOneBankAfterTheOther) {
    run_ready([] {
        hw_xcvr_init();
        const u64 start = uptime_ms();
        // Unlike its registers, the transceiver of output 1 is in bank 0, as bit 1 of word 54.
        EXPECT_EQ(bank_writes([] { hw_reset_output_xcvr(1); }), "0:54=2 0:54=0 ");
        EXPECT_EQ(bank_writes([] { hw_set_output_clock_mode(0); }),
                  "S:17=0xb S:56=0 0:5=0x100000000 0:54=3 1:5=0x100000000 1:54=3 0:5=0 0:54=0 1:5=0 1:54=0 "
                  "0:54=1 0:54=0 0:54=2 0:54=0 1:54=1 1:54=0 1:54=2 1:54=0 "
                  "0:0x8011=1 1:0x8011=1 0:0xc011=1 1:0xc011=1 0:0x8011=1 1:0x8011=1 0:0xc011=1 1:0xc011=1");
        EXPECT_GE(uptime_ms() - start, 500u);
        EXPECT_TRUE(writes([] { hw_set_output_clock_mode(2); }).starts_with("S:17=0xf S:56=2 0:5="));
    });
}

TEST_F(OutputRegisters, InterruptOnceAFrame) {
    run_ready([] {
        // These are static so that the handler can reach them: it is a lambda without captures.
        static u32 frames, incomplete, odd_fields;
        intr_enable(intr_establish(
            11, 5,
            [](void*) {
                // Counts the interrupts at which some output was not pending yet; the test expects
                // none.
                incomplete += !hw_get_output_interrupt_src();
                odd_fields += hw_get_output_field_bit(3);
                for (u32 bank = 0; bank < 2; ++bank) hw_ack_bank_output_interrupts(bank);
                ++frames;
            },
            nullptr));
        const auto frames_in = [](u32 seconds) {
            frames = 0;
            sleep_s(seconds);
            return frames;
        };
        EXPECT_EQ(frames_in(1), 0u);
        for (u32 out = 0; out < 4; ++out) hw_enable_output_interrupt(out);
        // The rate is 59.94 Hz, so 20 seconds bring about 1199 frames, and half of them, about
        // 600, have the field bit set.
        EXPECT_NEAR(frames_in(20), 1199, 1);
        EXPECT_EQ(incomplete, 0u);
        EXPECT_NEAR(odd_fields, 600, 1);
        // Indexed by clock mode: 59.94, 60 and 50 frames a second over 50 seconds. Over this span
        // modes 0 and 1 differ by three frames, more than the tolerance of one.
        const u32 frames_in_50_s[] = {2997, 3000, 2500};
        for (const u32 mode : {2, 1, 0}) {
            hw_set_output_clock_mode(mode);
            EXPECT_NEAR(frames_in(50), frames_in_50_s[mode], 1) << mode;
        }
        for (u32 out = 0; out < 4; ++out) hw_disable_output_interrupt(out);
        EXPECT_EQ(frames_in(1), 0u);
    });
}

}  // namespace mv
