/*
 * Mounts good and damaged images and checks the error, the refusal text, and the type and number
 * of clusters found. Tests patch card.bytes directly, in the partition table, the boot sector or
 * the FAT, and then mount again. The same static volume is mounted over and over, so a refusal
 * must not hinder a later mount.
 */
#include "lib/util/bytes.h"
#include "net/netutil.h"
#include "tests/support/host.h"
#include "tests/support/storage/fat_test.h"

namespace mv {

static fatfs_volume volume;
static fatfs_volume* const fs = &volume;

class FatMount : public FatTest {
  protected:
    static int error_of_mount(MemoryMedium& card) {
        int err = 0;
        // 0 stands for a mounted volume, so a refusal has to set err to be seen.
        return fatfs_mount(&card, fs, 0, &err) < 0 ? err : 0;
    }
};

TEST_F(FatMount, TakesTheFirstPartitionOfAKnownType) {
    make_volume("-F 16 -s 4", 20'000);
    put({{"a", {1, 2, 3}}});
    const std::string disk = folder + "/disk";
    // 32'256 bytes are 63 sectors; the volume begins right behind them.
    host("truncate -s 32256 " + disk + " && cat " + image + " >>" + disk);
    run([&] {
        MemoryMedium card(disk);
        // The partition table starts at byte 446 and has entries of 16 bytes. The first stays
        // empty and has to be passed over.
        u8* const second = card.bytes + 446 + 16;
        store_le32(second + 8, 63);
        store_le32(second + 12, 40'000);
        store_le16(card.bytes + 510, 0xAA55);
        // The volume is FAT16 with each of the three: the type byte lets the partition in but
        // doesn't tell the width of the table.
        for (const u8 type : {1, 4, 6}) {
            second[4] = type;
            ASSERT_EQ(error_of_mount(card), 0);
            EXPECT_EQ(read_file(fs, "a"), (Bytes{1, 2, 3}));
        }
        // The partition table itself is no volume, and the volume must lie inside its partition.
        second[4] = 0x0C;
        EXPECT_EQ(error_of_mount(card), NET_NO_DEVICE);
        EXPECT_STREQ(volume.refusal, "partition type 0x0c, only 1, 4 and 6 work");
        second[4] = 6;
        store_le32(second + 12, 39'999);
        EXPECT_EQ(error_of_mount(card), NET_NO_DEVICE);
        store_le32(second + 8, 0x7FFFFFFF);
        EXPECT_EQ(error_of_mount(card), NET_NO_DEVICE);
    });
}

TEST_F(FatMount, RefusesSenselessBootSectors) {
    make_volume("-F 32 -s 1", 34'000);
    // Some values lie just past an edge: the medium has 68'000 sectors, and clusters are counted
    // from 2. Two tables of 0x80000000 sectors add up to 0 in 32 bits.
    const struct {
        const char* what;
        u32 offset, size, value;
    } faults[] = {
        {"no signature", 510, 2, 0},
        {"sectors of no size", 11, 2, 0},
        {"sectors of a wrong size", 11, 2, 1000},
        {"sectors smaller than the medium's", 11, 2, 256},
        {"large sectors", 11, 2, 8192},
        {"clusters of no size", 13, 1, 0},
        {"clusters of a wrong size", 13, 1, 3},
        {"clusters above 32 KB", 13, 1, 128},
        {"the table on the boot sector", 14, 2, 0},
        {"no table", 16, 1, 0},
        {"a table of no size", 36, 4, 0},
        {"a table that wraps around", 36, 4, 0x80000000},
        {"no sectors", 32, 4, 0},
        {"more sectors than the medium", 32, 4, 68'001},
        {"a root directory nowhere", 44, 4, 1},
    };
    run([&] {
        MemoryMedium card(image);
        for (const auto& f : faults) {
            card.restore();
            // Lowest byte first: 1000 is 0x03E8 and goes in as 0xE8, 0x03.
            for (u32 i = 0; i < f.size; ++i) card.bytes[f.offset + i] = u8(f.value >> 8 * i);
            EXPECT_EQ(error_of_mount(card), NET_NO_DEVICE) << f.what;
            EXPECT_STREQ(volume.refusal, "it has no sound FAT volume");
        }
        card.restore();
        EXPECT_EQ(error_of_mount(card), 0);
        card.sectors_until_pulled = 0;
        EXPECT_EQ(error_of_mount(card), NET_IO_ERROR);
        EXPECT_STREQ(volume.refusal, "it can't be read");
        card.num_sec = 0;
        EXPECT_EQ(error_of_mount(card), NET_NO_DEVICE);
    });
}

TEST_F(FatMount, TellsTheTypeByTheNumberOfClusters) {
    make_volume("-F 32 -s 1", 34'000);
    run([&] {
        MemoryMedium card(image);
        ASSERT_EQ(error_of_mount(card), 0);
        store_le16(card.bytes + 17, 16);  // root entries: one sector of them
        // FAT32 has no root entries of this kind, so the 16 of 32 bytes each move the clusters up
        // by one sector. With one sector per cluster, start + n sectors give n clusters.
        const u32 start = volume.FirstDataSector + 1;
        const struct {
            u32 clusters;
            fat_type type;
        } edges[] = {{4084, FAT12}, {4085, FAT16}, {65'524, FAT16}, {65'525, FAT32}};
        for (const auto& e : edges) {
            store_le32(card.bytes + 32, start + e.clusters);
            ASSERT_EQ(error_of_mount(card), 0);
            EXPECT_EQ(volume.type, e.type) << e.clusters;
            EXPECT_EQ(volume.CountOfClusters, e.clusters);
        }
    });
}

TEST_F(FatMount, RefusesAFat32VolumeWithTheClustersOfFat16) {
    // 64'000 sectors can't hold the 65'525 clusters that FAT32 begins with.
    make_volume("-F 32", 32'000);
    run([&] {
        MemoryMedium card(image);
        EXPECT_EQ(error_of_mount(card), NET_NO_DEVICE);
    });
}

// As some cards were formatted: the last clusters have no entry.
TEST_F(FatMount, LeavesOutClustersThatTheTableHasNoRoomFor) {
    run([&] {
        MemoryMedium card(image, 20'041);
        ASSERT_EQ(fatfs_format(&card, nullptr), 0);
        store_le16(card.bytes + 22, 39);
        ASSERT_EQ(error_of_mount(card), 0);
        // 39 sectors have 9'984 entries, of which the first two belong to no cluster. The data
        // area by itself would have room for 9'984 clusters.
        EXPECT_EQ(volume.CountOfClusters, 39u * 256 - 2);
        u32 clusters = 0;
        while (write_file(fs, std::to_string(clusters), Bytes(1024)) == 0 && ++clusters % 500) continue;
        const Bytes large(1024 * 9000);
        write_file(fs, "large", large);
        EXPECT_EQ(write_file(fs, "more", large), -1);  // full, and nothing was written outside the table
    });
}

TEST_F(FatMount, ChecksTheTableOnRequest) {
    make_volume("-F 12 -s 1", 100);
    put({{"a", Bytes(1000)}, {"b", Bytes(1000)}});
    run([&] {
        MemoryMedium card(image);
        clear_console();
        ASSERT_EQ(fatfs_mount(&card, fs, 1, nullptr), 0);
        EXPECT_EQ(lines().find("error"), std::string::npos) << lines();
        EXPECT_TRUE(printed(" 50% complete"));
        // "a" is the clusters 2 and 3, "b" 4 and 5: now "a" goes on with 4, and 5 leads nowhere.
        card.bytes[512 + 3] = 0x04;
        // Entry 5 is the upper 12 bits of these two bytes, 0x777 or 1911. The lowest 4 bits belong
        // to entry 4 and stay 0.
        store_le16(card.bytes + 512 + 7, 0x7770);
        clear_console();
        ASSERT_EQ(fatfs_mount(&card, fs, 1, nullptr), 0);
        // Nothing leads to 3 any more, while 4 is the start of "b" and also follows in "a". The
        // mount succeeds in spite of these errors.
        for (const char* error : {"cluster 3 first=0 subsequent=0\n", "cluster 4 first=1 subsequent=1\n",
                                  "cluster 5 has invalid value 1911\n"})
            EXPECT_NE(lines().find(std::string("error: ") + error), std::string::npos) << error;
    });
}

}  // namespace mv
