// Input 20 is the third of the second bank: its registers begin at 0x10800.
#include "board/fpga/fpga.h"
#include "board/fpga/fpga_interrupts.h"
#include "sw/sdi/visin/ancillary.h"
#include "sw/sdi/visin/audio.h"
#include "sw/sdi/visin/picture.h"
#include "sw/sdi/visin/scalers.h"
#include "sw/tav_dma.h"
#include "tests/support/hardware_test.h"

namespace mv::visin {

using InputRegisters = HardwareTest;
using InputScalers = HardwareTest;

TEST_F(InputRegisters, AreWritten) {
    run_ready([] {
        // The cases run in order on one card, and fields that share a register keep what earlier
        // cases wrote. A case therefore can't be moved or removed without checking the expected
        // values after it.
        expect_writes({
            {[] {
                 // The value is cut to its low eight bits. Input 36 is one past the last, and this
                 // setter ignores it.
                 hw_set_input_reg22(20, 0x4FF);
                 hw_set_input_reg22(36, 1);
             },
             "1:0x10822=0xff"},

            {[] {
                 // The high field starts at bit 10: 559 << 10 is 0x8bc00, and the low field adds
                 // 20 = 0x14 without disturbing it.
                 hw_set_frzblk_field_hi(20, 559);
                 hw_set_frzblk_field_lo(20, 20);
             },
             "1:0x10813=0x8bc00 1:0x10813=0x8bc14"},
            {[] {
                 // 0x400 does not fit into the ten bits of the low field and must not spill into
                 // the high one. Input 2 has the same offset in bank 0 but its own stored value.
                 hw_set_frzblk_field_lo(20, 0x400);
                 hw_set_frzblk_field_lo(2, 1);
             },
             "1:0x10813=0x8bc00 0:0x10813=1"},
            {[] { hw_set_frzblk_noise_threshold(20, 0x18002); }, "1:0x10814=0x8002"},
            {[] { hw_set_frzblk_nomo_black_tolerance(20, 0x1010, 0x104B); }, "1:0x10815=0x4b010"},
            {[] { hw_set_macroblk_src_thresh(20, 5000, 3); }, "1:0x1081b=0x401388"},
            {[] { hw_set_macroblk_src_thresh(20, 0x7FFFFF, 0); }, "1:0x1081b=0x3fffff"},

            {[] { hw_set_aud_deemb_grp(20, 3, 3); }, ""},
            {[] {
                 // This query also writes: it sets bit 0, which hw_dolby_rd_done with false clears
                 // again in the next case, from 0x15 to 0x14. Enabling then adds bit 1.
                 hw_is_dolby_avail(20);
                 hw_set_dolby_e_pair(20, 0x15);
             },
             "1:0x1081c=1 1:0x1081c=0x15"},
            {[] {
                 hw_dolby_rd_done(20, false);
                 hw_dolby_rd_enable(20, true);
             },
             "1:0x1081c=0x14 1:0x1081c=0x16"},
            {[] {
                 // The selection sits above bit 0, 3 << 1 = 6, and the reset pulses bit 0 while
                 // keeping it.
                 hw_set_aud_smpte337(20, 3);
                 hw_reset_aud_smpte337(20);
             },
             "1:0x1081d=6 1:0x1081d=7 1:0x1081d=6"},
            {[] { hw_get_amon_energy(20, 0x13); }, "1:0x1081a=3"},
            {[] { hw_set_amon_loudness(20, 0x12, 3, 0x1000002, 0x13); },
             "1:0x10818=0x10000023 1:0x10817=0x22 1:0x10817=2"},
            {[] { hw_set_amon_progam(20, 2, 0xFFFF); }, "1:0x10819=0x7fff000000 1:0x10817=0x82 1:0x10817=2"},
        });
    });
}

// Each function sees its bits and no others.
TEST_F(InputRegisters, AreRead) {
    static const struct {
        // A lambda that returned bool would not convert to this pointer type, hence the explicit
        // u32 on some rows.
        u32 (*read)();
        // These are offsets for reading. Writing the same offset reaches something else: 0x1C is
        // read for VITC and captions but was written for Dolby above.
        u32 reg, shift, width;
    } fields[] = {
        {[]() -> u32 { return hw_is_vitc_present(20); }, 0x1C, 0, 1},
        {[]() -> u32 { return hw_is_cc_present(20); }, 0x1C, 1, 1},
        {[] { return hw_read_vbi_fifo(20); }, 0x1B, 0, 32},
        {[]() -> u32 { return hw_is_video_frozen(20); }, 0x12, 2, 1},
        {[]() -> u32 { return hw_is_video_black(20); }, 0x12, 3, 1},
        {[] { return hw_get_macroblk_qxl(20); }, 0x18, 0, 21},
        {[] { return hw_get_macroblk_qxs(20); }, 0x18, 21, 21},
        {[] { return hw_get_macroblk_qhvsl(20); }, 0x18, 42, 21},
        {[] { return hw_get_macroblk_qhvss(20); }, 0x19, 0, 21},
        {[] { return hw_get_macroblk_total(20); }, 0x19, 21, 21},
        {[] { return hw_get_macroblk_flat(20); }, 0x19, 42, 21},
        {[]() -> u32 { return hw_is_aud_pres(20, 2, 3); }, 0x0E, 11, 1},
        {[]() -> u32 { return hw_is_dolby_avail(20); }, 0x14, 0, 1},
        {[]() -> u32 { return hw_is_aud_smpte337_pres(20, 1); }, 0x16, 1, 1},
        {[] { return hw_get_aud_smpte337_header(20, 0); }, 0x17, 0, 32},
        {[] { return hw_get_aud_smpte337_header(20, 1); }, 0x17, 32, 32},
        {[] { return hw_get_amon_energy(20, 0); }, 0x1A, 2, 32},
    };
    run_ready([] {
        board::RuleRegisters& bank = board::fpga_registers(1);
        for (const auto& field : fields) {
            const u64 ones = (u64(1) << field.width) - 1;
            // First the field alone is ones, then everything but the field. A wrong shift or width
            // fails at least one of the two checks.
            bank.show(0x10800 + field.reg, ones << field.shift);
            EXPECT_EQ(field.read(), ones) << "row " << &field - fields;
            bank.show(0x10800 + field.reg, ~(ones << field.shift));
            EXPECT_EQ(field.read(), 0u) << "row " << &field - fields;
        }
        // Bits 2 to 4 are needed together: 0x1B lacks bit 2 and 0x0F lacks bit 4. Among five-bit
        // values, those from 0x1C upwards are the ones with all three.
        for (const u32 status : {0x1C, 0x1F, 0x1B, 0x0F}) {
            bank.show(0x10816, status);
            EXPECT_EQ(hw_aud_smpte337_enable(20), status >= 0x1C);
        }
    });
}

TEST_F(InputRegisters, KeepTheOtherFilterSlotsOfEveryInput) {
    run_ready([] {
        const auto expect_filters = [](u64 dids, u64 sdids) {
            for (u32 input = 0; input < 36; ++input) {
                board::RuleRegisters& bank = board::fpga_registers(input / 18);
                // The shift binds tighter than the or, so input 20 gives 0x1001F | 2 << 10 =
                // 0x1081F.
                EXPECT_EQ(bank.written(0x1001F | input % 18 << 10), dids) << input;
                EXPECT_EQ(bank.written(0x10020 | input % 18 << 10), sdids) << input;
            }
        };
        hw_set_anc_did_filter(0x61, 0x01, 0);
        // A slot is one byte of the 64-bit word, so slot 5 starts at bit 40, and 0x241 is cut to
        // 0x41. The filters go to every input at once.
        hw_set_anc_did_filter(0x241, 0x205, 5);
        hw_set_anc_did_filter(0x83, 0x02, 7);
        expect_filters(0x8300'4100'0000'0061, 0x0200'0500'0000'0001);
        // Zeros empty slot 5 and leave slots 0 and 7 alone.
        hw_set_anc_did_filter(0, 0, 5);
        expect_filters(0x8300'0000'0000'0061, 0x0200'0000'0000'0001);
    });
}

TEST_F(InputRegisters, AreReadInBlocksOf24BitWords) {
    run_ready([] {
        // Each register shows its own offset in the low 12 bits and ones above. A word cut to 24
        // bits thus names its source: 0xFFF01D came from offset 0x1D.
        for (u32 r = 0; r < 0x400; ++r) board::fpga_registers(1).show(0x10800 + r, ~u64(0xFFF) | r);
        // The zeros in sd let the test see that a refused transfer leaves the buffer untouched.
        u32 sd[16] = {}, many[200], dolby[DOLBY_METADATA_WORDS];
        EXPECT_FALSE(hw_dma_read_ancillary_sd(20, sd, 16)) << "nothing can be transferred yet";
        EXPECT_FALSE(hw_get_dolby_data(20, dolby));
        EXPECT_EQ(sd[0], 0u);
        dma_init({11, 6, 11, 11});
        ASSERT_TRUE(hw_dma_read_ancillary_sd(20, sd, 16) && hw_dma_read_ancillary_sd(20, many, 200) &&
                    hw_get_dolby_data(20, dolby));
        for (u32 i = 0; i < 16; ++i) EXPECT_EQ(sd[i], 0xFFF01D + i);
        for (u32 i = 0; i < 200; ++i) EXPECT_EQ(many[i], 0xFFF01D + i);
        for (u32 i = 0; i < 143; ++i) EXPECT_EQ(dolby[i], 0xFFF22E + i);
    });
}

TEST_F(InputRegisters, OfAnInputThatTheCardLacksAreAPanic) {
    card.product = 10;
    expect_panic("abort", [] {
        make_ready();
        // Unlike hw_set_input_reg22, which ignores a missing input, this read stops the card.
        hw_is_video_frozen(16);
    });
    EXPECT_TRUE(printed("assertion \"src < visinit_num_video_inputs()\" failed"));
}

// Scaler 7 is the last of the second bank's four.
TEST_F(InputScalers, AreWritten) {
    run_ready([] {
        // The second word of the register 1 cases counts in units of 32, and the two functions
        // differ. For 736, hw_simp_intsc_write gives 736 / 32 = 23 and hw_intsc_write 735 / 32 =
        // 22. The former leaves bit 22 out of this count, so 720 still gives 22, while the latter
        // includes it, so 2049 gives 64.
        expect_writes({
            {[] { hw_enable_scaler_interrupts(1); }, "1:2=0xf00000000"},
            {[] {
                 // An acknowledgement raises the scaler's bit and drops it again. In bank 1 the
                 // enable bits 32 to 35 from the case before must survive; bank 0 has none set.
                 hw_ack_scaler_interrupt(7);
                 hw_ack_scaler_interrupt(0);
             },
             "1:2=0xf00000008 1:2=0xf00000000 0:2=1 0:2=0"},
            {[] { hw_simp_intsc_write(20, 1, 720 << 11 | 1 << 22); }, "1:0x38800=0x568000 1:0x3880c=0x16"},
            {[] { hw_simp_intsc_write(20, 1, 736 << 11); }, "1:0x38800=0x170000 1:0x3880c=0x17"},
            {[] { hw_intsc_write(7, 1, 736 << 11); }, "1:0x19800=0x170000 1:0x1980c=0x16"},
            {[] { hw_intsc_write(7, 1, 2049 << 11); }, "1:0x19800=0x400800 1:0x1980c=0x40"},
            {[] { hw_simp_intsc_write(20, 2, 5); }, "1:0x38801=5 1:0x38816=5"},
            {[] {
                 // Register numbers are translated, not added to the base: 13 goes to offset 2
                 // here and 19 to offset 8 below.
                 hw_simp_intsc_write(0, 13, 5);
                 hw_intsc_write(0, 19, 6);
             },
             "0:0x38002=5 0:0x18008=6"},
            {[] {
                 // Numbers without a translation write nothing.
                 for (const u32 reg : {0, 3, 12, 20}) hw_simp_intsc_write(20, reg, 5);
             },
             ""},
            {[] { hw_scaler_start(7, 9, 1, 1, 1, 1, 77, false, false); }, ""},
            {[] { hw_scaler_start(7, 9, 1, 1, 1, 1, 77, true, false); },
             "1:0x1980a=0 1:0x1980b=0 1:0x19809=9 1:0x1981e=0"},
        });
        EXPECT_EQ(lines(), "DEBUG!!!!!!!!\n");
    });
}

TEST_F(InputScalers, AreAcknowledgedOnceMoreWhenTheyStayPending) {
    run_ready([] {
        board::RuleRegisters& bank = board::fpga_registers(1);
        board::fpga_scaler_interrupt(bank, 3);
        EXPECT_TRUE(hw_get_scaler_interrupt(7));
        // Scaler 3 has the same place in the other bank and scaler 6 is a neighbour; neither may
        // be taken for scaler 7.
        EXPECT_FALSE(hw_get_scaler_interrupt(3) || hw_get_scaler_interrupt(6));
        bank.add({{2, 0}});  // an acknowledgement has no effect any more
        // After the second attempt the function gives up with a message instead of waiting for the
        // bit.
        EXPECT_EQ(writes([] { hw_ack_scaler_interrupt(7); }), "1:2=8 1:2=0 1:2=8 1:2=0");
        EXPECT_EQ(lines(), "sc 7 interrupt not cleared\n");
    });
}

}  // namespace mv::visin
