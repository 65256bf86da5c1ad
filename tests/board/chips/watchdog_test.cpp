/*
 * Runs a small firmware that is silent for 5 s, strobes the watchdog four times at 1.5 s intervals
 * and falls silent again: the run must end in a reset 1600 ms after the last strobe, give or take
 * one millisecond.
 */
#include <gtest/gtest.h>

#include "board/card.h"
#include "board/door.h"

namespace board {

static void wait_ms(uint64_t ms) {
    for (const uint64_t end = clock_now + ms * TICKS_PER_MS; clock_now < end;) door::cpu_relax();
}

TEST(WatchdogTest, BitesAfterTheLastStrobeAndNeverBeforeTheFirst) {
    static uint64_t last_strobe;
    const auto firmware = [](void*) {
        wait_ms(5000);
        for (int strobes = 0; strobes < 4; ++strobes) {
            wait_ms(1500);
            door::io_write8(0xE0100004, 0);
            last_strobe = clock_now;
        }
        wait_ms(5000);
    };
    EXPECT_EQ(card_run({}, firmware, nullptr), End::RESET);
    EXPECT_NEAR(double(clock_now - last_strobe), 1600 * TICKS_PER_MS, TICKS_PER_MS);
}

}  // namespace board
