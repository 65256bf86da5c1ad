/*
 * Checks the lock words in shared memory and the layout around them. Threads compete for one word,
 * two handles ask for the same one, and the highest word is told from the first that lies outside.
 * The window is then filled to its end, and counters show that their updates arrive.
 */
#include "mpi/shm.h"
#include "tests/mpi/link_test.h"
#include "tests/support/threads.h"

namespace mv {

using LockWords = LinkTest;

TEST_F(LockWords, AreWaitedForWhileALessUrgentThreadHoldsThem) {
    run([] {
        start_thread("holder", 25, [] {
            mpi_flash_lock();
            // The holder keeps the word for 5 ms and the other thread comes after 2, so about 3 ms
            // of waiting remain.
            spin_us(5'000);
            mpi_flash_unlock();
        });
        sleep_ms(2);
        const u64 start = uptime_ms();
        mpi_flash_lock();
        EXPECT_GE(uptime_ms() - start, 2u);
        mpi_flash_unlock();
        mpi_flash_unlock();  // a free word stays free
        mpi_flash_lock();
    });
}

TEST_F(LockWords, HaveOneHandleOnEachCore) {
    expect_panic("", [] {
        Mpi_mutex first{}, second{7};
        EXPECT_EQ(Mpi_mutex_init(&first, 600), 0);
        EXPECT_EQ(Mpi_mutex_init(&second, 600), -1);
        EXPECT_EQ(second.m_lock, 7u);
        Mpi_mutex_destroy(&first);
        EXPECT_EQ(Mpi_mutex_init(&second, 600), 0);
        // The last of 262144 words; the next number ends in the panic.
        system_lock(262143);
        system_lock(262144);
    });
    EXPECT_TRUE(printed("assertion \"lock<s_system_regions\" failed: file \"mpi/mpi.cpp\" line ")) << lines();
    EXPECT_TRUE(printed("function \"system_lock\"")) << lines();
}

TEST_F(LockWords, FillTheWindowUpToThePools) {
    run([] {
        EXPECT_EQ(init_mpi(0xD0000000, 0x100008, 0x6000000, 0), 0);
        EXPECT_EQ(mpi_get_system_regions(), 262144u);
        EXPECT_EQ(to_address(mod_malloc(8'000'000)), 0xD5224800u + 28);
    });
}

TEST_F(LockWords, AreTestedByCounting) {
    run_linked([] {
        constexpr u32 INDEX = 0x5800000 / 4;
        mpi_counter_test_locked(3, INDEX);
        mpi_counter_test_unlocked(2, INDEX);
        // Must change nothing, so 3 and 2 make 5.
        mpi_counter_test_unlocked(1, ~0u);  // lies behind the window
        EXPECT_EQ(shm_read(pshm_control_area + 4 * INDEX), 5u);
    });
}

}  // namespace mv
