/*
 * Runs the same checks on the three mutex classes through their common base, with a second thread
 * that competes for the lock. The two ways to acquire report success differently: acquire returns
 * 0, acquireTimed returns 1 and gives 0 when its time, in seconds, runs out.
 */
#include "lib/util/mutex.h"

#include "tests/support/card_test.h"
#include "tests/support/threads.h"
#include "zyk/clock.h"

namespace mv {
namespace {

using MutexObjectTest = CardTest;

TEST_F(MutexObjectTest, EachKindKeepsOthersOutUntilItsLastRelease) {
    run([] {
        KernelMutex plain;
        SemaphoreMutex semaphore;
        ZYKRecursiveMutex recursive;
        const struct {
            MutexBase* mutex;
            // How often the holder acquires the mutex; it must release it as often before the
            // other thread gets in.
            int times;
        } cases[] = {{&plain, 1}, {&semaphore, 1}, {&recursive, 3}};
        for (const auto& c : cases) {
            bool entered = false;
            for (int i = 0; i < c.times; ++i) EXPECT_EQ(c.mutex->acquire(), 0);
            start_thread("other", 10, [&] {
                EXPECT_EQ(c.mutex->acquireTimed(1), 1);
                entered = true;
                c.mutex->release();
            });
            for (int i = 0; i < c.times; ++i) {
                EXPECT_FALSE(entered);
                c.mutex->release();
            }
            // The waiting thread must have run by the time the last release returns; the test
            // doesn't sleep to let it.
            EXPECT_TRUE(entered);
        }
    });
}

TEST_F(MutexObjectTest, TheWaitForASemaphoreEndsInTime) {
    run([] {
        SemaphoreMutex mutex;
        EXPECT_EQ(mutex.acquireTimed(1), 1);
        const u64 start = uptime_ms();
        // A semaphore has no owner, so the holder waits for itself like anyone else, here for the
        // full 2000 ms.
        EXPECT_EQ(mutex.acquireTimed(2), 0);
        EXPECT_NEAR(double(uptime_ms() - start), 2000, 2);
        EXPECT_EQ(mutex.acquireTimed(0), 0);  // still held
        mutex.release();
        EXPECT_EQ(mutex.acquireTimed(0), 1);
    });
}

TEST_F(MutexObjectTest, ARecursiveMutexIsReleasedByItsHolderOnly) {
    expect_panic("panic[thief]: abort", [] {
        ZYKRecursiveMutex mutex;
        mutex.acquire();
        start_thread("thief", 10, [&] { mutex.release(); });
    });
    // The failed condition and the function's name are matched as text, so renaming either in the
    // class breaks this test.
    EXPECT_TRUE(printed("\"kthread_self() == _mutex.owner\" failed")) << console();
    EXPECT_TRUE(printed("function \"virtual void ZYKRecursiveMutex::release()\"")) << console();
}

}  // namespace
}  // namespace mv
