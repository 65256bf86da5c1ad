/*
 * Sets the time of day and reads it back through the second, microsecond and nanosecond calls. It
 * must go on with the uptime, hold more than 32 bits of seconds, and survive a later start of the
 * clock.
 */
#include "bsp/time/tod.h"

#include "bsp/board_support.h"
#include "tests/support/card_test.h"
#include "zyk/clock.h"

namespace mv {

class TimeOfDay : public CardTest {};

TEST_F(TimeOfDay, CountsOnFromWhatWasSet) {
    run([] {
        EXPECT_EQ(tod_seconds64(), uptime_s());  // until it is set

        ASSERT_EQ(tod_set({100, 500'000}), 0);
        tod_time t;
        ASSERT_EQ(tod_get(&t), 0);
        EXPECT_EQ(t.seconds, 100);
        EXPECT_NEAR(t.microseconds, 500'000, 10);

        // 100.5 s and 0.7 s make 101.2 s, so the whole seconds step to 101.
        sleep_ms(700);
        s32 seconds;
        EXPECT_EQ(tod_seconds(&seconds), 101);
        EXPECT_EQ(seconds, 101);

        // beyond 2038
        ASSERT_EQ(tod_set_ns({0x1'2345'6789, 999'000'000}), 0);
        tod_time_ns ns;
        ASSERT_EQ(tod_get_ns(&ns), 0);
        EXPECT_EQ(ns.seconds, 0x1'2345'6789u);
        // The tolerance of 10 microseconds covers the time between setting and reading.
        EXPECT_NEAR(ns.nanoseconds, 999'000'000, 10'000);
        u64 seconds64;
        EXPECT_EQ(tod_seconds64(&seconds64), 0x1'2345'6789u);
        EXPECT_EQ(seconds64, 0x1'2345'6789u);
    });
}

TEST_F(TimeOfDay, FitsAWordUntil2106) {
    const std::pair<u32, const char*> moments[] = {{1'254'477'600, "2009-10-02 10:00:00"},
                                                   {0x7FFFFFFF, "2038-01-19 03:14:07"},
                                                   {0x80000000, "2038-01-19 03:14:08"},
                                                   {0xFFFFFFFF, "2106-02-07 06:28:15"}};
    run([&] {
        for (const auto& [seconds, date] : moments) {
            // From 0x80000000 on the cast makes the seconds negative; they must still read back as
            // the unsigned number.
            tod_set({s32(seconds), 0});
            EXPECT_EQ(tod_seconds64(), seconds);
            clear_console();
            date_stamp_print("");
            EXPECT_EQ(lines(), date);
        }
    });
}

TEST_F(TimeOfDay, OutlivesTheKernelsStart) {
    const board::End end = end_of_boot([] {
        tod_set({1'254'477'600, 0});
        // Runs after the time was set and must not put it back to zero.
        clock_init(100'000'000);
        EXPECT_EQ(tod_seconds(), 1'254'477'600);
    });
    EXPECT_EQ(end, board::End::FINISHED);
}

}  // namespace mv
