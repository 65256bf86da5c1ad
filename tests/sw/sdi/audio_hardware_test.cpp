/*
 * Checks audio routing and monitoring by the writes they cause, noted as bank, register and value.
 * Inputs are split over two banks of 18, so input 20 is number 2 of bank 1, except on a card with
 * a single bank. Settings are checked by their packed register values, while measurements go the
 * other way: the test fills a bank's registers and reads them back through a DMA transfer that
 * must be set up first.
 */
#include "sw/sdi/audio_hardware.h"

#include "board/fpga/fpga.h"
#include "sw/tav_dma.h"
#include "tests/support/hardware_test.h"

namespace mv {

using AudioRoutes = HardwareTest;
using AudioMonitor = HardwareTest;

TEST_F(AudioRoutes, CrossTheBanks) {
    run_ready([] {
        // A route is the input number in its bank times 4, plus 2 to switch it on: input 35 is 17
        // there and gives 0x46. The bank that owns the output is written first, with this field at
        // bit 0; the other bank holds it 6 bits higher, so input 20 to output 0 gives 0xa << 6 =
        // 0x280. The bank without the input has its field cleared, and bit 0 and the neighbouring
        // output's field survive.
        expect_writes({
            {[] { hw_set_emb_aud_enable(0, 3); }, "0:100=1"},
            {[] { hw_set_emb_aud_route(3, 0); }, "0:100=0xf 1:100=0"},
            {[] { hw_set_emb_aud_route(20, 0); }, "0:100=1 1:100=0x280"},
            {[] { hw_set_emb_aud_route(35, 1); }, "1:100=0x2c6 0:100=1"},
            {[] { hw_set_emb_aud_route(3, 0); }, "0:100=0xf 1:100=0x46"},
            {[] { hw_set_emb_aud_route(0, 3); }, "1:101=0 0:101=0x80"},
            {[] { hw_set_emb_aud_route(36, 3); }, ""},
            {[] {
                 // The delay is 96000 divided by the second argument: 25 gives 3840 = 0xf00. Zero
                 // writes nothing.
                 hw_set_audout_fifo_delay(3, 25);
                 hw_set_audout_fifo_delay(2, 50);
             },
             "1:119=0xf00 0:119=0x780"},
            {[] { hw_set_audout_fifo_delay(3, 0); }, ""},
        });
    });
}

TEST_F(AudioRoutes, StayOnTheOnlyBank) {
    card.product = 2;
    run_ready([] { EXPECT_EQ(writes([] { hw_set_emb_aud_route(31, 1); }), "0:101=0x7e 0:101=0x7e"); });
}

TEST_F(AudioMonitor, IsSetUpByChannelOrPair) {
    run_ready([] {
        // Channel settings are addressed by input * 16 + channel, pair settings by input * 8 +
        // pair, with the value from bit 9: 426 for input 19, pair 0 gives 426 << 9 | 8 = 0x35408.
        // The hw_set_amon calls fill 115 and 116 first, then raise a command bit in 114 and drop
        // it again.
        expect_writes({
            {[] { hw_set_audmon_common(0x12EE0); }, "0:104=0x2ee0 1:104=0x2ee0"},
            {[] { hw_set_audmon_silence_threshold(20, 15, 0x1FFFF); }, "1:105=0x1fffe2f"},
            {[] { hw_set_audmon_silence_duration(0, 0, 0x3FF); }, "0:106=0x5fe00"},
            {[] { hw_set_audmon_over_threshold(17, 1, 1); }, "0:107=0x311"},
            {[] { hw_set_audmon_samephase_threshold(17, 7, 0x7FF); }, "0:108=0x7fe8f"},
            {[] { hw_set_audmon_samephase_duration(0, 0, 0x3FF); }, "0:109=0x5fe00"},
            {[] { hw_set_audmon_invertedphase_threshold(19, 0, 426); }, "1:110=0x35408"},
            {[] { hw_set_audmon_invertedphase_duration(19, 0, 10); }, "1:111=0x1408"},
            {[] {
                 hw_set_audmon_src_addr(35);
                 hw_set_amon_read_src(35);
             },
             "1:113=0x11 1:117=0x11"},
            {[] { hw_set_amon_silence_over(19, 2, 0xFFFFFFFF, 0x101, 0x102, 0x10003); },
             "1:115=0xfffffe020000000 1:116=0x20003 1:114=0x122 1:114=0x120"},
            {[] { hw_set_amon_loudness(19, 2, 3, 0x1000002, 0x13); },
             "1:115=0x10000023 1:114=0x121 1:114=0x120"},
            {[] { hw_set_amon_progam(19, 2, 0x10005); }, "1:116=0x15000000 1:114=0x124 1:114=0x120"},
        });
    });
}

TEST_F(AudioMonitor, MeasuresAllChannelsAtOnce) {
    run_ready([] {
        board::RuleRegisters& bank = board::fpga_registers(1);
        for (u32 c = 0; c < 16; ++c) {
            bank.show(230 + c, u64(0x8000'0000 + c) << 32 | 0x9000'0000 | c);
            // The bits above 14 are set on purpose, to show that they are masked off.
            bank.show(246 + c, u64(0xFFFF'8000) | (15 - c) << 11 | (0x700 + c));
            bank.show(263 + c, u64(0xF0 + c % 4) << 32 | 1000 * c);
        }
        audmon_values first = {7}, second;
        EXPECT_FALSE(hw_get_audmon_peak_rms_data(20, first, second)) << "nothing can be transferred yet";
        // A failed transfer leaves the caller's array untouched.
        EXPECT_EQ(first[0], 7u);
        dma_init({11, 6, 11, 11});
        ASSERT_TRUE(hw_get_audmon_peak_rms_data(20, first, second));
        EXPECT_EQ(first[15], 0x9000'000Fu);
        EXPECT_EQ(second[15], 0x8000'000Fu);
        ASSERT_TRUE(hw_get_audmon_aud_status(20, first, second));
        EXPECT_EQ(first[1], 14u);
        EXPECT_EQ(second[1], 0x701u);
        ASSERT_TRUE(hw_get_amon_energy(20, first));
        EXPECT_EQ(first[0], 0u);
        EXPECT_EQ(first[15], 15000u);
        // Channel 14 shows 0xF2 in the upper word, and only its low bits are returned.
        EXPECT_EQ(hw_get_amon_stat(20, 14), 2u);
    });
}

TEST_F(AudioMonitor, KnowsTheCardsInputs) {
    expect_panic("abort", [] {
        make_ready();
        hw_set_audmon_src_addr(36);
    });
    EXPECT_TRUE(printed("assertion \"src < visinit_num_video_inputs()\" failed"));
}

}  // namespace mv
