/*
 * Checks how sources of the interrupt controller are tied to threads. intr_establish gives a
 * source a vector and a thread of its own, masked until intr_enable; mpic_pulse then raises the
 * source and its handler runs in that thread, at the thread's priority. Lower numbers are more
 * urgent, and the test's own thread has 21. Handlers and test bodies share the counter `taken`,
 * which each test expects to start at 0.
 */
#include "zyk/interrupts/extintr_pic.h"

#include "board/chips/mpic.h"
#include "tests/support/card_test.h"
#include "tests/support/threads.h"
#include "zyk/clock.h"
#include "zyk/critical.h"
#include "zyk/kthread.h"

namespace mv {

enum { I2C = 47, MSG0 = 68 };
constexpr u32 I2C_VPR = 0xE0040000 + 0x10200 + 0x20 * (I2C - 20);

using InterruptTest = CardTest;

static int taken;

TEST_F(InterruptTest, ASourceRunsItsOwnThreadAndWaitsForItsHandler) {
    run([] {
        const int first = intr_establish(
            I2C, 13,
            [](void*) {
                ++taken;
                // Each run leaves one more request pending. The third disables the source with its
                // request still waiting, so enabling it again brings the count to 4 without
                // another pulse.
                board::mpic_pulse(I2C);  // again, while this handler runs
                sleep_ms(5);
                if (taken == 3) intr_disable(0);
            },
            nullptr);
        const int second = intr_establish(
            MSG0, 10, [](void*) {}, nullptr);
        EXPECT_EQ(first, 0);
        EXPECT_EQ(second, 1);
        EXPECT_EQ(std::string(all_threads_tail->name), "msg0");
        EXPECT_EQ(all_threads_tail->state, KTHREAD_ALLOCATED);

        board::mpic_pulse(I2C);
        spin_us(10);
        EXPECT_EQ(taken, 0) << "taken while masked";
        intr_enable(first);
        EXPECT_EQ(taken, 1);
        // Shorter than the 5 ms that the handler sleeps, so the first run is still under way.
        spin_us(3'000);
        EXPECT_EQ(taken, 1) << "taken again before its handler returned";
        sleep_ms(30);
        EXPECT_EQ(taken, 3) << "disabled by its own handler";
        intr_enable(first);
        EXPECT_EQ(taken, 4);
    });
}

TEST_F(InterruptTest, OnlyMoreUrgentSourcesInterruptAThread) {
    run([] {
        static std::string order;
        const int lesser = intr_establish(
            I2C, 12, [](void*) { order += "12 "; }, nullptr);
        const int urgent = intr_establish(
            MSG0, 5, [](void*) { order += "5 "; }, nullptr);
        intr_enable(lesser);
        intr_enable(urgent);
        static kthread_t busy;
        kthread_create(
            &busy, "busy", 10,
            [](void*) -> u32 {
                board::mpic_pulse(I2C);
                board::mpic_pulse(MSG0);
                // Gives both requests time to arrive. Priority 5 interrupts this thread of
                // priority 10 at once, while 12 waits for its end although it was raised first.
                spin_us(100);
                order += "thread ";
                return 0;
            },
            nullptr);
        EXPECT_EQ(order, "5 thread 12 ");
    });
}

TEST_F(InterruptTest, AThreadHoldsSourcesOffByItsPriority) {
    run([] {
        intr_enable(intr_establish(
            I2C, 12, [](void*) { ++taken; }, nullptr));
        EXPECT_EQ(kthread_raise_priority(12), 21);
        // 13 is less urgent than the current 12, so nothing changes, as the 12 returned further
        // down confirms. A source of equal priority 12 is held off as well.
        EXPECT_EQ(kthread_raise_priority(13), 12);
        board::mpic_pulse(I2C);
        spin_us(100);
        EXPECT_EQ(taken, 0);
        EXPECT_EQ(kthread_lower_priority(21), 12);
        // The pending handler has run by the time the priority is lowered and the call returns.
        EXPECT_EQ(taken, 1);
    });
}

TEST_F(InterruptTest, TheSenseBitsOfEachMode) {
    run([] {
        const u32 sense[] = {0x00C00000, 0x00400000, 0x00C00000, 0x00400000, 0x00C00000, 0x00C00000};
        for (int mode = 0; mode < 6; ++mode) {
            const int vector = intr_establish_mode(
                I2C, 13, mode, [](void*) {}, nullptr);
            // The top bit is the mask, still set because the source was never enabled. Thread
            // priority 13 appears as 2 in the field from bit 16, and the vector fills the low
            // bits.
            EXPECT_EQ(io_read32(I2C_VPR), 0x80000000 | sense[mode] | 2 << 16 | vector) << mode;
        }
    });
}

TEST_F(InterruptTest, AFreedVectorIsUsedAgainWithItsThread) {
    run([] {
        const int vector = intr_establish(
            I2C, 13, [](void*) {}, nullptr);
        kthread_t* thread = all_threads_tail;
        intr_disestablish(vector);
        // Takes the other N_VECTORS - 1 vectors, which leaves the freed one as the only choice for
        // the next call.
        for (int i = 1; i < N_VECTORS; ++i)
            intr_establish(
                I2C, 13, [](void*) {}, nullptr);
        EXPECT_EQ(intr_establish(
                      MSG0, 10, [](void*) { ++taken; }, nullptr),
                  vector);
        EXPECT_EQ(std::string(thread->name), "msg0");
        int listed = 0;
        for (kthread_t* t = all_threads_head; t; t = t->next) listed += t == thread;
        // Reusing the thread must not link it into the list of threads a second time.
        EXPECT_EQ(listed, 1);
        intr_enable(vector);
        board::mpic_pulse(MSG0);
        spin_us(10);
        EXPECT_EQ(taken, 1);
    });
}

TEST_F(InterruptTest, ASourceDetachedWhileInServiceIsLeftAlone) {
    run([] {
        static int vector;
        vector = intr_establish(
            I2C, 13, [](void*) { ++taken; }, nullptr);
        intr_enable(vector);
        start_thread("detacher", 5, [] {
            sleep_ms(1);
            intr_disestablish(vector);
        });
        {
            critical_section guard;  // when it ends, the source's thread starts and the detacher overtakes it
            board::mpic_pulse(I2C);
            // Long enough for the detacher's 1 ms to run out while interrupts are off, so both
            // threads become ready when the guard ends.
            spin_us(3'000);
        }
        EXPECT_EQ(taken, 0) << "a handler ran that its driver had withdrawn";
        EXPECT_NE(io_read32(I2C_VPR) & 0x80000000, 0u);
    });
}

TEST_F(InterruptTest, AKilledThreadLeavesItsSourceMasked) {
    run([] {
        intr_enable(intr_establish(
            I2C, 13, [](void*) { ++taken; }, nullptr));
        kthread_kill(all_threads_tail);
        board::mpic_pulse(I2C);
        spin_us(10);
        EXPECT_EQ(taken, 0);
        // The source was enabled before, so killing its thread must have set the mask bit again.
        EXPECT_NE(io_read32(I2C_VPR) & 0x80000000, 0u);
    });
}

TEST_F(InterruptTest, NoFreeVectorPanics) {
    expect_panic("intr_establish: no free vector", [] {
        // Never frees a vector, so only the panic ends the loop.
        for (;;)
            intr_establish(
                I2C, 13, [](void*) {}, nullptr);
    });
}

TEST_F(InterruptTest, AnUnknownSourcePanics) {
    expect_panic("abort", [] {
        intr_establish(
            N_IRQ, 13, [](void*) {}, nullptr);
    });
    EXPECT_TRUE(printed("irq < N_IRQ")) << console();
}

}  // namespace mv
