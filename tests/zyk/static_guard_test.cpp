/*
 * Two threads ask for the same function-local static, whose slow constructor counts its runs in a
 * shared counter, and both must get the count 1. One test lets the second thread arrive during the
 * construction; the other moves the point of interruption through the guard, branch by branch.
 */
#include <utility>

#include "tests/support/card_test.h"
#include "tests/support/hold_up.h"
#include "tests/support/threads.h"
#include "zyk/clock.h"

namespace mv {

using StaticGuardTest = CardTest;

static int built;
template <int N>
static int value_of_slow_object() {
    static const struct slow_object {
        int value;
        slow_object() {
            sleep_ms(3);
            value = ++built;
        }
    } object;
    return object.value;
}

TEST_F(StaticGuardTest, AThreadWaitsForTheObjectThatAnotherBuilds) {
    run([] {
        start_thread("less urgent", 22, [] { EXPECT_EQ(value_of_slow_object<0>(), 1); });
        sleep_ms(1);
        EXPECT_EQ(value_of_slow_object<0>(), 1);
        EXPECT_EQ(built, 1);
    });
}

// The less urgent thread loses the processor at the Nth branch of the guard.
template <int N>
static void build_in_two_threads() {
    built = 0;
    // The count passes zero once: with N = 2 the calls answer false, false, true and then false
    // again.
    hold_up("less urgent", 2, [branches = N]() mutable { return branches-- == 0; });
    start_thread("less urgent", 22, [] { EXPECT_EQ(value_of_slow_object<N>(), 1) << N; });
    sleep_ms(1);
    EXPECT_EQ(value_of_slow_object<N>(), 1) << N;
    sleep_ms(10);
}

TEST_F(StaticGuardTest, OneThreadBuildsAnObjectWhereverAnotherOvertakesIt) {
    run([] {
        [&]<int... N>(std::integer_sequence<int, N...>) { (build_in_two_threads<N>(), ...); }
        (std::make_integer_sequence<int, 12>());
    });
}

}  // namespace mv
