/*
 * Steps animation curves through time and compares their values, then checks the millisecond clock
 * far beyond 32 bits. A curve is reset, given a period and a mode, and then moved on by
 * anim_curve_advance() and read by anim_curve_value().
 */
#include "lib/util/geometry/anim_curve.h"

#include "board/processor/clock.h"
#include "tests/support/card_test.h"

namespace mv {
namespace {

TEST(AnimCurve, EachModeOverTwoPeriods) {
    const struct {
        int mode;
        float values[8];  // at each quarter of a period
    } cases[] = {
        {AnimCurve::STEP, {10, 10, 20, 20, 10, 10, 20, 20}},
        {AnimCurve::RAMP, {10, 12.5, 15, 17.5, 10, 12.5, 15, 17.5}},
        {AnimCurve::TRIANGLE, {10, 12.5, 15, 17.5, 20, 17.5, 15, 12.5}},
        {AnimCurve::COSINE, {10, 15, 20, 15, 10, 15, 20, 15}},
        {7, {}},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.mode);
        AnimCurve curve, leap;
        anim_curve_reset(&curve);
        // With a period of 4, an advance of 1 is a quarter. The triangle rises through one period
        // and falls through the next, so it repeats after eight steps, while the other shapes
        // repeat after four. Mode 7 is unknown and gives 0, not the start value.
        anim_curve_set_period(&curve, 4);
        curve.mode = c.mode;
        curve.start = 10;
        curve.end = 20;
        // Copied before the first step, so that the leap also begins at phase 0.
        leap = curve;
        for (float value : c.values) {
            EXPECT_NEAR(anim_curve_value(&curve), value, 1e-4);
            anim_curve_advance(&curve, 1);
        }
        // That is 1,000,001 periods and a quarter. The number of whole periods is odd, so the
        // triangle must be falling, at 17.5 as in values[5].
        anim_curve_advance(&leap, 4e6 + 5);  // many periods at once
        EXPECT_NEAR(anim_curve_value(&leap), c.values[5], 1e-4);
    }
}

TEST(AnimCurve, StandsStillWithoutAPeriod) {
    AnimCurve curve;
    anim_curve_reset(&curve);
    anim_curve_set_period(&curve, 0);
    for (int mode : {AnimCurve::STEP, AnimCurve::RAMP, AnimCurve::TRIANGLE, AnimCurve::COSINE}) {
        curve.mode = mode;
        anim_curve_advance(&curve, 1);
        EXPECT_EQ(anim_curve_value(&curve), curve.start);
    }
}

using TimebaseMs = CardTest;

TEST_F(TimebaseMs, CountsForYears) {
    card.time_limit = 0;
    end_of_boot([] {
        // The last value is about 95 years.
        for (u64 ms : {42'949ull, 42'950ull, 46'116'860'185ull, 3'000'000'000'000ull}) {
            board::clock_now = ms * board::TICKS_PER_MS;
            EXPECT_EQ(timebase_ms(), ms);
        }
    });
}

}  // namespace
}  // namespace mv
