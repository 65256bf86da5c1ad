#include "lib/util/periodic_tasker.h"

#include "tests/support/card_test.h"
#include "tests/support/threads.h"
#include "zyk/clock.h"

namespace mv {
namespace {

// Writes down when it ran, to 10 ms, and a '!' for a triggered run.
struct Diary : PeriodicTasker {
    std::string text;
    u64 start = uptime_ms();

    Diary() : PeriodicTasker(500) {}
    int run(bool triggered) override {
        text += std::to_string((uptime_ms() - start) / 10 * 10) + (triggered ? "! " : " ");
        return 0;
    }
};

using PeriodicTaskerTest = CardTest;

TEST_F(PeriodicTaskerTest, RunsEachPeriodAndAfterATrigger) {
    run([] {
        Diary diary;
        start_thread("diary", 10, [&] {
            for (;;) diary.step();
        });
        sleep_ms(1100);
        diary.kick(50);
        sleep_ms(20);
        diary.kick(50);  // starts the delay again
        sleep_ms(600);
        diary.setPeriod(100);
        sleep_ms(700);
        EXPECT_EQ(diary.text, "500 1000 1170! 1670 2170 2270 2370 ");
    });
}

}  // namespace
}  // namespace mv
