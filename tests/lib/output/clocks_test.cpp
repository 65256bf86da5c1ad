// The PLLs, and what a change of raster or rate does to a running card.
#include <cmath>

#include "board/fpga/fpga.h"
#include "board/fpga/outputs/dp_sink.h"
#include "board/fpga/outputs/fpga_outputs.h"
#include "board/fpga/outputs/output_plls.h"
#include "lib/fpll/tav_fpll_config.h"
#include "lib/output/display_output.h"
#include "libmv/protocols/time/sntp_time.h"
#include "libvisout/wall/wall_calls.h"
#include "sw/standards/raster_std.h"
#include "tests/support/hardware_test.h"
#include "tests/support/started_card.h"
#include "tests/support/video/scaled_windows.h"
#include "zyk/clock.h"

namespace mv {
namespace {

// Indexed by the rate that display_set_wall_mode takes. Numerator and denominator keep rates such
// as 60000 / 1001 exact.
constexpr u32 RATES[FRAME_RATES][2] = {{60, 1},       {60000, 1001}, {50, 1},       {48, 1},
                                       {48000, 1001}, {30, 1},       {30000, 1001}, {25, 1}};

// Replaces the register access, so the calculations run without a board: writes are logged and
// reads answered from a map. A register missing from the map reads 1, which lets a wait for the
// status in register 1 end at once.
struct RecordedPll : Stratix5FPLLConfig {
    void write_reg(u32 reg, u32 value) override { written.emplace_back(reg, value); }
    u32 read_reg(u32 reg) override { return read.contains(reg) ? read[reg] : 1; }
    void delay_ms(u32) override {}

