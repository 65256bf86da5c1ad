#include "mpi/shm.h"

#include "board/core_link.h"
#include "board/door.h"
#include "lib/util/bytes.h"
#include "tests/support/power.h"

namespace mv {

static u8* window() { return board::core_link().memory(); }
static u32 word(u32 offset) { return load_be32(window() + offset); }

using SharedPools = PowerTest;

TEST_F(SharedPools, AreSetUpInAnEmptyWindow) {
    run([] {
        EXPECT_EQ(init_mpi(0xD0000000, 0x100000, 0x6000000, 0), 0);
        EXPECT_EQ(word(0x100000), 1u);
        EXPECT_EQ(word(0x10000C), 12434u);
        EXPECT_EQ(word(0x100020), 0xD0100460u);
        void* first = mod_malloc(996);
        EXPECT_EQ(to_address(first), 0xD0224800 + 4095 * 1024 + 28);
        mod_free(first);
        print_all_heaps();
    });
    std::cout << lines();
}

}  // namespace mv
