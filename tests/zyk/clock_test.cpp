/*
 * Checks sleeping, unit conversion and the queue of timeouts that the millisecond tick serves. A
 * timeout_t is armed by a timeout_at or timeout_in call, fires at the first tick from its expiry
 * on, and leaves the queue for good through timeout_complete, which waits for it, or
 * timeout_cancel. Except where a test sets another frequency, the figures count on 100 time base
 * ticks per microsecond, so 100'000 per tick of the clock. The misuse tests break the order of
 * calls and expect a particular assertion.
 */
#include "zyk/clock.h"

#include <cstring>

#include "tests/support/card_test.h"
#include "tests/support/threads.h"
#include "zyk/critical.h"
#include "zyk/timebase.h"

namespace mv {
namespace {

class ClockTest : public CardTest {
  protected:
    static inline timeout_t first, second, third;
};

TEST_F(ClockTest, SleepsToTheTickAfter) {
    run([] {
        struct {
            void (*sleep)(u64);
            u64 count, us;
        } const sleeps[] = {{sleep_ms, 0, 0},
                            {sleep_ms, 5, 5000},
                            {sleep_us, 1500, 1500},
                            {sleep_ticks, 250'000, 2500},
                            {sleep_s, 3, 3'000'000}};
        for (const auto& s : sleeps) {
            const u64 start = uptime_us();
            s.sleep(s.count);
            EXPECT_GE(uptime_us() - start, s.us);
            // A sleep ends on a tick and may overrun by a whole millisecond, even a sleep of 0;
            // the other 10 us are for the calls themselves.
            EXPECT_LE(uptime_us() - start, s.us + 1010);
        }
    });
}

TEST_F(ClockTest, ConvertsUnitsAtAnOddFrequency) {
    run([] {
        // No unit is a whole number of ticks but the second: 66.67 per microsecond count as 67, so
        // 10'000'000'000 us become 670'000'000'000 ticks. Counts beyond 32 bits would also reveal
        // a shortened argument.
        constexpr u32 HZ = 66'666'667;
        clock_init(HZ);
        EXPECT_EQ(timebase_frequency(), HZ);
        struct {
            void (*arm)(timeout_t*, u64);
            u64 count, ticks;
        } const units[] = {{timeout_at, 7, 7},
                           {timeout_at_us, 10'000'000'000, 670'000'000'000},
                           {timeout_at_ms, 10'000'000'000, 666'670'000'000'000},
                           {timeout_at_s, 10'000'000'000, 666'666'670'000'000'000}};
        for (const auto& u : units) {
            u.arm(&first, u.count);
            EXPECT_EQ(first.expiry, u.ticks);
            // A record that is still linked fails an assertion when armed, so each round unlinks
            // it.
            timeout_cancel(&first);
        }
        struct {
            void (*arm)(timeout_t*, u64);
            u64 ticks;
        } const from_now[] = {{timeout_in, 3},
                              {timeout_in_us, 3 * 67},
                              {timeout_in_ms, 3 * 66'667},
                              {timeout_in_s, 3 * u64(HZ)},
                              {[](timeout_t* t, u64 n) { timeout_in_hz(t, u32(n)); }, HZ / 3}};
        for (const auto& u : from_now) {
            const u64 now = tb_now();
            u.arm(&first, 3);
            EXPECT_GE(first.expiry, now + u.ticks);
            EXPECT_LE(first.expiry, now + u.ticks + 100);
            timeout_cancel(&first);
        }
        EXPECT_EQ(ns_to_ticks(150), 10u);
        // Ten ticks last a little less than 150 ns; cutting off the fraction would give 149.
        EXPECT_EQ(ticks_to_ns(10), 150u);
        EXPECT_EQ(uptime_s(), tb_now() / HZ);
    });
}

TEST_F(ClockTest, MeasuresPastAndFuture) {
    run([] {
        // Takes the time base beyond 1'000'000, so that the subtractions below do not wrap around
        // zero.
        sleep_ms(100);
        const u64 now = tb_now();
        EXPECT_EQ(tb_remaining_ms(now - 1'000'000), -10);
        EXPECT_EQ(tb_remaining_us(now - 1'000'000), -10'000);
        // 1'000'000 ticks are 10 ms. The extra 1'000 cover the time spent since `now` was read,
        // which could otherwise turn the result into 9.
        EXPECT_EQ(tb_remaining_ms(now + 1'001'000), 10);
        EXPECT_EQ(tb_elapsed_ms(now - 1'000'000), 10);
        EXPECT_EQ(tb_elapsed_us(now - 1'000'000), 10'000);
        EXPECT_EQ(tb_elapsed_ms(now + 1'001'000), -10);

        const u64 start = uptime_us();
        delay_iterations(10'000'000);
        const u64 took = uptime_us() - start;
        EXPECT_GE(took, 12'500u);
        EXPECT_LT(took, 13'000u);
    });
}

TEST_F(ClockTest, FiresInOrderOfExpiryThenOfArming) {
    run([] {
        static std::string order;  // who woke, and on which tick
        sleep_ms(0);
        const u64 start = tb_now();  // just after a tick
        auto waiter = [&](const char* name, u64 expiry) {
            // Priority 10 is more urgent than the test's own thread, so each waiter arms its
            // timeout and blocks before the next one starts. The values are copied because the
            // thread outlives this call.
            start_thread(name, 10, [=] {
                timeout_t limit;
                timeout_at(&limit, expiry);
                timeout_complete(&limit);
                // Rounds to the nearest tick: waking just after 300'000 gives 3. Expiries of
                // 240'000 and 250'000 both wait for that tick, 350'000 for the fourth, and one
                // long past for the first.
                order += name + std::to_string((tb_now() - start + 50'000) / 100'000) + " ";
            });
        };
        waiter("b", start + 250'000);
        waiter("c", start + 250'000);
        waiter("d", start + 350'000);
        waiter("a", start + 240'000);
        waiter("past", 1);
        sleep_ms(5);
        EXPECT_EQ(order, "past1 a3 b3 c3 d4 ");
    });
}

TEST_F(ClockTest, CancelsWhateverTheTickHasDone) {
    run([] {
        timeout_in_ms(&first, 1);
        timeout_in_ms(&second, 3);
        timeout_in_ms(&third, 3);
        timeout_cancel(&second);  // behind the first pending one
        spin_us(2500);
        EXPECT_EQ(first.fired, 1u);
        timeout_cancel(&first);  // fired
        timeout_in_ms(&second, 2);
        EXPECT_EQ(third.fired, 0u);
        timeout_cancel(&third);  // the first pending one

        procure_object event;
        procure_object_init(&event, 1);
        procure_object* set[] = {&event, timeout_event(&second)};
        // The result is the position of the object obtained: this call takes the event's only
        // count, so the next has to wait for the timeout.
        EXPECT_EQ(procure(2, set, "p:event"), 0);
        EXPECT_EQ(procure(2, set, "p:event"), 1);
        timeout_complete(&second);
        EXPECT_EQ(second.fired, 1u);
        sleep_ms(1);
    });
}

TEST_F(ClockTest, CatchesUpAfterInterruptsWereOff) {
    run([] {
        sleep_ms(1);
        const u64 phase = tb_now() % 100'000;  // just after a tick
        timeout_in_ms(&first, 1);
        timeout_in_ms(&second, 2);
        {
            critical_section guard;
            spin_us(3300);
            EXPECT_EQ(first.fired, 0u);
        }
        EXPECT_EQ(first.fired, 1u);
        EXPECT_EQ(second.fired, 1u);
        timeout_complete(&first);
        timeout_complete(&second);
        for (int i = 0; i < 3; ++i) {
            sleep_ms(0);
            // Were the next tick counted from the late interrupt, 0.3 ms after a tick was due, the
            // phase would move by some 30'000; 500 leaves room for latency only.
            EXPECT_NEAR(double(tb_now() % 100'000), double(phase), 500);
        }
    });
}

TEST_F(ClockTest, ArmsARecordThatHoldsAnything) {
    run([] {
        timeout_in_ms(&first, 5);
        static timeout_t copy;
        // Every byte is the same, the check word included; only the address tells the copy from
        // the linked record.
        std::memcpy(&copy, &first, sizeof copy);
        timeout_in_ms(&copy, 1);  // a copy of a linked record is not linked
        timeout_cancel(&first);
        timeout_complete(&copy);
        std::memset(&first, 0xA5, sizeof first);
        timeout_in_ms(&first, 1);
        const u32 word = first.check;
        timeout_complete(&first);
        // Puts the word of a linked record into one that is not in the queue: arming must not take
        // the word alone as proof.
        first.check = word;  // left over, by chance
        timeout_in_ms(&first, 1);
        timeout_complete(&first);
    });
}

TEST_F(ClockTest, AKilledSleeperLeavesNoTimeout) {
    run([] {
        kthread_t* victim = start_thread("victim", 10, [] { sleep_ms(3); });
        const u32 stack = victim->stack;
        timeout_in_ms(&first, 4);
        kthread_kill(victim);
        const kthread_t* heir = start_thread("heir", 10, [] {
            char content[0x8000];
            // Fills the stack that the victim had. A timeout left there would be garbage when the
            // tick reaches it, which it would do before `first`. The asm keeps the compiler from
            // dropping the memset.
            std::memset(content, 0xA5, sizeof content);
            asm volatile("" ::"r"(content) : "memory");
        });
        EXPECT_EQ(heir->stack, stack);
        timeout_complete(&first);
    });
}

class ClockMisuseTest : public ClockTest {
  protected:
    // Expects the body to end in abort and the console to quote the expression, which tells the
    // intended assertion from the others in that source.
    void expect_assertion(const std::string& expression, Body body) {
        expect_panic("abort", body);
        EXPECT_TRUE(printed("assertion \"" + expression + "\" failed: file \"zyk/clock.cpp\"")) << console();
    }
};

TEST_F(ClockMisuseTest, ArmedTwice) {
    expect_assertion("!is_linked(tw)", [] {
        timeout_in_ms(&first, 1);
        timeout_in_ms(&first, 2);
    });
}
TEST_F(ClockMisuseTest, CompletedBeforeItFired) {
    expect_assertion("tw != tw_current", [] {
        timeout_in_ms(&first, 5);
        // Signalling by hand lets timeout_complete wake while the record is still waiting for its
        // tick.
        procure_signal_one(timeout_event(&first));
        timeout_complete(&first);
    });
}
TEST_F(ClockMisuseTest, CancelledWithoutBeingArmed) {
    expect_assertion("tw->check == linked_word(tw)", [] { timeout_cancel(&first); });
}
TEST_F(ClockMisuseTest, ZeroHertz) {
    expect_assertion("n > 0", [] { timeout_in_hz(&first, 0); });
}

}  // namespace
}  // namespace mv