    using Writes = std::vector<std::pair<u32, u32>>;
    // Empties the log, so the next call returns just the writes made since.
    Writes take() { return std::exchange(written, {}); }
    Writes written;
    std::map<u32, u32> read;
};

TEST(Pll, FindsItsCounters) {
    // A counter is the sum of its two low bytes, and the output is the input * (M + K / 2^32) / (N
    // * C). N is 0x101, or 2; 0x404 makes M = 8 and 0x202 makes C = 4, so 148.5 MHz stays
    // unchanged. The approximate case has M = 9, C = 5 and K / 2^32 = 0.99001: 148.5 * 9.99001 /
    // 10 = 148.3516. In the last case 0x10000 bypasses C, a division by 1.
    const struct {
        u32 fout, solution, m, c, k;
    } cases[] = {
        {148'500'000, RecordedPll::EXACT, 0x404, 0x202, 0},
        {74'250'000, RecordedPll::EXACT, 0x404, 0x404, 0},
        {148'351'648, RecordedPll::APPROXIMATE, 0x20504, 0x20302, 4'252'060'428},
        {742'500'000, RecordedPll::EXACT, 0x505, 0x10000, 0},
    };
    for (const auto& c : cases) {
        RecordedPll pll;
        pll.resetParameters();
        EXPECT_EQ(pll.calculateBaseFPLLParameters(c.fout, 148'500'000), c.solution);
        // A failed search must leave the last solution alone, since that is what gets programmed
        // below.
        for (const u32 hopeless : {0u, 1000u, 593'406'593u - 100'000'000u, 4'000'000'000u})
            EXPECT_EQ(pll.calculateBaseFPLLParameters(hopeless, 148'500'000), RecordedPll::NO_SOLUTION)
                << hopeless;
        EXPECT_TRUE(pll.programBaseFPLL());
        // Register 2 starts the reconfiguration and so has to come last, after the counters.
        EXPECT_EQ(pll.take(),
                  (RecordedPll::Writes{
                      {0, 1}, {3, 0x101}, {4, c.m}, {5, c.c}, {7, c.k}, {8, 8}, {9, 2}, {28, 0}, {2, 1}}));
    }
}

TEST(Pll, MapsCountersAndStepsOnlyWhenProgrammed) {
    RecordedPll pll;
    // Counters 3 and 6 both read 0x303, and the mapping must settle on 6. Register 1 reads 0, so
    // the programming below does not see itself finish and returns false.
    pll.read = {{10 + 3, 0x303}, {10 + 6, 0x303}, {1, 0}};
    pll.resetParameters();
    pll.mapCounter(0, 1);
    pll.mapCounter(1, 0x303);
    EXPECT_FALSE(pll.programBaseFPLL());
    EXPECT_TRUE(pll.take().empty());
    pll.calculateBaseFPLLParameters(100, 100);
    pll.assignBaseFPLLFrequencyDivisor(1, 2);
    EXPECT_FALSE(pll.programBaseFPLL());
    pll.setFractionalStep(true);
    const auto written = pll.take();
    // All ten writes come from the failed programming: the nine of a single output and one for the
    // second C counter. The fractional step adds none.
    ASSERT_EQ(written.size(), 10u);
    EXPECT_EQ(written[3].second, 0x202u);
    // Divisor 2 doubles the count from 4 to 8, and the mapped counter's number goes into the bits
    // from 18 up.
    EXPECT_EQ(written[4].second, 6u << 18 | 0x404);
}

TEST_F(HardwareTest, EveryRasterAtEveryRateHasItsClock) {
    run_ready([] {
        TAVFPLLConfig& pll = *fpll_config_for(1, 1);
        pll.init(1, 1);
        for (u32 raster = 0; raster < RASTERS; ++raster) {
            const RasterStd& r = raster_std_entry(raster);
            EXPECT_EQ(r.tspl % r.pixels_per_clock, 0) << r.name;
            for (const auto& [num, den] : RATES) {
                // For an interlaced raster the rate counts fields, and two of them make a frame.
                // Raster 16 at 60 Hz needs 60 * 2200 * 1125 / 2 = 74.25 MHz, as each clock carries
                // two pixels.
                const double frames = double(num) / den / (r.interlaced ? 2 : 1);
                const double hz = frames * r.tspl * (r.tlpf[0] + r.tlpf[1]) / r.pixels_per_clock;
                // Doubling the denominator halves the rate without rounding it.
                EXPECT_TRUE(pll.programFPLLParameters(raster, num, den * (r.interlaced ? 2 : 1)));
                EXPECT_NEAR(board::output_pll_hz(1, 1) / hz, 1, 1e-6) << r.name << " at " << frames;
            }
        }
        // The value shown in register 283 makes the next programming fail.
        board::fpga_registers(1).show(283, 1);
        EXPECT_FALSE(pll.programFPLLParameters(16, 60, 1));
        EXPECT_TRUE(printed("ERROR!! - Unable to program FPLL for Bank = 1 Output =1"));
    });
}

using Outputs = StartedCard;

TEST_F(Outputs, FollowTheirRasterAndRate) {
    // The wall's rate decides, not the raster's name: the first case runs 1080p60 at 25 Hz. Raster
    // 35 is expected at 50 Hz with two pixels per clock, and 50 * 2640 * 1125 / 2 is the same
    // 74.25 MHz as 25 whole frames at one pixel per clock.
    static constexpr struct {
        u32 output, raster, rate;
        u32 samples, lines, per_clock;
        u32 width, left, height, top;  // the picture, behind the beginning of the syncs
        u32 mode;
    } cases[] = {
        {0, 16, 7, 2200, 1125, 2, 1920, 192, 1080, 41, 1}, {3, 0, 4, 1344, 806, 1, 1024, 296, 768, 35, 1},
        {1, 35, 2, 2640, 1125, 2, 1920, 192, 1080, 41, 2}, {0, 7, 1, 858, 525, 1, 720, 122, 480, 36, 0},
        {2, 52, 1, 4400, 2250, 4, 3840, 384, 2160, 82, 3},
    };
    start([] {
        for (const auto& c : cases) {
            SCOPED_TRACE(c.raster);
            const u32 bank = c.output % 2, block = c.output / 2;
            const auto msa = [&](u32 n) {
                return board::fpga_modules(bank).written((0x30 + block) << 16 | n);
            };
            const auto reg = [&](u32 n) { return board::fpga_output_register(bank, block, n); };
            using Values = std::vector<u64>;
            display_output_set_standard(c.output, c.raster);
            display_set_wall_mode(c.rate);
            sleep_ms(700);

            EXPECT_EQ((Values{msa(34), msa(35), msa(38), msa(42), msa(39), msa(43)}),
                      (Values{c.samples, c.lines, c.left, c.width, c.top, c.height}));
            // These registers count pairs of pixels whatever the pixels per clock, and hold the
            // last index: 2200 samples give 1099.
            EXPECT_EQ(
                (Values{reg(0x201), reg(0x202), reg(0x203), reg(0x209), reg(0x20A), reg(0x20B), reg(0x214)}),
                (Values{c.lines, c.top + 1, c.top + 1 + c.height, c.samples / 2 - 1, c.left / 2 - 1,
                        (c.left + c.width) / 2 - 1, (c.width - 1) / 128}));
            // The generators count clocks instead. For 2200 samples at two per clock that is 1100,
            // and the factor 0x10001 puts 1099 into both halves of the register.
            const u32 clocks = c.samples / c.per_clock;
            EXPECT_EQ((Values{reg(0), reg(1), reg(6), reg(7), reg(0x10), reg(0x2b), reg(0x2c)}),
                      (Values{c.lines, (c.top + 1) << 16 | (c.top + 1 + c.height), (clocks - 1) * 0x10001,
                              (c.left / c.per_clock - 1) << 16 | ((c.left + c.width) / c.per_clock - 1),
                              c.mode, 16 << 16 | (clocks - 16), 1 << 16 | c.lines}));
            for (u32 n = 0; n <= 0x0a; ++n)
                EXPECT_EQ(reg(0x34 + n), reg(n)) << "the second generator's " << n;

            const double rate = double(RATES[c.rate][0]) / RATES[c.rate][1];
            EXPECT_NEAR(board::output_pll_hz(bank, block) / (rate * clocks * c.lines), 1, 1e-6);
            // Two frames of sound at 48 kHz, with the rate rounded up: 59.94 Hz counts as 60 and
            // gives 2 * 800 = 1600.
            EXPECT_EQ(board::fpga_registers(bank).written(118 + block), 2 * (48'000 / u64(std::ceil(rate))))
                << "the sound's delay";
            // Lines the measurement up with a frame, so that it spans ten whole ones.
            ScaledWindows::frames(1);
            const u64 begin = uptime_us();
            ScaledWindows::frames(10);
            EXPECT_NEAR(uptime_us() - begin, 10e6 / rate, 3000) << "it looks every 3 ms";
            EXPECT_NEAR(board::fpga_frame_ticks(), board::TICKS_PER_S / rate, 2);
            for (u32 output = 0; output < 4; ++output) EXPECT_TRUE(board::dp_sink(output).gets_video());
        }
        // Looks back over all the cases: a new raster or rate must not train the links again.
        EXPECT_FALSE(printed("Link Training"));
    });
}

TEST_F(Outputs, KeepTheTimeAtALowRate) {
    start([] {
        display_set_wall_mode(7);
        sleep_s(1);
        const u64 before = frame_locked_clock;
        sleep_s(4);
        // The clock holds seconds with 32 fractional bits. Four seconds at 25 Hz have 100 frames,
        // and a clock that took each for 1/60 s would reach only 1.67.
        EXPECT_NEAR((frame_locked_clock - before) / 0x1p32, 4, 0.11);
    });
}

TEST_F(Outputs, AreSetUpOnlyForTheirOwnChanges) {
    start([] {
        wall_set_dirty();
        display_output_set_rotation(1, 270);
        // Must be refused, so that the 270 set before remains.
        display_output_set_rotation(1, 180);
        display_output_set_4k_format(1, 3);
        display_output_set_4k_format(1, 0);
        sleep_ms(100);
        EXPECT_FALSE(printed("Setting Raster"));
        EXPECT_EQ(display_output_rotation(1), 270u);
        // Unlike formats 3 and 0 above, this one sets the output up again, and just once.
        display_output_set_4k_format(1, 2);
        EXPECT_EQ(lines(), "DPReadPort : Setting Raster\n");
    });
}

TEST_F(Outputs, StepTheirClockWhenTheFifoCrossesItsMiddle) {
    start([] {
        static u32 starts;
        board::on_register_write = [](const board::RuleRegisters&, u32 index, u64 value) {
            // Counts writes to register 127 whose low six bits select the PLL's register 2, which
            // starts a reconfiguration.
            starts += index == 127 && (value & 0x3F) == 2;
        };
        const double middle = board::output_pll_hz(0, 1);
        // The clock begins on the slow side, so a level of 0x100 changes nothing. Going above
        // 0x200 speeds it up, 0x300 is still the same side, and 0x1FF takes it back. One start is
        // allowed for each crossing.
        const struct {
            u32 level, starts;
            bool faster;
        } steps[] = {
            {0x200, 0, false}, {0x100, 0, false}, {0x201, 1, true}, {0x300, 1, true}, {0x1FF, 2, false}};
        for (const auto& step : steps) {
            board::fpga_registers(0).show(0xC202, step.level);
            sleep_ms(100);
            EXPECT_EQ(starts, step.starts);
            EXPECT_EQ(board::output_pll_hz(0, 1) > middle, step.faster);
        }
    });
}

}  // namespace
}  // namespace mv
