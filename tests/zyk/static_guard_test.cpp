#include "tests/support/card_test.h"
#include "tests/support/threads.h"
#include "zyk/clock.h"

namespace mv {

using StaticGuardTest = CardTest;

static int built;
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
        start_thread("less urgent", 22, [] { EXPECT_EQ(value_of_slow_object(), 1); });
        sleep_ms(1);
        EXPECT_EQ(value_of_slow_object(), 1);
        EXPECT_EQ(built, 1);
    });
}

}  // namespace mv
