#include "lib/util/poll_timer.h"

#include <gtest/gtest.h>

namespace mv {
namespace {

// One digit a tick: whether the timer has expired after it.
std::string run(PollTimer& timer, int ticks) {
    std::string result;
    while (ticks--) {
        tick_counter_advance();
        result += timer.expired() ? '1' : '0';
    }
    return result;
}

TEST(PollTimer, CountsTicksOnceOrAgainAndAgain) {
    PollTimer once(false), periodic(true);
    EXPECT_TRUE(once.expired());
    once.start(3);
    EXPECT_EQ(run(once, 6), "001111");
    periodic.start(3);
    EXPECT_EQ(run(periodic, 7), "0010010");
}

}  // namespace
}  // namespace mv
