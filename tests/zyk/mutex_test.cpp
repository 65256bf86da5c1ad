/*
 * Tests the kernel's mutexes with threads of chosen priorities, where a lower number is more
 * urgent and the test's own thread has 21. A thread started with a more urgent priority runs at
 * once, until it blocks or ends; one with a less urgent priority runs only when the test sleeps or
 * waits, which is what the short sleeps are for. The threads append to a log, and its order shows
 * who got a mutex when. Other tests cover lent priorities, killed waiters, the panics on misuse
 * and the trace.
 */
#include "tests/support/card_test.h"
#include "tests/support/threads.h"
#include "zyk/clock.h"
#include "zyk/critical.h"
#include "zyk/kmutex.h"

namespace mv {
namespace {

class MutexTest : public CardTest {
  protected:
    // Starts a thread that logs its name once it holds the mutex and releases it on return. While
    // the test holds the mutex, the thread queues up as a waiter.
    static kthread_t* locker(char name, int prio) {
        return start_thread("locker", prio, [=] {
            mutex_guard guard(&mutex);
            log += name;
        });
    }

    static inline kmutex_t mutex;
    static inline std::string log;
};

TEST_F(MutexTest, GoesToTheMostUrgentWaiter) {
    run([] {
        mutex_init(&mutex);
        mutex_lock(&mutex);
        const kthread_t* first = locker('a', 20);
        locker('b', 10);
        locker('c', 10);
        EXPECT_EQ(log, "");
        char reason[64];
        // The reason a blocked thread gives names the mutex and its owner, here the test's thread.
        ksnprintf(reason, sizeof reason, "on %p for test", &mutex);
        EXPECT_STREQ(first->reason, reason);

        clear_console();
        {
            // Keeps the list of waiters from changing while it is walked.
            critical_section guard;
            DLLIST_dump(&mutex.waiters, mutex_describe_waiter);
        }
        EXPECT_TRUE(printed(") 10 [locker]\r\n")) << console();
        EXPECT_TRUE(printed(") 20 [locker]\r\n")) << console();

        mutex_unlock(&mutex);
        // Urgency decides first, then arrival: b and c, both 10, go before a, which came first
        // with 20. All three outrank the test, so they have finished when mutex_unlock returns.
        EXPECT_EQ(log, "bca");
        EXPECT_EQ(mutex.owner, nullptr);
        EXPECT_EQ(first->reason, nullptr);  // the text is gone with the wait
        locker('d', 10);
        EXPECT_EQ(log, "bcad");
    });
}

TEST_F(MutexTest, NobodyInBetweenHoldsUpTheOwnersOfWhatAnUrgentThreadWants) {
    run([] {
        static ready_mutex inner, outer;
        // At 26 it runs only while the test sleeps, so it is still spinning with inner held when
        // the others arrive.
        kthread_t* least = start_thread("least", 26, [] {
            mutex_guard guard(&inner);
            spin_us(5000);
            log += "least ";
        });
        sleep_ms(1);
        // Holds outer while it waits for inner, which makes a chain of two owners in front of the
        // urgent thread.
        start_thread("link", 24, [] {
            mutex_guard guard(&outer);
            mutex_guard next(&inner);
            log += "link ";
        });
        sleep_ms(1);
        start_thread("busy", 22, [] {
            spin_us(20'000);
            log += "busy ";
        });
        sleep_ms(1);
        // Waiting for outer has to lend priority 7 to link and, through it, to least. With 24
        // alone, least would stay behind busy at 22.
        start_thread("urgent", 7, [] {
            mutex_guard guard(&outer);
            log += "urgent ";
        });
        // The lent priority also outranks the test's 21, so the whole chain has finished before
        // start_thread returns, while busy hasn't.
        EXPECT_EQ(log, "least link urgent ");
        EXPECT_EQ(least->prio, 26);
        sleep_ms(50);
        EXPECT_EQ(log, "least link urgent busy ");
    });
}

TEST_F(MutexTest, AWaiterWithALentPriorityMovesUp) {
    run([] {
        static ready_mutex other;
        mutex_init(&mutex);
        mutex_lock(&mutex);
        // Queues for mutex at 20, so the locker at 15 goes ahead of it for now.
        start_thread("holder", 20, [] {
            mutex_guard guard(&other);
            mutex_guard next(&mutex);
            log += 'b';
        });
        locker('a', 15);
        // Lends 10 to holder, which puts it before a in the queue, and through holder to the
        // test's thread, which owns mutex.
        kthread_t* urgent = start_thread("urgent", 10, [] { mutex_guard guard(&other); });
        EXPECT_EQ(kthread_self()->prio, 10);
        kthread_kill(urgent);
        // With the lender dead, the most urgent waiter left is a, with 15.
        EXPECT_EQ(kthread_self()->prio, 15);
        start_thread("urgent", 10, [] { mutex_guard guard(&other); });
        mutex_unlock(&mutex);
        EXPECT_EQ(log, "ba");
        EXPECT_EQ(kthread_self()->prio, 21);
    });
}

TEST_F(MutexTest, PassesOverNobody) {
    run([] {
        mutex_init(&mutex);
        mutex_lock(&mutex);
        kthread_t* less_urgent = start_thread("heir", 25, [] {
            mutex_lock(&mutex);
            log += "heir ";
            mutex_unlock(&mutex);
        });
        sleep_ms(1);
        mutex_unlock(&mutex);
        // The unlock makes the waiter the owner before it has run, although the test is more
        // urgent.
        EXPECT_EQ(mutex.owner, less_urgent);
        // So the test has to wait here until the heir has logged and released the mutex.
        mutex_lock(&mutex);
        log += "test";
        EXPECT_EQ(log, "heir test");
    });
}

TEST_F(MutexTest, TellsWhatItDoesWhenAsked) {
    run([] {
        mutex_init(&mutex);
        mutex_lock(&mutex);
        // Outranks the test and blocks at once, which prints the first line; the unlock then
        // prints the second.
        start_thread("a name of 16 chs", 10, [] { mutex_lock_verbose(&mutex); });
        mutex_unlock_verbose(&mutex);
        char text[250];
        ksnprintf(text, sizeof text,
                  "kthread_obtain_internal: %p: about to block a name of 16 chs for test\r\n"
                  "kthread_release_internal: %p: switching ownership to a name of 16 chs from test\r",
                  &mutex, &mutex);
        EXPECT_TRUE(console().ends_with(text)) << console();
    });
}

TEST_F(MutexTest, AKilledThreadNoLongerWaits) {
    run([] {
        clear_console();
        mutex_init(&mutex);
        mutex_lock(&mutex);
        kthread_t* victim = locker('a', 10);
        locker('b', 15);
        // The victim is first in the queue, and the unlock must skip it without printing anything.
        kthread_kill(victim);
        mutex_unlock(&mutex);
        EXPECT_EQ(log, "b");
        EXPECT_EQ(console(), "");
    });
}

TEST_F(MutexTest, AnHeirKilledBeforeItRunsPassesTheMutexOn) {
    run([] {
        mutex_init(&mutex);
        mutex_lock(&mutex);
        // Both are less urgent than the test: the sleep lets them queue, and after the unlock
        // neither has run yet.
        kthread_t* heir = locker('a', 25);
        kthread_t* next = locker('b', 26);
        sleep_ms(1);
        mutex_unlock(&mutex);
        EXPECT_EQ(mutex.owner, heir);
        // Killing a thread that owns the mutex without having run gives it to the next waiter, and
        // after the last one to nobody.
        kthread_kill(heir);
        EXPECT_EQ(mutex.owner, next);
        kthread_kill(next);
        EXPECT_EQ(mutex.owner, nullptr);
        EXPECT_EQ(log, "");
    });
}

TEST_F(MutexTest, PanicsWhenLockedTwice) {
    expect_panic("kthread_obtain_internal: already owns mutex ", [] {
        mutex_init(&mutex);
        mutex_trace_mode(1);
        mutex_trace("taken for the first time");
        mutex_lock(&mutex);
        mutex_lock(&mutex);
    });
    // In mode 1 a trace line is kept and not shown, so it was the panic that printed it.
    EXPECT_TRUE(printed("[test]taken for the first time\r\n")) << console();
}

TEST_F(MutexTest, PanicsWhenTwoAreEverWaitedForInTheReverseOrder) {
    static ready_mutex first, second, third;
    expect_panic("and elsewhere in the reverse order", [] {
        // Both threads run to their end, so nothing is ever blocked. What remains is the order in
        // which they took the mutexes: first before second, and second before third.
        start_thread("one", 10, [] { const mutex_guard outer(&first), inner(&second); });
        start_thread("two", 10, [] { const mutex_guard outer(&second), inner(&third); });
        const mutex_guard outer(&third);
        EXPECT_TRUE(mutex_try_lock(&first));  // a mere try can't deadlock
        mutex_unlock(&first);
        log = "so far no panic";
        // Asking for first while holding third closes the circle through second, even though first
        // is free.
        mutex_lock(&first);
    });
    EXPECT_EQ(log, "so far no panic");
}

TEST_F(MutexTest, PanicsWhenSomebodyElseReleasesIt) {
    expect_panic("kthread_release_internal: doesn't own mutex ", [] {
        mutex_init(&mutex);
        mutex_lock(&mutex);
        start_thread("thief", 10, [] { mutex_unlock(&mutex); });
    });
}

TEST_F(MutexTest, TracesTheLastTenLines) {
    run([] {
        clear_console();
        mutex_trace("off");
        mutex_trace_mode(1);
        for (int i = 0; i < 12; ++i) mutex_trace("line %d", i);
        mutex_trace("a long line is cut at the width of the trace's ring, not later");
        EXPECT_EQ(console(), "");
        mutex_trace_dump();
        EXPECT_TRUE(console().starts_with("\n[test]line 3\r\n[test]line 4\r\n")) << console();
        // The long line keeps 49 characters, the thread's name in brackets included.
        EXPECT_TRUE(
            console().ends_with("[test]line 11\r\n[test]a long line is cut at the width of the trac\r"))
            << console();

        clear_console();
        // Mode 2 prints a line at once.
        mutex_trace_mode(2);
        mutex_trace("at once");
        EXPECT_TRUE(printed("[test]at once\r")) << console();
    });
}

}  // namespace
}  // namespace mv
