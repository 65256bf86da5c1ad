#include "mpi/shm.h"

#include "lib/util/bytes.h"
#include "mpi/region.h"
#include "tests/mpi/link_test.h"
#include "tests/support/storage/power.h"

namespace mv {

constexpr u32 FIRST_BLOCK = 0xD0224800, HEADER = 28;

class SharedPools : public LinkTest {
  protected:
    static u32 place(u32 size) { return to_address(mod_malloc(size)) - HEADER; }
};

TEST_F(SharedPools, HandOutTheSmallestBlockThatFits) {
    run_linked([] {
        constexpr u32 SECOND_POOL = FIRST_BLOCK + 4096 * 1024, LARGEST = 0xD4A24800 + (8 << 20);
        EXPECT_EQ(place(996), SECOND_POOL - 1024);
        EXPECT_EQ(place(997), SECOND_POOL + 4094 * 2048);  // the region for tests has the last one
        EXPECT_EQ(place((8 << 20) - HEADER), LARGEST);
        EXPECT_EQ(mod_malloc((8 << 20) - HEADER + 1), nullptr);
        EXPECT_EQ(mod_malloc(~0u), nullptr);
        EXPECT_EQ(mod_malloc(0), nullptr);
        EXPECT_EQ(console(), "");

        for (u32 i = 1; i < 4096; ++i) ASSERT_LT(place(100), SECOND_POOL);
        EXPECT_EQ(console(), "");
        EXPECT_GE(place(100), SECOND_POOL);
        EXPECT_EQ(lines(), "mod_malloc_heap: size[100], pool[1024] run out of memory\n");
        mod_free(to_pointer(FIRST_BLOCK + 7 * 1024 + HEADER));
        EXPECT_EQ(place(100), FIRST_BLOCK + 7 * 1024);
    });
}

TEST_F(SharedPools, TakeBackOnlyWhatWasHandedOut) {
    run_linked([] {
        auto* memory = static_cast<u8*>(mod_malloc(100));
        const std::string name = hex(to_address(memory));
        static u8 elsewhere[100];
        const auto refusal = [](void* address) {
            clear_console();
            mod_free(address);
            return lines();
        };
        EXPECT_EQ(refusal(nullptr), "");
        EXPECT_TRUE(refusal(elsewhere + 50).ends_with("], not in the range[0xd0224800 - 0xd5a24800]\n"));
        EXPECT_NE(refusal(memory + 1).find("], wrong signature["), std::string::npos);
        store_be32(memory - HEADER, 0x12345678);
        EXPECT_EQ(refusal(memory), "mod_free: ptr[0x" + name + "], wrong signature[0x12345678]\n");
        store_be32(memory - HEADER, 0x2FA0978C);
        store_be32(memory - HEADER + 8, 997);
        EXPECT_EQ(refusal(memory), "mod_free: ptr[0x" + name + "], size too big[997 > 996]\n");
        store_be32(memory - HEADER + 8, 100);
        EXPECT_EQ(refusal(memory), "");
        EXPECT_EQ(refusal(memory), "mod_free: ptr[0x" + name + "], wrong flag[0x0]\n");
    });
}

TEST_F(SharedPools, KeepPageStatesForTwoChannels) {
    run_linked([] {
        EXPECT_EQ(mpi_isRequiredPagesAvailable(126, 3, 9), 1);
        EXPECT_EQ(mpi_update_page_busy_state(0, 1, 9), 0);
        EXPECT_EQ(mpi_get_page_busy_state(0, 9), 1);
        EXPECT_EQ(mpi_get_page_busy_state(0, 10), 0);
        EXPECT_EQ(mpi_isRequiredPagesAvailable(126, 2, 9), 1);
        EXPECT_EQ(mpi_isRequiredPagesAvailable(126, 3, 9), 0);
        EXPECT_EQ(mpi_isRequiredPagesAvailable(0, 0, 9), 1);
        mpi_set_flashmsg_page_count(1, 10);
        mpi_dec_flashmsg_page_count(10);
        mpi_dec_flashmsg_page_count(10);
        EXPECT_EQ(mpi_get_flashmsg_page_count(10), 0);
        mpi_set_linux_sync_msg(-3, 10);
        EXPECT_EQ(mpi_get_linux_sync_msg(10), -3);
        EXPECT_EQ(console(), "");

        EXPECT_EQ(mpi_update_page_busy_state(128, 2, 10), -1);
        EXPECT_EQ(mpi_update_page_busy_state(127, 2, 10), -1);
        EXPECT_EQ(mpi_get_page_busy_state(-1, 11), -1);
        mpi_set_flashmsg_start_page(128, 9);
        EXPECT_EQ(mpi_get_flashmsg_start_page(8), 0);
        EXPECT_EQ(lines(),
                  "mpi_update_page_busy_state: Invalid pageId [128]\n"
                  "mpi_update_page_busy_state: Invalid state [2], pageId[127], channel[10]\n"
                  "mpi_get_page_busy_state: Invalid pageId [-1]\n"
                  "mpi_set_flashmsg_start_page: Invalid startPageIdx [128] channel[9]\n"
                  "mpi_get_flashmsg_start_page: Invalid channel[8] \n");
    });
}

using SharedPoolsAgain = PowerTest;

TEST_F(SharedPoolsAgain, AreAttachedToOnlyWhenTheyAreTheExpectedOnes) {
    start([] { ASSERT_EQ(mpi_init(), 0); });
    card.joins = true;
    start([] {
        const struct {
            u32 field, value;
            const char* refusal;
        } changes[] = {
            {m_start_pool_order, 11,
             "share memory pool number[15:15] and starting order[11:10] do not match\n"},
            {m_block_counts + 4 * 3, 2049, "mod_init: pool[3] has too many blocks[2049] > [2048]\n"},
            {m_region_table, 0xD0000000, "mod_init: region table[0xd0000000] is not in the pool area\n"},
            {m_region_table, 0xD0101144, "mod_init: region table[0xd0101144] is not in the pool area\n"},
        };
        u8* const area = board::core_link().memory() + 0x100000;
        for (const auto& change : changes) {
            const u32 right = shm_read(area + change.field);
            shm_write(area + change.field, change.value);
            clear_console();
            EXPECT_EQ(mod_init(0xD0100000, 0x6000000), -1);
            EXPECT_EQ(lines(), change.refusal);
            EXPECT_EQ(mod_malloc(1), nullptr);
            shm_write(area + change.field, right);
        }
        EXPECT_EQ(mod_init(0xD0100000, 0x6000000), 0);
        clear_console();
        EXPECT_EQ(mod_init(0xD0100000, 0x6000000), -1);
        EXPECT_EQ(lines(), "mod_init: mod memory pool was inited before\n");
    });
}

TEST_F(SharedPoolsAgain, AreHandedOverByTheLoader) {
    start([] {
        mpi_this_program = &mpi_loader;
        board::core_link().memory()[0x1234] = 1;
        ASSERT_EQ(init_mpi(0xD0000000, 0x100000, 0x6000000, 0), 0);
        EXPECT_EQ(board::core_link().memory()[0x1234], 0);
        EXPECT_EQ(to_address(shm_region(0)), 0xD0100360u);
        mpi_flash_big_lock();
        EXPECT_EQ(to_address(mod_malloc(100'000)), 0xD2A24800u - 0x20000 + HEADER);
        mpi_update_page_busy_state(5, 1, 9);
    });
    card.joins = true;
    start([] {
        ASSERT_EQ(mpi_init(), 0);
        EXPECT_EQ(to_address(shm_region(0)), 0xD0100360u);
        EXPECT_EQ(mpi_get_page_busy_state(5, 9), 0);
        EXPECT_EQ(to_address(mod_malloc(100'000)), 0xD2A24800u - 0x40000 + HEADER);
        clear_console();
        mod_free(to_pointer(0xD2A24800u - 0x20000 + HEADER));
        EXPECT_EQ(console(), "");

        const u8* big_lock = board::core_link().memory() + 4 * MPI_LOCK_FLASH_BIG;
        const u64 start = uptime_ms();
        EXPECT_EQ(shm_read(big_lock), ~0u);
        mpi_flash_big_unlock_delayed();
        EXPECT_EQ(shm_read(big_lock), 0u);
        EXPECT_GE(uptime_ms() - start, 5000u);
    });
}

}  // namespace mv
