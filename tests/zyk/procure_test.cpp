/*
 * Tests waiting for one of several objects at once. An object's count is the number of signals
 * pending or, when negative, the number of threads waiting. procure() takes a pending signal or
 * blocks, and returns the index in the set of the object that ended the wait. A signal goes to the
 * thread that has waited longest, which then leaves the queues of its other objects too. The
 * waiters log their names with that index, so the log shows both order and result.
 */
#include "zyk/procure.h"

#include "tests/support/card_test.h"
#include "tests/support/threads.h"

namespace mv {
namespace {

class ProcureTest : public CardTest {
  protected:
    static void init() {
        for (procure_object& o : objects) procure_object_init(&o, 0);
    }
    static int wait(std::vector<procure_object*> set) {
        return procure(int(set.size()), set.data(), "p:test");
    }
    // A thread that waits once and leaves the index in the log, after its name.
    static kthread_t* waiter(char name, int prio, std::vector<procure_object*> set) {
        // The set is copied into the thread's function, so the caller's list may go away while the
        // thread waits.
        return start_thread("waiter", prio, [=] { log += name + std::to_string(wait(set)); });
    }

    // One more than a single wait accepts, for the test that goes over the limit.
    static inline procure_object objects[33];
    static inline procure_object &a = objects[0], &b = objects[1];
    static inline std::string log;
};

TEST_F(ProcureTest, TakesPendingSignalsInTheOrderOfTheSet) {
    run([] {
        init();
        procure_object* both[] = {&a, nullptr, &b};
        // Null entries are skipped, so a gets one signal here and b, with the call below, two.
        procure_signal(3, both, 0);
        procure_signal_one(&b);
        // A null entry still counts for the index, so a is number 1. The next wait finds a used up
        // and takes b, also number 1.
        EXPECT_EQ(wait({nullptr, &a, &b}), 1);
        EXPECT_EQ(wait({&a, &b}), 1);
        EXPECT_EQ(b.count, 1);
        EXPECT_EQ(wait({&b}), 0);
        EXPECT_EQ(a.count, 0);
        EXPECT_EQ(b.count, 0);
    });
}

TEST_F(ProcureTest, OneSignalEndsAWaitForSeveral) {
    run([] {
        init();
        const kthread_t* t = waiter('x', 10, {&a, nullptr, &b});
        EXPECT_EQ(t->state, KTHREAD_BLOCKED);
        EXPECT_STREQ(t->reason, "p:test");
        EXPECT_EQ(a.count, -1);
        // A waiting thread counts on each object of its set, and one signal to b takes it off
        // both.
        EXPECT_EQ(b.count, -1);
        procure_signal_one(&b);
        EXPECT_EQ(log, "x2");
        EXPECT_EQ(a.count, 0);
        EXPECT_EQ(b.count, 0);
        EXPECT_TRUE(DLLIST_empty(&a.waiters));
    });
}

TEST_F(ProcureTest, WakesTheOldestWaiterWhateverItsPriority) {
    run([] {
        init();
        waiter('x', 20, {&a});
        // More urgent than x but second in line, and it reports 1 because a is the second object
        // of its set.
        waiter('y', 10, {&b, &a});
        waiter('z', 15, {&a});
        EXPECT_EQ(a.count, -3);
        for (const char* expected : {"x0", "x0y1", "x0y1z0"}) {
            procure_signal_one(&a);
            EXPECT_EQ(log, expected);
        }
        EXPECT_EQ(b.count, 0);
    });
}

TEST_F(ProcureTest, SwitchesOnlyToAMoreUrgentThreadAndOnlyWhenAsked) {
    run([] {
        init();
        waiter('x', 10, {&a});
        // With 0 the waiter is made ready but not switched to, although it is more urgent.
        procure_signal_one(&a, 0);
        EXPECT_EQ(log, "");
        procure_signal_one(&a, 1);  // stays pending, and x runs
        EXPECT_EQ(log, "x0");
        EXPECT_EQ(a.count, 1);

        kthread_t* less_urgent = waiter('y', 25, {&b});
        // At 26 the test is less urgent than y, so the next tick lets y run until it waits. Going
        // back to 21 makes y the less urgent one again.
        kthread_lower_priority(26);
        spin_us(2000);  // until the next tick: y starts and waits
        kthread_raise_priority(21);
        EXPECT_EQ(b.count, -1);
        // Asks for a switch, but y at 25 has to wait until the test blocks in the join.
        procure_signal_one(&b, 1);
        EXPECT_EQ(log, "x0");
        kthread_join(less_urgent);
        EXPECT_EQ(log, "x0y0");
    });
}

TEST_F(ProcureTest, AKilledThreadNoLongerWaits) {
    run([] {
        clear_console();
        init();
        kthread_t* victim = waiter('x', 10, {&a, &b});
        waiter('y', 10, {&a});
        kthread_kill(victim);
        // Of the two waiters on a, only y is left.
        EXPECT_EQ(a.count, -1);
        EXPECT_EQ(b.count, 0);
        EXPECT_TRUE(DLLIST_empty(&b.waiters));
        procure_signal_one(&a);
        EXPECT_EQ(log, "y0");
        EXPECT_EQ(console(), "");
    });
}

TEST_F(ProcureTest, ASignalToAThreadKilledBeforeItRunsIsTheNextWaiters) {
    run([] {
        init();
        kthread_t* victim = waiter('x', 10, {&b, &a});
        waiter('y', 10, {&a});
        // The signal is already x's, though x hasn't run. Killing x has to pass it on to y, not
        // drop it or leave it pending in a.
        procure_signal_one(&a, 0);
        kthread_kill(victim);
        EXPECT_EQ(log, "y0");
        EXPECT_EQ(a.count, 0);
        EXPECT_EQ(b.count, 0);
    });
}

TEST_F(ProcureTest, WaitsOnThirtyTwoObjects) {
    run([] {
        init();
        std::vector<procure_object*> all;
        for (int i = 0; i < 32; ++i) all.push_back(&objects[i]);
        waiter('x', 10, all);
        // The last of 32 objects, so the highest index a wait can return is 31.
        procure_signal_one(&objects[31]);
        EXPECT_EQ(log, "x31");
    });
}

TEST_F(ProcureTest, RefusesMoreObjects) {
    expect_panic("abort", [] {
        init();
        std::vector<procure_object*> all;
        for (procure_object& o : objects) all.push_back(&o);
        // All 33 objects, one too many.
        wait(all);
    });
    EXPECT_TRUE(printed("assertion \"n >= 1 && n <= MAX_OBJECTS\" failed")) << console();
}

}  // namespace
}  // namespace mv
