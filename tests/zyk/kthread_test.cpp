/*
 * Checks the scheduler: who runs first, how equals share the processor, what a kill cleans up and
 * whether registers survive a switch. The test body runs as a thread of priority 21, and lower
 * numbers are more urgent, so the priority given to kthread_create decides whether a new thread
 * runs before that call returns.
 */
#include "zyk/kthread.h"

#include "tests/support/card_test.h"
#include "zyk/clock.h"
#include "zyk/kmutex.h"
#include "zyk/memory/pmem.h"

namespace mv {

// Threads write what they do into one text; its order is the schedule.
static std::string& story() {
    // Never destroyed, so a thread may still write to it at any time, even during exit.
    static auto* text = new std::string;
    return *text;
}
static u32 tell(void* word) {
    story() += static_cast<const char*>(word);
    return 7;
}

using KthreadTest = CardTest;

TEST_F(KthreadTest, RunsAMoreUrgentThreadBeforeItsCreationReturns) {
    run([] {
        static kthread_t urgent, later;
        kthread_create(&later, "later", 22, tell, const_cast<char*>("later "));
        kthread_create(&urgent, "urgent", 20, tell, const_cast<char*>("urgent "));
        story() += "creator ";
        // The creator must block here for `later` to run, as 22 is less urgent than its own 21.
        kthread_join(&later);
        kthread_join(&urgent);  // ended long ago: returns at once
        EXPECT_EQ(story(), "urgent creator later ");
        EXPECT_EQ(later.exit_value, 7u);
        EXPECT_EQ(later.state, KTHREAD_EXITED);
        EXPECT_EQ(kthread_self()->id, 1u);
        EXPECT_EQ(urgent.id, later.id + 1);
    });
}

TEST_F(KthreadTest, EqualsTakeTurnsEveryMillisecondAndNobodyLessUrgentRuns) {
    run([] {
        static bool stop = false;
        static u32 turns[3];
        auto spin = [](void* counter) -> u32 {
            while (!stop) {
                ++*static_cast<u32*>(counter);
                cpu_relax();
            }
            return 0;
        };
        static kthread_t threads[3];
        kthread_create(&threads[0], "one", 23, spin, &turns[0]);
        kthread_create(&threads[1], "other", 23, spin, &turns[1]);
        kthread_create(&threads[2], "lesser", 24, spin, &turns[2]);
        // The two threads of priority 23 share these 100 ms, about 50 ms or 50'000 rounds each.
        // The one at 24 gets its first turn when they have ended, and by then `stop` is set.
        sleep_ms(100);
        stop = true;
        EXPECT_NEAR(turns[0], 50'000, 3'000);  // rounds of 1 us
        EXPECT_NEAR(turns[1], 50'000, 3'000);
        EXPECT_EQ(turns[2], 0u);
        for (kthread_t& t : threads) kthread_join(&t);
        EXPECT_NEAR(double(threads[0].run_ticks), 50 * 100'000.0, 300'000);
    });
}

TEST_F(KthreadTest, AKilledThreadLeavesNothingBehind) {
    run([] {
        static procure_object event;
        static kmutex_t mutex;
        procure_object_init(&event, 0);
        mutex_init(&mutex);
        mutex_lock(&mutex);
        static kthread_t ready, waiting, locked, joiner, ended;
        auto sleeper = [](void*) -> u32 {
            procure_one(&event);
            return 0;
        };
        auto locker = [](void*) -> u32 {
            mutex_lock(&mutex);
            return 0;
        };
        auto join = [](void*) -> u32 {
            kthread_join(&waiting);
            return 0;
        };
        const u32 memory = pmem_available();
        kthread_create(&waiting, "waiting", 20, sleeper, nullptr);
        kthread_create(&locked, "locked", 20, locker, nullptr);
        kthread_create(&joiner, "joiner", 20, join, nullptr);
        // With priority 25 it stays in the ready queue until it is killed. It must not run at all,
        // because `tell` would then read a null word.
        kthread_create(&ready, "ready", 25, tell, nullptr);
        kthread_create(&ended, "ended", 20, tell, const_cast<char*>(""));
        // The joiner goes first: the end of `waiting` would wake it, and it would no longer be
        // killed while blocked.
        for (kthread_t* t : {&joiner, &waiting, &locked, &ready, &ended, &ended}) {  // the last one twice
            EXPECT_EQ(kthread_kill(t), 0);
            EXPECT_EQ(t->state, KTHREAD_KILLED);
        }
        EXPECT_EQ(pmem_available(), memory);
        EXPECT_EQ(event.count, 0);
        mutex_unlock(&mutex);  // to nobody
        // Had the killed `locked` stayed in the mutex's queue, the unlock could have made it the
        // owner.
        EXPECT_EQ(mutex.owner, nullptr);
        EXPECT_EQ(all_threads_tail, kthread_self());
        sleep_ms(2);  // the queues are whole
    });
}

TEST_F(KthreadTest, AStackPointerBelowTheStackPanics) {
    expect_panic("stack underflow", [] {
        // Moves the recorded stack up by 4 MB, so that the real stack pointer lies below it; the
        // switch in kthread_yield has to notice.
        kthread_self()->stack += 0x400000;
        kthread_yield();
    });
}

TEST_F(KthreadTest, RegistersSurviveSwitchesInsideInterrupts) {
    run([] {
        static bool stop = false;
        static kthread_t other;
        auto count = [](void*) -> u32 {
            double x = 1;
            while (!stop) {
                x = x * 1.0000001 + 1e-9;
                cpu_relax();
            }
            return u32(x);
        };
        kthread_create(&other, "other", 21, count, nullptr);
        double sum = 0;
        u64 mix = 1;
        for (int i = 1; i <= 20'000; ++i) {
            sum += 1.0 / i;
            mix = mix * 6364136223846793005u + i;
            // Makes the loop last long enough for ticks to interrupt it and switch to `other`,
            // which has the same priority and also uses floating point.
            cpu_relax();
        }
        stop = true;
        double expected = 0;
        u64 expected_mix = 1;
        for (int i = 1; i <= 20'000; ++i) {
            expected += 1.0 / i;
            expected_mix = expected_mix * 6364136223846793005u + i;
        }
        // Exact equality is right for doubles here, since both loops do the same operations in the
        // same order; a single damaged register would show.
        EXPECT_EQ(sum, expected);
        EXPECT_EQ(mix, expected_mix);
    });
}

}  // namespace mv
