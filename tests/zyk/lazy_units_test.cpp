/*
 * Runs two threads that use the same floating-point and vector registers and checks that neither
 * sees the other's values. The first test looks only at the results. The second reads the save
 * areas in the kthread_t records to see when a save happens: a thread switch only turns MSR_FP
 * off, and the registers move when a different thread touches the unit.
 */
#include "tests/support/card_test.h"
#include "zyk/clock.h"
#include "zyk/kthread.h"

namespace mv {

using LazyUnitsTest = CardTest;

static kthread_t other;

TEST_F(LazyUnitsTest, EachThreadSeesItsOwnRegisters) {
    run([] {
        float_unit().f[31] = 0x1111;
        float_unit().fpscr = 0x2222;
        vector_unit().v[31] = {0x3333, 0x4444};
        vector_unit().vscr = {0, 0x5555};
        other.fp.f[31] = 0x6666;  // an area is loaded as found
        // Priority 20 is more urgent than the test thread's 21, so the new thread has run to its
        // end before kthread_create returns.
        kthread_create(
            &other, "other", 20,
            [](void*) -> u32 {
                EXPECT_EQ(float_unit().f[31], 0x6666u);
                float_unit().f[31] = 0;
                float_unit().fpscr = 0;
                vector_unit().v[31] = {0, 0};
                vector_unit().vscr = {0, 0};
                return 0;
            },
            nullptr);
        EXPECT_EQ(float_unit().f[31], 0x1111u);
        EXPECT_EQ(float_unit().fpscr, 0x2222u);
        EXPECT_EQ(vector_unit().v[31].high, 0x3333u);
        EXPECT_EQ(vector_unit().v[31].low, 0x4444u);
        EXPECT_EQ(vector_unit().vscr.low, 0x5555u);
    });
}

TEST_F(LazyUnitsTest, RegistersStayInTheUnitUntilAnotherThreadUsesIt) {
    run([] {
        const kthread_t* self = kthread_self();
        float_unit().f[0] = 7;
        sleep_ms(2);
        EXPECT_EQ(msr_read() & MSR_FP, 0u) << "a switch takes the unit away";
        EXPECT_EQ(float_unit().f[0], 7u);
        EXPECT_EQ(self->fp.f[0], 0u) << "nobody else used the unit, nothing was saved";

        kthread_create(
            &other, "other", 20, [](void*) -> u32 { return u32(float_unit().f[0] = 8); }, nullptr);
        EXPECT_EQ(self->fp.f[0], 7u);
        // This must come before the next read: other's 8 is still in the unit, and it is that read
        // which saves it.
        EXPECT_EQ(other.fp.f[0], 0u);
        EXPECT_EQ(float_unit().f[0], 7u);
        EXPECT_EQ(other.fp.f[0], 8u);
    });
}

}  // namespace mv
