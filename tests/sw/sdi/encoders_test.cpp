/*
 * Checks how encoder and transport stream settings are packed into FPGA registers. Several outputs
 * share a register, so a setter has to keep its neighbours' bits, and the cases build on one
 * another to show it. Encoder 1 is on bank 1, or on bank 0 at an offset of 0x1000 where the card
 * has just one.
 */
#include "sw/sdi/encoders.h"

#include "board/fpga/fpga.h"
#include "tests/support/hardware_test.h"

namespace mv {

using Encoders = HardwareTest;

TEST_F(Encoders, AreSetUpThroughTheirRegisters) {
    run_ready([] {
        // A ppf is stored less one in three bits per output: 4 for output 2 is 3 << 6 = 0xc0. The
        // PIDs sit 13 bits apart, and the PSI interval is multiplied by 27000.
        expect_writes({
            {[] { hw_set_ip_output_channel_mask(); }, "0:92=0xff 1:92=0xff 0:93=0x3f"},
            {[] {
                 hw_set_enc_ts_enable(1, true);
                 hw_set_enc_ts_enable(0, true);
             },
             "0:94=2 0:94=3"},
            {[] { hw_set_enc_ts_enable(1, false); }, "0:94=1"},
            {[] { hw_set_ts_unc_ppf(2, 4); }, "0:96=0xc0"},
            {[] {
                 // 0 and 8 don't fit the range 1 to 7 and are dropped.
                 hw_set_ts_unc_ppf(2, 0);
                 hw_set_ts_unc_ppf(2, 8);
             },
             ""},
            {[] {
                 hw_set_ts_unc_ppf(3, 7);
                 hw_set_ts_unc_ppf(2, 1);
             },
             "0:96=0xcc0 0:96=0xc00"},
            {[] { hw_set_ts_j2ke_ppf(1, 7); }, "0:97=0x30"},
            {[] { hw_enc_set_video_pid(1, 0x100, 0x1FF); }, "1:0x28302=0x2001ff"},
            {[] { hw_enc_set_psi_interval(0, 100); }, "0:0x28301=0x2932e0"},
            {[] { hw_enc_ts_pgm_pts_offset(0, 169); }, "0:0x28316=0x3a9"},
            {[] { hw_enc_set_vanc_pts(1, 1000); }, "1:0x28317=0x3e8"},
            {[] { hw_enc_ts_pgm_write(0, 1, 187, 0x47, 0); }, "0:0x28309=0x37747"},
            {[] { hw_enc_ts_pgm_write(0, 0, 1, 0x47, 1); }, "0:0x28309=0x40247"},
            {[] {
                 // Bit 19 closes program 0 and bit 20 program 1.
                 hw_enc_ts_pgm_done(0, 0);
                 hw_enc_ts_pgm_done(0, 1);
             },
             "0:0x28309=0x80000 0:0x28309=0x100000"},
        });
        EXPECT_TRUE(hw_enc_ts_pgm_ready(1, 1)) << "not what was written to the same register";
        board::fpga_registers(1).show(0x28302, 1);
        // Bit 0 answers for program 0 and bit 1 for program 1.
        EXPECT_TRUE(hw_enc_ts_pgm_ready(1, 0));
        EXPECT_FALSE(hw_enc_ts_pgm_ready(1, 1));
    });
}

TEST_F(Encoders, ShareTheOnlyBank) {
    card.product = 2;
    run_ready([] {
        EXPECT_EQ(writes([] { hw_enc_ts_pgm_done(1, 0); }), "0:0x29309=0x80000");
        EXPECT_EQ(writes([] { hw_set_ip_output_channel_mask(); }), "0:92=0xff 0:93=0xf");
    });
}

TEST_F(Encoders, AreTwo) {
    expect_panic("abort", [] {
        make_ready();
        hw_enc_ts_pgm_done(2, 0);
    });
    EXPECT_TRUE(printed("assertion \"enc < MAX_J2K_ENCODERS\" failed"));
}

}  // namespace mv
