/*
 * Checks shared regions: how they are opened by name, filled, read and closed. Each region has an
 * entry in a table, with a bit per core for who has opened it and who has written it. Since the
 * peer here does not open regions itself, helpers set the other core's bits directly in the table.
 * Several tests also put false offsets and lengths into an entry and expect transfers to end with
 * the region's block.
 */
#include "mpi/region.h"

#include <cstring>

#include "lib/util/bytes.h"
#include "mpi/shm.h"
#include "tests/mpi/link_test.h"

namespace mv {

using Regions = LinkTest;

// mpi_shm_open writes the region's real length back, which goes into the local copy here and is
// dropped.
static int open(const char* name, u32 length) { return mpi_shm_open(name, &length); }
// As the other core's bits stand in the table.
static void opened_by_other(int handle) {
    u8* bits = shm_region(u32(handle)) + REGION_OPENED_BY;
    store_be32(bits, load_be32(bits) | 2);
}
static void written_by_other(int handle) {
    u8* bits = shm_region(u32(handle)) + REGION_WRITTEN_BY;
    store_be32(bits, load_be32(bits) | 2);
}

TEST_F(Regions, AreOneBlockThatIsFoundByName) {
    run_linked([] {
        u32 length = 100;
        const int handle = mpi_shm_open("name", &length);
        // Handles are given out from the top, and 12433 is the highest.
        EXPECT_EQ(handle, 12433 - 3);  // the test region and the default channel came first
        EXPECT_EQ(length, 100u);
        EXPECT_EQ(open("name", 200), REGION_TOO_SHORT);
        length = 50;
        EXPECT_EQ(mpi_shm_open("name", &length), handle);
        EXPECT_EQ(length, 100u);

        // Only 31 letters are stored, so the full name never matches its own entry and makes a new
        // region each time. The cut name does match, and finds the later of the two.
        const char* const long_name = "a name that is much longer than 31 letters";
        const int first = open(long_name, 10), second = open(long_name, 10);
        EXPECT_NE(first, second);
        EXPECT_EQ(open(std::string(long_name, 31).c_str(), 10), second);

        EXPECT_EQ(open("nothing", 0), REGION_BAD_HANDLE);
        EXPECT_EQ(open("huge", 8 << 20), REGION_NO_BLOCK);
        // The block needs 28 bytes for itself, so this is the most that fits into 8 MiB. The
        // handle follows directly on the second long name, so the two failed calls have used up
        // none.
        EXPECT_EQ(open("largest", (8 << 20) - 28), first - 2);
    });
}

TEST_F(Regions, AreFreedByTheLastCoreThatClosesThem) {
    run_linked([] {
        const int handle = open("shared", 100);
        opened_by_other(handle);
        EXPECT_EQ(mpi_shm_close(handle), 0);
        EXPECT_EQ(peer().regions().size(), 4u);
        EXPECT_EQ(mpi_shm_close(handle), REGION_NOT_OPENED);
        EXPECT_TRUE(printed("mpi_shm_close: handle[12430] was not opened"));

        EXPECT_EQ(open("shared", 100), handle);
        // Leaves only this core's bit, as if the other had closed the region, so the next close is
        // the last one and frees it.
        store_be32(shm_region(u32(handle)) + REGION_OPENED_BY, 1);
        void* const memory = mpi_shm_get_mem(handle);
        EXPECT_EQ(mpi_shm_close(handle), 0);
        EXPECT_EQ(peer().regions().size(), 3u);
        clear_console();
        // Freeing the block once more must be refused, which shows that closing has already done
        // it.
        mod_free(memory);
        EXPECT_TRUE(printed("wrong flag")) << "the block was not given back";
        EXPECT_EQ(open("next", 1), handle);
    });
}

TEST_F(Regions, CarryWhatFits) {
    run_linked([] {
        const int handle = open("data", 4096);
        opened_by_other(handle);
        char out[5000], in[5000] = {};
        for (u32 i = 0; i < sizeof out; ++i) out[i] = char(i * 7);

        EXPECT_EQ(mpi_shm_send(handle, out, sizeof out, &shm_pool_lock), 4096);
        // With 1 as the fourth argument, only data written by the other core counts; with 0, this
        // core can read back its own.
        EXPECT_EQ(mpi_shm_get(handle, in, sizeof in, 1, &shm_pool_lock), REGION_NOT_UPDATED);
        EXPECT_EQ(mpi_shm_get(handle, in, sizeof in, 0, &shm_pool_lock), 4096);
        EXPECT_EQ(std::memcmp(in, out, 4096), 0);

        EXPECT_EQ(mpi_shm_send(handle, out, 10, &shm_pool_lock), 10);
        written_by_other(handle);
        // Reading takes the whole message even if the buffer is smaller: after 4 of the 10 bytes,
        // nothing is left for the next call.
        EXPECT_EQ(mpi_shm_get(handle, in, 4, 1, &shm_pool_lock), 4);
        EXPECT_EQ(mpi_shm_get(handle, in, 4, 0, &shm_pool_lock), 0);

        // From 4090 only 6 of the 9 bytes fit into 4096. A plain read then starts at the offset of
        // that write.
        EXPECT_EQ(mpi_shm_send_offset_nolock(handle, "abcdefghi", 9, 4090), 6);
        EXPECT_EQ(mpi_shm_get(handle, in, sizeof in, 0, &shm_pool_lock), 6);
        EXPECT_EQ(std::string(in, 6), "abcdef");
        EXPECT_EQ(mpi_shm_get_offset(handle, in, sizeof in, 0, 4093), 3);
        EXPECT_EQ(std::string(in, 3), "def");
    });
}

TEST_F(Regions, EndWhereTheirBytesEnd) {
    run_linked([] {
        const int handle = open("data", 996);
        u8* const entry = shm_region(u32(handle));
        opened_by_other(handle);
        char in[5000];
        // The entry claims 5000 bytes from 990 on, but the region ends at 996, so 6 are read.
        store_be32(entry + REGION_OFFSET, 990);
        store_be32(entry + REGION_VALID_LENGTH, 5000);
        EXPECT_EQ(mpi_shm_get(handle, in, sizeof in, 0, &shm_pool_lock), 6);
        store_be32(entry + REGION_LENGTH, 5000);  // longer than its block
        EXPECT_EQ(mpi_shm_send(handle, in, 5000, &shm_pool_lock), 996);
        // The false length does not help here either: 996 - 900 leaves 96 bytes, and an offset of
        // 996 leaves none, which is an error and not an empty read.
        EXPECT_EQ(mpi_shm_get_offset(handle, in, sizeof in, 0, 900), 96);
        EXPECT_EQ(mpi_shm_get_offset(handle, in, sizeof in, 0, 996), REGION_TOO_SHORT);
        EXPECT_EQ(open("data", 997), REGION_TOO_SHORT);
    });
}

TEST_F(Regions, RefuseWhatTheyHaveNoPlaceFor) {
    run_linked([] {
        const int handle = open("own", 100);
        char b[8];
        Mpi_mutex* const lock = &shm_pool_lock;
        // The buffer is checked before the handle, so a call with both wrong reports the buffer.
        EXPECT_EQ(mpi_shm_get(-1, nullptr, 8, 0, lock), REGION_NO_BUFFER);
        EXPECT_EQ(mpi_shm_get(handle, b, 0, 0, lock), REGION_NO_BUFFER);
        EXPECT_EQ(mpi_shm_get(-1, b, 8, 0, lock), REGION_BAD_HANDLE);
        EXPECT_EQ(mpi_shm_send(12434, b, 8, lock), REGION_BAD_HANDLE);
        EXPECT_EQ(mpi_shm_close(12434), REGION_BAD_HANDLE);
        EXPECT_EQ(mpi_shm_send_offset(handle, b, 8, 100), REGION_TOO_SHORT);
        EXPECT_EQ(mpi_shm_get_offset(handle, b, 8, 0, 100), REGION_TOO_SHORT);
        // Handle 0 is within the table, but its entry has no memory behind it.
        EXPECT_EQ(mpi_shm_send(0, b, 8, lock), REGION_NO_MEMORY);
        EXPECT_TRUE(printed("mpi_shm_send: handle[0] has NULL memory pointer"));
        // Reading needs the other core to have opened the region, and after that, with 1 as the
        // fourth argument, also to have written it.
        EXPECT_EQ(mpi_shm_get(handle, b, 8, 0, lock), REGION_NOT_OPENED);
        EXPECT_TRUE(printed("mpi_shm_get: handle[12430] was not opened"));
        opened_by_other(handle);
        EXPECT_EQ(mpi_shm_get(handle, b, 8, 1, lock), REGION_NOT_UPDATED);
        EXPECT_TRUE(printed("mpi_shm_get: handle[12430] was not updated by peer"));
        EXPECT_EQ(mpi_shm_get_mem(0), nullptr);
    });
}

}  // namespace mv
