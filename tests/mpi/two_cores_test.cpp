// Both cores run the firmware's code, each in a process of its own, on one shared window.
#include <sys/wait.h>
#include <unistd.h>

#include "board/door.h"
#include "board/host/core_link.h"
#include "lib/util/bytes.h"
#include "mpi/shm.h"
#include "tests/support/storage/power.h"

namespace mv {

class TwoCores : public PowerTest {
  protected:
    // Runs the body on both cores at once.
    void run_both(Body body) {
        const pid_t other = fork();
        if (other == 0) {
            while (!board::CoreLink::is_up(card.folder)) usleep(100);
            card.core = 1;
            card.joins = true;
        }
        run([&] {
            ASSERT_EQ(init_mpi(0xD0000000, 0x100000, 0x6000000, mpi_core()), 0);
            body();
        });
        if (other == 0) _exit(HasFailure());
        int status = 0;
        waitpid(other, &status, 0);
        EXPECT_EQ(status, 0) << "See the messages of core 1 above.";
    }
};

// Waits until the other core has come here, too.
static void meet(u8* place) {
    const u32 other = mpi_core() ^ 1;
    shm_write(place + 4 * mpi_core(), 1);
    while (!shm_read(place + 4 * other)) cpu_relax();
}

TEST_F(TwoCores, LoseNoIncrementAndShareNoBlock) {
    constexpr u32 ROUNDS = 1'000'000, HELD = 3, SIZE = 100'000;  // from a pool of eight blocks
    run_both([] {
        u8* counters = to_pointer<u8>(0xD5F00000);
        meet(counters);
        const u32 mine = 1 + mpi_core();
        u8* held[HELD] = {};
        for (u32 i = 0; i < ROUNDS; ++i) {
            system_lock(MPI_LOCK_TEST);
            shm_write(counters + 64, shm_read(counters + 64) + 1);
            system_unlock(MPI_LOCK_TEST);

            u8*& block = held[i % HELD];
            if (block) {
                ASSERT_EQ(shm_read(block), mine);
                shm_write(block, 0);
                mod_free(block);
            }
            block = static_cast<u8*>(mod_malloc(SIZE));
            ASSERT_NE(block, nullptr);
            ASSERT_EQ(shm_read(block), 0u);
            shm_write(block, mine);
        }
        meet(counters + 32);
        EXPECT_EQ(shm_read(counters + 64), 2 * ROUNDS);
    });
}

}  // namespace mv
