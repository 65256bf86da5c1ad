/*
 * Checks the limits that stop a test of the virtual card: one card for a process, an alarm of the
 * host for calls that never return, and the card's own time limit. The first two end the process,
 * so they are tried in the child of a death test.
 */
#include "tests/support/card_test.h"

#include <unistd.h>

#include <csignal>

#include "board/processor/bus.h"
#include "zyk/clock.h"

namespace mv {

using CardDeathTest = CardTest;

TEST_F(CardDeathTest, AProcessHasOneCard) {
    run([] {});
    EXPECT_DEATH(run([] {}), "This process has had its card");
}

TEST_F(CardDeathTest, ADoorCallThatNeverReturnsEndsTheTest) {
    struct : board::Device {
        uint64_t read(uint64_t, unsigned) override {
            // Raises the alarm's signal at once, which spares the test the real wait of more than
            // 30 s.
            std::raise(SIGALRM);  // the time is up
            for (;;) pause();
        }
        void write(uint64_t, unsigned, uint64_t) override {}
    } stuck;
    board::bus_attach(stuck, 0xE0200000, 4);
    EXPECT_GT(alarm(HANGS_AFTER_S), 30u) << "the fixture has set no limit";
    EXPECT_EXIT(run([] { io_read8(0xE0200000); }), testing::ExitedWithCode(1),
                "The test hangs.*total memory");
}

TEST_F(CardDeathTest, ABodyThatWaitsForEverUsesUpTheCardsTime) {
    card.time_limit = 5 * board::TICKS_PER_S;
    EXPECT_EQ(end_of([] { sleep_s(1'000); }), board::End::TIME_UP);
    EXPECT_EQ(board::clock_now, card.time_limit);
}

}  // namespace mv
