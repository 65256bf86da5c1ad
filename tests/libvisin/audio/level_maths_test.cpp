/*
 * Checks the arithmetic from raw levels to drawn bars against real logarithms and worked tables.
 * Levels are linear with 65536 as full scale, and dbTables_init must run before they are turned
 * into decibels. The hold, rms and detector objects carry state from one update to the next, so
 * the order of their inputs matters.
 */
#include <gtest/gtest.h>

#include <cmath>

#include "libvisin/audio/audio_meters.h"
#include "libvisin/audio/level_bars.h"

namespace mv {

static u32 level(double dB) { return u32(65536 * std::pow(10, dB / 20)); }

TEST(LevelMaths, TheDecibelTableIsCloseToTheLogarithm) {
    dbTables_init();
    for (u32 v = 1; v < 65536; ++v) {
        const double tolerance = v < 512 ? 0.01 : v < 2048 ? 1 : 0.5;  // squaring loses bits
        ASSERT_NEAR(dbOfLevel(v) / 256.0, 20 * std::log10(v / 65536.0), tolerance) << v;
    }
    // Zero has no logarithm and gets a fixed value below that of any other level.
    EXPECT_EQ(dbOfLevel(0), -65535);
    EXPECT_EQ(dbFromLinear(0), -49320);
    EXPECT_EQ(dbOfLevel(1), -24659);
    EXPECT_EQ(dbOfLevel(65535), dbOfLevel(32767) + 1540);
    // Levels past full scale are capped. 92680 is 65536 times the root of 2, where the rms of a
    // full-scale signal settles.
    EXPECT_EQ(dbOfLevel(92680), dbOfLevel(65535));
    EXPECT_NEAR(dbFromLinear(~0u), 0, 2);
}

TEST(LevelMaths, BarsAndMarksStandWhereTheirScaleSays) {
    // The bars start out as 7, so a mark that still reads 7 was never written. Type 5 leaves the
    // marks alone in this way but clears the bars.
    const double kept = 7 / 65535.0;
    const struct {
        u32 source, type, ppm;
        s32 warn, error;
        double rms, peak;  // dB
        double a, b, errorMark, warnMark;
    } cases[] = {
        {2, 6, 1, -20, -6, -30, -20, 0.5, 2 / 3.0, 0.9, 2 / 3.0},
        {2, 2, 1, -20, -6, -30, -20, 0.5, 0, 0.9, 2 / 3.0},
        {2, 0, 1, -20, -6, -30, -20, 2 / 3.0, 0, 0.9, 2 / 3.0},
        {2, 5, 1, -20, -6, -30, -20, 0, 0, kept, kept},
        {2, 6, 1, -60, 0, -200, 3, 0, 1, 1, 0},
        {2, 6, 1, INT32_MIN, INT32_MAX, -61, -61, 0, 0, 1, 0},
        {2, 6, 2, -18, -12, -18, -10, 0.5, 5 / 6.0, 0.75,
         0.5},  // the reference is mark 4, and 8 dB are two more
        {1, 6, 0, 4, 16, -28, -28, 21 / 31.0, 41 / 61.0, 57 / 61.0, 41 / 61.0},
        {2, 6, 3, -20, -6, -30, -10, 0, 1, 1, 0},  // a scale of no length
    };
    dbTables_init();
    for (const auto& c : cases) {
        SCOPED_TRACE(&c - cases);
        const LevelBarStyle style = {c.source, {c.warn, c.error, 0, c.type, c.ppm}};
        audio_scale_t scale = {};
        LevelBars bars = {7, 7, 7, 7};
        // The scale is filled here and read by computeLevelBars, so this call has to come first.
        getScaleMarks(style, scale);
        computeLevelBars(style, scale, level(c.rms), level(c.peak), bars);
        EXPECT_NEAR(bars.barA, c.a * 65535, c.a ? 300 : 0);
        EXPECT_NEAR(bars.barB, c.b * 65535, c.b ? 300 : 0);
        EXPECT_NEAR(bars.errorMark, c.errorMark * 65535, 1);
        EXPECT_NEAR(bars.warnMark, c.warnMark * 65535, 1);
    }
}

TEST(LevelMaths, PhaseBars) {
    // Type 0 shares the ratio out by level: 256 is half of 65535, and 300 to 100 splits that into
    // 24575 and 8191. Silence on both sides and the ratio ~0u give zeros.
    const struct {
        u32 type, ratio, left, right;
        u16 first, second;
    } cases[] = {
        {0, 256, 300, 100, 24575, 8191}, {0, 2000, 300, 0, 65535, 0},   {0, 256, 0, 0, 0, 0},
        {0, ~0u, 300, 100, 0, 0},        {1, 0, 0, 0, 0xFF01, 65535},   {1, 255, 0, 0, 0xFF01, 255},
        {1, 256, 0, 0, 0, 0xFF01},       {1, 512, 0, 0, 32767, 0xFF01}, {1, ~0u, 0, 0, 1, 65535},
        {2, 256, 300, 100, 0, 0},
    };
    for (const auto& c : cases) {
        u16 values[2] = {7, 7};
        computePhaseBars(c.type, c.ratio, c.left, c.right, values);
        EXPECT_EQ(std::pair(values[0], values[1]), std::pair(c.first, c.second)) << "row " << &c - cases;
    }
}

TEST(LevelMaths, APeakJumpsUpAndFallsOff) {
    // Under a lower input the level falls to 125/128 of itself, from 25600 to 25000 to 24414; a
    // higher input replaces it at once.
    levelHold hold;
    for (const auto& [input, shown] :
         {std::pair{25600u, 25600u}, {0, 25000}, {0, 24414}, {65535, 65535}, {9, 63999}}) {
        hold.current = input << 16;
        hold.update();
        EXPECT_EQ(hold.level, shown);
    }
    EXPECT_EQ(hold.maximum, 65535u);
}

TEST(LevelMaths, TheRmsSettlesAtThePeakOfASine) {
    for (const auto& [rms, settled] : {std::pair{10'000u, 14'142}, {65'536, 92'680}}) {
        statusBlock20 block;
        for (int i = 0; i < 100; ++i) block.update(u64(rms) * rms * 1920, 1920);
        EXPECT_NEAR(block.value, settled, 1);
        // A block without samples must leave the value alone, whereas one silent block brings it
        // down to 13/16.
        block.update(0, 0);
        EXPECT_NEAR(block.value, settled, 1);
        block.update(0, 1920);
        EXPECT_NEAR(block.value, settled * 13 / 16, 1);
        EXPECT_NEAR(block.maximum, settled, 1);
    }
}

TEST(LevelMaths, ADetectorCountsItsOnsetAndItsHold) {
    // An onset of 2 takes a third loud update in a row: the two at positions 4 and 5 are ignored,
    // and the run from 7 counts at 9. Likewise the two quiet ones at 10 and 11 do not end it.
    levelDetector d = {.holdPeriods = 2, .onsetPeriods = 2};
    std::string seen;
    for (const char c : std::string("....##.###..###.")) {
        levelMeterUpdate(d, c == '#', 1);
        seen += d.active ? '#' : '.';
    }
    EXPECT_EQ(seen, "##.......#######");

    for (const auto& [ms, onset, hold] :
         {std::array{16u, 6u, 99u}, {17, 12, 106}, {37, 24, 231}, {60'000, 24, 374'812}}) {
        levelMeterSetTimes(d, ms, 8);
        EXPECT_EQ(std::pair(d.onsetPeriods, d.holdPeriods), std::pair(onset, hold));
    }
}

}  // namespace mv
