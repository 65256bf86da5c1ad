/*
 * Checks the register writes for output timing, output mode and windows. Timing setters write at
 * once, merging their field into the stored value of a shared register, whereas window geometry
 * and page are collected first and sent by hw_win_update. Output mode and rate class are
 * remembered too and change what later calls write, until visout_hw_init resets them.
 */
#include "sw/sdi/visout_hardware.h"

#include "board/fpga/outputs/fpga_outputs.h"
#include "tests/support/hardware_test.h"

namespace mv {

using OutputTiming = HardwareTest;
using OutputWindows = HardwareTest;
using namespace visout;

TEST_F(OutputTiming, FieldsShareTheirRegisters) {
    run_ready([] {
        // Starts mostly sit in the upper half of a register and stops in the lower: 41 is 0x29 in
        // 0x290000, and the stop 1120 = 0x460 joins it. Both calls of a pair must therefore show
        // up in the second write.
        expect_writes({
            {[] { hw_set_sdi_output_tlpf(0, 0x1'0465, 9, 9); }, "0:0x8000=0x465"},
            {[] { hw_set_sdi_output_v_act_start(0, 41, 604); }, "0:0x8001=0x290000 0:0x8002=0x25c0000"},
            {[] { hw_set_sdi_output_v_act_stop(0, 1120, 1123); }, "0:0x8001=0x290460 0:0x8002=0x25c0463"},
            {[] { hw_set_sdi_output_v_bit_start(0, 1, 2); }, "0:0x8003=0x10000 0:0x8004=0x20000"},
            {[] { hw_set_sdi_output_v_bit_stop(0, 3, 4); }, "0:0x8003=0x10003 0:0x8004=0x20004"},
            {[] {
                 hw_set_sdi_output_f_bit_start(0, 5);
                 hw_set_sdi_output_f_bit_stop(0, 6);
             },
             "0:0x8005=0x50000 0:0x8005=0x50006"},
            {[] {
                 // This register keeps 16 bits per half, while the other horizontal fields below
                 // are cut to 12, so that 0x1234 becomes 0x234.
                 hw_set_sdi_output_h_end_of_line(0, 0x1234);
                 hw_set_sdi_output_h_tot_stop(0, 0xFFFF);
             },
             "0:0x8006=0x1234 0:0x8006=0xffff1234"},
            {[] {
                 hw_set_sdi_output_h_act_stop(0, 7);
                 hw_set_sdi_output_h_act_start(0, 0x1234);
             },
             "0:0x8007=7 0:0x8007=0x2340007"},
            {[] {
                 hw_set_sdi_output_h_bit_start(0, 8);
                 hw_set_sdi_output_h_bit_stop(0, 0xFFFF);
             },
             "0:0x8008=0x80000 0:0x8008=0x80fff"},
            {[] {
                 hw_set_sdi_output_h_sav_start(0, 8);
                 hw_set_sdi_output_h_sav_stop(0, 9);
             },
             "0:0x8009=0x80000 0:0x8009=0x80009"},
            {[] {
                 hw_set_sdi_output_h_eav_start(0, 8);
                 hw_set_sdi_output_h_eav_stop(0, 9);
             },
             "0:0x800a=0x80000 0:0x800a=0x80009"},
            {[] {
                 hw_set_sdi_output_win_v_start(0, 1, 2);
                 hw_set_sdi_output_win_v_stop(0, 3, 4);
             },
             "0:0x800b=0x10000 0:0x800c=0x20000 0:0x800b=0x10003 0:0x800c=0x20004"},
            {[] {
                 hw_set_sdi_output_win_h_start(0, 1);
                 hw_set_sdi_output_win_h_stop(0, 2);
             },
             "0:0x800d=0x10000 0:0x800d=0x10002"},
            {[] {
                 // Here the horizontal value has the lower half and the vertical one the upper.
                 hw_set_sdi_output_win_h_offset(0, 1);
                 hw_set_sdi_output_win_v_offset(0, 2);
             },
             "0:0x800e=1 0:0x800e=0x20001"},
            {[] { hw_set_sdi_output_phase(0, 0x1234, 0x5678); }, "0:0x800f=0x6780234"},
            {[] { hw_set_sdi_sync_mask(0, 0x1'0001, 2, 3, 4); }, "0:0x802b=0x20001 0:0x802c=0x40003"},
            // The interlace converter's registers are others, and so are those of other outputs.
            {[] { hw_set_p2i_output_tlpf(0, 1, 0, 0); }, "0:0x8034=1"},
            {[] { hw_set_p2i_output_v_act_start(0, 1, 2); }, "0:0x8035=0x10000 0:0x8036=0x20000"},
            {[] { hw_set_p2i_output_h_eav_stop(3, 1); }, "1:0xc03e=1"},
            {[] { hw_set_p2i_output_phase(2, 0, 0); }, "0:0xc03f=0"},
            {[] { hw_set_sdi_output_h_act_stop(1, 1); }, "1:0x8007=1"},
        });
    });
}

TEST_F(OutputTiming, OfTwoOutputsOnOneBank) {
    card.product = 10;
    run_ready([] {
        // Otherwise outputs alternate between the banks, with output 1 in bank 1 at 0x8000. On
        // this product both are in bank 0, and output 1 moves to 0xc000.
        EXPECT_EQ(writes([] {
                      hw_set_sdi_output_h_act_stop(1, 5);
                      hw_set_sdi_output_h_act_start(0, 6);
                  }),
                  "0:0xc007=5 0:0x8007=0x60000");
        EXPECT_EQ(writes([] {
                      hw_set_window_enable(1, 5, true);
                      hw_set_window_enable(0, 6, true);
                  }),
                  "0:0xc013=0x20 0:0x8013=0x40");
        EXPECT_EQ(writes([] {
                      // Output 2 is below MAX_VID_OUTPUTS, so it passes the assertion, but the
                      // card lacks it and nothing is written.
                      hw_set_sdi_output_h_act_stop(2, 5);
                      hw_set_window_enable(2, 5, true);
                  }),
                  "")
            << "which are all";
    });
}

TEST_F(OutputTiming, ModeFollowsTheRateClass) {
    run_ready([] {
        const struct {
            u64 rate_class;
            // SD gives mode 0 whatever the class. With b set the class decides: 0 and 1 give mode
            // 1, and 3 gives mode 3. Without b, c chooses mode 4, and class 2 alone gives mode 2.
            bool sd, b, c;
            const char* writes;
        } cases[] = {
            {3, true, true, true, "1:0x8010=0"},   {0, false, true, true, "1:0x8010=1"},
            {1, false, true, true, "1:0x8010=1"},  {3, false, true, true, "1:0x8010=3"},
            {2, false, false, true, "1:0x8010=4"}, {2, false, false, false, "1:0x8010=2"},
        };
        for (const auto& c : cases) {
            hw_set_output_rate_class(1, c.rate_class);
            EXPECT_EQ(writes([&] { hw_set_sdi_output_sd_not_hd(1, c.sd, c.b, c.c); }), c.writes);
        }
        // The last row left class 2 behind. Mode 1, which classes 0 and 1 give above, shows that
        // it has been reset.
        visout_hw_init();
        EXPECT_EQ(writes([] { hw_set_sdi_output_sd_not_hd(1, false, true, false); }), "1:0x8010=1");
    });
}

TEST_F(OutputTiming, NeedsAnOutput) {
    expect_panic("abort", [] {
        make_ready();
        hw_set_sdi_output_h_act_start(4, 0);
    });
    EXPECT_TRUE(printed("assertion \"out < MAX_VID_OUTPUTS\" failed"));
}

TEST_F(OutputWindows, AreSentAtOnce) {
    run_ready([] {
        EXPECT_EQ(writes([] {
                      hw_set_win_horizontal(3, 63, 100, 1000);
                      hw_set_win_vertical(3, 63, 10, 500);
                      hw_set_win_page(3, 63, 0x81);
                  }),
                  "");
        // The window's number, 0x3f, goes last, after its five data words. Position and width
        // share a word, 1000 << 16 | 100 = 0x3e80064, and the next holds the width rounded up to a
        // multiple of 16: 1000 becomes 1008 = 0x3f0, while the 48 below stays 0x30.
        EXPECT_EQ(writes([] { hw_win_update(3, 63); }),
                  "1:0xc015=0x3e80064 1:0xc016=0x3f0 1:0xc017=0x1f40024 1:0xc018=0x81000000 1:0xc019=0x29 "
                  "1:0xc014=0x3f");
        hw_set_win_horizontal(3, 0, 0, 48);
        EXPECT_EQ(writes([] { hw_win_update(3, 0); }),
                  "1:0xc015=0x300000 1:0xc016=0x30 1:0xc017=0 1:0xc018=0 1:0xc019=1 1:0xc014=0");
        // Output 3 is the second output of bank 1, hence the arguments 1 and 1.
        const board::OutputWindow w = board::fpga_output_window(1, 1, 63);
        EXPECT_EQ(w.x, 100);
        EXPECT_EQ(w.width, 1000);
        EXPECT_EQ(w.top, 36) << "after the 25 lines before the picture";
        EXPECT_EQ(w.height, 500);
        EXPECT_EQ(w.page, 0x81);
    });
}

TEST_F(OutputWindows, AreShownUnlessTheModeHidesThem) {
    run_ready([] {
        // Mode 1 makes the enable word 0, but the requests are still recorded. After
        // visout_hw_init, switching off window 63 writes 0x20, the bit of window 5 that was
        // enabled while hidden. In the z word a window has one bit that any non-zero z sets, 1 <<
        // 40 for window 40, and window 64 changes nothing there.
        expect_writes({
            {[] { hw_set_window_enable(2, 63, true); }, "0:0xc013=0x8000000000000000"},
            {[] { hw_set_output_mode(2, 1); }, ""},
            {[] { hw_set_window_enable(2, 5, true); }, "0:0xc013=0"},
            {[] { visout_hw_init(); }, ""},
            {[] { hw_set_window_enable(2, 63, false); }, "0:0xc013=0x20"},
            {[] { hw_set_window_z(2, 40, 1); }, "0:0xc042=0x10000000000"},
            {[] { hw_set_window_z(2, 40, 2); }, "0:0xc042=0x10000000000"},
            {[] { hw_set_window_z(2, 64, 1); }, "0:0xc042=0x10000000000"},
            {[] { hw_set_window_z(2, 40, 0); }, "0:0xc042=0"},
            {[] { hw_set_layer_alpha(2, 128); }, "0:0xc043=0x80"},
        });
    });
}

TEST_F(OutputWindows, Are64) {
    expect_panic("abort", [] {
        make_ready();
        // Windows run from 0 to 63. Storing a property for window 64 stops the card, although
        // hw_set_window_z tolerates that number.
        hw_set_win_page(0, 64, 0);
    });
    EXPECT_TRUE(printed("assertion \"win < (sizeof(hw_win_prop[output])/sizeof(win_prop_t))\" failed"));
}

}  // namespace mv
