// Input 20 is the third of the second bank: its registers begin at 0x10800.
#include "board/fpga/fpga.h"
#include "board/fpga/inputs/input_signal.h"
#include "sw/cardinfo.h"
#include "sw/sdi/tav_xcvr_reconfig.h"
#include "sw/sdi/visin/raster.h"
#include "tests/support/hardware_test.h"

namespace mv::visin {

// Tests feed input 20 in one of two ways: receive() puts a simulated signal on it and sets the
// receiver to match, while show() fixes single registers to values that a signal would not give.
class InputRaster : public HardwareTest {
  protected:
    // The order matters: listen() takes everything from LEVEL_A upwards as 3G, except SIX_G_AT_HD.
    enum Link { SD, HD, LEVEL_A, LEVEL_B, SIX_G, SIX_G_AT_HD, TWELVE_G };

    void run_initialised(Body body) {
        run_ready([&] {
            TavXcvrReconfig_instance().init(cardinfo_inputs_per_bank());
            body();
        });
    }
    static void listen(Link link) {
        // The flags after the input are hd, three_g, level_b, twelve_g and six_g. SIX_G_AT_HD, for
        // example, becomes hd and six_g without three_g.
        hw_set_viddetect_clk(20, link != SD, link >= LEVEL_A && link != SIX_G_AT_HD, link == LEVEL_B,
                             link == TWELVE_G, link == SIX_G || link == SIX_G_AT_HD);
    }
    static void receive(const std::string& signal, Link link) {
        // The simulated signals are numbered from one, so "21" is input 20. A failed ASSERT leaves
        // just this helper, before the receiver is set; the calling test runs on.
        ASSERT_TRUE(board::input_signal_set("21 " + signal));
        listen(link);
    }
    static void show(u32 reg, u64 value) { board::fpga_registers(1).show(0x10800 + reg, value); }
    static void show_period(u32 period) { show(3, period); }
    static std::string programmed() {
        return writes([] { hw_set_mgt_raster_standard(20); });
    }
    static u32 readings_until(bool div_1_001) {
        // The count includes the reading that gives the wanted answer, so 1 means that it was
        // there at once. A result of 100 is the limit and stands for an answer that did not come.
        u32 readings = 1;
        while (hw_is_div_1_001(20, 1125, false) != div_1_001 && readings < 100) ++readings;
        return readings;
    }
};

TEST_F(InputRaster, IsFoundForEachKindOfSignal) {
    // The table is static so that the lambda below can use it without a capture.
    static const struct {
        const char* signal;
        Link link;
        // The frame rate is rounded down, 59.94 to 59, and counts whole frames, so 1080i60 has 30.
        // Several standards share a raster class: 1080p24 is standard 70 but has class 8, like
        // 1080p25, and so 1 << 8 = 0x100 is expected in register 0x1080C.
        u32 lines, frame_rate, standard, raster_class;
    } cases[] = {
        {"525i59.94", SD, 525, 29, 0, 0},
        {"625i50", SD, 625, 25, 1, 1},
        {"720p59.94", HD, 750, 59, 3, 3},
        {"720p50", HD, 750, 50, 6, 6},
        {"720p30", HD, 750, 30, 71, 3},
        {"720p25", HD, 750, 25, 72, 3},
        {"1080i60", HD, 1125, 30, 2, 2},
        {"1080i50", HD, 1125, 25, 4, 4},
        {"1080sf23.98", HD, 1125, 23, 5, 5},
        {"1080p29.97", HD, 1125, 29, 7, 7},
        {"1080p25", HD, 1125, 25, 8, 8},
        {"1080p24", HD, 1125, 24, 70, 8},
        {"1080p60", LEVEL_A, 1125, 60, 9, 7},
        {"1080p50", LEVEL_A, 1125, 50, 10, 8},
        {"1080p59.94b", LEVEL_B, 1125, 29, 11, 2},
        {"1080p50b", LEVEL_B, 1125, 25, 12, 4},
        {"1080p60", TWELVE_G, 1125, 60, 62, 7},
        {"1080p50", SIX_G, 1125, 50, 63, 8},
        {"1080p30", SIX_G_AT_HD, 1125, 30, 60, 7},
        {"1080p25", SIX_G_AT_HD, 1125, 25, 61, 8},
    };
    run_initialised([] {
        for (const auto& c : cases) {
            SCOPED_TRACE(c.signal);
            receive(c.signal, c.link);
            EXPECT_TRUE(hw_is_mgt_vid_h_locked(20) && hw_is_mgt_vid_pres(20));
            EXPECT_EQ(hw_get_frame_rate(20, c.lines), c.frame_rate);
            hw_set_mgt_raster_standard(20);
            EXPECT_EQ(visin_mgt_raster_standard(20), c.standard);
            EXPECT_EQ(board::fpga_registers(1).written(0x1080C), 1u << c.raster_class);
        }
    });
}

TEST_F(InputRaster, IsProgrammedWhenItChanges) {
    run_initialised([] {
        EXPECT_EQ(programmed(), "") << "nothing has been measured yet";
        receive("1080i50", HD);
        // The low digits of 0x1080d are the total lines, 0x465 = 1125, and 0x1080c has the bit of
        // class 4.
        EXPECT_EQ(programmed(),
                  "1:0x1080b=3 1:0x1080d=0x2320465 1:0x10811=0x76f 1:0x1080e=0x22f0014 1:0x1080f=0x4620247 "
                  "1:0x10810=0x2330465 1:0x1080c=0x10");
        // The same raster again causes no writes, so programmed() shows changes and not the
        // present state.
        EXPECT_EQ(programmed(), "");

        receive("off", HD);
        EXPECT_FALSE(hw_is_mgt_vid_h_locked(20) || hw_is_mgt_vid_pres(20));
        EXPECT_EQ(programmed(), "") << "a pulled cable is no change of standard";

        receive("on 625i50", SD);
        // The altered count must not disturb the recognition: 0x271 is still 625 lines.
        show(0x0D, 624 | 199 << 16);  // whatever it counts as active
        EXPECT_TRUE(programmed().starts_with("1:0x1080b=0xe 1:0x1080d=0x20271 1:0x10811=0x58f "));

        show(0x0C, 999 | 803 << 16);
        // A zero period must leave both the registers and the remembered standard, 1 for 625i50,
        // as they were.
        show_period(0);
        EXPECT_EQ(programmed(), "") << "without a period there is no rate";
        EXPECT_EQ(visin_mgt_raster_standard(20), 1u);
        // With a period there is a rate again, but the line counts fit no known raster. The
        // standard becomes 255, and the registers get 0x20d = 525 total lines and the bit of class
        // 3, 1 << 3 = 8.
        show_period(20'000);
        const std::string unknown = programmed();
        EXPECT_TRUE(unknown.starts_with("1:0x1080b=4 1:0x1080d=0x5020d ") && unknown.ends_with("1:0x1080c=8"))
            << unknown;
        EXPECT_EQ(visin_mgt_raster_standard(20), 255u);
    });
}

TEST_F(InputRaster, SetsTheReceiversRate) {
    // Of the transceiver's words, the one at offset 0x0c tells the rates apart.
    static const struct {
        // The columns follow the argument order of hw_set_viddetect_clk.
        bool hd, three_g, level_b, twelve_g, six_g;
        const char *word, *writes;
    } cases[] = {
        {0, 0, 0, 0, 0, "=0x5a00", "1:0x1080b=0 1:0x10800=0 1:0x10804=0 1:0x10805=0 1:0x10802=0"},
        {1, 0, 0, 0, 0, "=0x3f00", "1:0x1080b=1 1:0x10800=1 1:0x10804=1 1:0x10805=0 1:0x10802=0"},
        {1, 1, 0, 0, 0, "=0x5a00", "1:0x1080b=1 1:0x10800=2 1:0x10804=3 1:0x10805=0 1:0x10802=0"},
        {1, 1, 1, 0, 0, "=0x5a00", "1:0x1080b=1 1:0x10800=3 1:0x10804=3 1:0x10805=0 1:0x10802=0"},
        {1, 1, 0, 0, 1, "=0x5400", "1:0x1080b=1 1:0x10800=2 1:0x10804=5 1:0x10805=1 1:0x10802=1"},
        {1, 1, 0, 1, 1, "=0xb000", "1:0x1080b=1 1:0x10800=2 1:0x10804=7 1:0x10805=0 1:0x10802=1"},
    };
    run_initialised([] {
        for (const auto& c : cases) {
            const std::string all =
                writes([&] { hw_set_viddetect_clk(20, c.hd, c.three_g, c.level_b, c.twelve_g, c.six_g); });
            // The transceiver's words come first, so just the end is compared. It has to close
            // with bit 34 of register 54 being raised and dropped, after the rate has been set.
            EXPECT_TRUE(all.ends_with(std::string(c.writes) + " 1:54=0x400000000 1:54=0")) << all;
            EXPECT_NE(all.find(c.word), std::string::npos) << all;
        }
    });
}

TEST_F(InputRaster, HasNoVideoWhileEitherRegisterSaysSo) {
    run_ready([] {
        // In each pair one register alone denies the video: first the status without bit 1, then
        // bit 16 of the period register while the status is good. Bit 0 of the status stays set,
        // which keeps the input locked.
        for (const auto& [status, period] : {std::pair{1, 7407}, {3, 7407 | 1 << 16}}) {
            show(0x0B, status);
            show_period(period);
            EXPECT_TRUE(hw_is_mgt_vid_h_locked(20));
            EXPECT_FALSE(hw_is_mgt_vid_pres(20));
        }
    });
}

// With 1125 lines, a period of 7407 is 60 Hz and 7414 is 59.94 Hz.
TEST_F(InputRaster, AdoptsARateAtTheEleventhReadingInARow) {
    run_ready([] {
        show_period(7414);
        EXPECT_EQ(readings_until(true), 11u);
        show_period(7407);
        // Ten readings of the other rate are one short of a change.
        for (u32 i = 0; i < 10; ++i) EXPECT_TRUE(hw_is_div_1_001(20, 1125, false));
        // A single reading of the old rate breaks the run, so those ten must not count towards the
        // eleven at the end.
        show_period(7414);
        EXPECT_TRUE(hw_is_div_1_001(20, 1125, false));
        show_period(0);
        EXPECT_EQ(hw_get_frame_rate(20, 1125), 0u);
        // The limit is reached because a zero period keeps the last answer.
        EXPECT_EQ(readings_until(false), 100u) << "no period is no rate";
        show_period(7407);
        EXPECT_EQ(hw_get_frame_rate(20, 0), 0u);
        EXPECT_EQ(readings_until(false), 11u);
    });
}

// A source may be 10 ppm off, and the count of its period by one.
TEST_F(InputRaster, HasTheRateOfASourceThatIsALittleOff) {
    const std::pair<double, u32> rates[] = {{24 / 1.001, 23}, {24, 24}, {25, 25},         {30 / 1.001, 29},
                                            {30, 30},         {50, 50}, {60 / 1.001, 59}, {60, 60}};
    run_ready([&] {
        for (const u32 lines : {750, 1125}) {
            for (const auto& [rate, named] : rates) {
                // The register counts ticks of a 500 MHz clock per line: 500e6 / (60 * 1125) is
                // 7407.4.
                const double period = 500e6 / (rate * lines);
                // These are the lowest and highest counts to expect. For 60 Hz and 1125 lines they
                // are 7407 and 7408, for 59.94 Hz 7414 and 7415, so the two rates stay apart.
                for (const u32 count : {u32(period * 0.99999), u32(period * 1.00001) + 1}) {
                    show_period(count);
                    EXPECT_EQ(hw_get_frame_rate(20, lines), named) << lines << " lines, " << count;
                }
            }
        }
    });
}

}  // namespace mv::visin
