/*
 * Formats cards of different sizes and checks the layout that a mount then finds, the files that
 * can be stored, and how failures are reported. The images are files of their own, named by select
 * after their number of sectors, so that they can be checked one by one after the run.
 */
#include "lib/util/bytes.h"
#include "net/netutil.h"
#include "tests/support/storage/fat_test.h"

namespace mv {

static fatfs_volume volume;
static fatfs_volume* const fs = &volume;

class FatFormat : public FatTest {
  protected:
    void select(u32 sectors) { image = folder + "/" + std::to_string(sectors); }
};

TEST_F(FatFormat, LaysOutTheSizesOfCards) {
    // The numbers belong to a layout with a single table. For 20'000 sectors, 1 + 39 + 32 come
    // before the clusters and 19'928 are left for 9'964 clusters of two; their 9'966 entries fit
    // in 39 sectors of 256.
    const struct {
        u32 sectors;
        fat_type type;
        u32 SecPerClus, RootEntCnt, RsvdSecCnt, FATSz, clusters;
    } cards[] = {
        {8'401, FAT16, 2, 512, 1, 17, 4'175},           {20'000, FAT16, 2, 512, 1, 39, 9'964},
        {20'041, FAT16, 2, 512, 1, 40, 9'984},  // one sector of table more than the plain formula has
        {250'880, FAT16, 32, 1'024, 1, 31, 7'837},      {1'000'944, FAT16, 64, 4'096, 1, 62, 15'634},
        {3'931'200, FAT16, 64, 15'360, 1, 240, 61'406}, {4'194'304, FAT16, 64, 16'384, 1, 256, 65'515},
        {4'194'305, FAT32, 64, 0, 64, 512, 65'527},     {7'831'152, FAT32, 64, 0, 68, 956, 122'345},
    };
    run([&] {
        for (const auto& c : cards) {
            SCOPED_TRACE(c.sectors);
            select(c.sectors);
            MemoryMedium card(image, c.sectors);
            ASSERT_EQ(fatfs_format(&card, nullptr), 0);
            ASSERT_EQ(fatfs_mount(&card, fs, 0, nullptr), 0);
            EXPECT_EQ(volume.type, c.type);
            EXPECT_EQ(volume.SecPerClus, c.SecPerClus);
            EXPECT_EQ(volume.RootEntCnt, c.RootEntCnt);
            EXPECT_EQ(volume.RsvdSecCnt, c.RsvdSecCnt);
            EXPECT_EQ(volume.FATSz, c.FATSz);
            EXPECT_EQ(volume.CountOfClusters, c.clusters);
            EXPECT_EQ(fatfs_mkdir(fs, "fonts", nullptr), 0);
            EXPECT_EQ(write_file(fs, "fonts/a file", pattern(100'000, 1)), 0);
        }
    });
    for (const auto& c : cards) {
        SCOPED_TRACE(c.sectors);
        select(c.sectors);
        check_volume();
        EXPECT_TRUE(get() == (Files{{"fonts/a file", pattern(100'000, 1)}}));
    }
}

// One bad sector must not leave the old directory above an empty table.
TEST_F(FatFormat, GoesOnAfterAFailedSector) {
    select(20'000);
    run([&] {
        MemoryMedium card(image, 20'000);
        int err = 0;
        card.transfers_until_failure = 20;
        EXPECT_EQ(fatfs_format(&card, &err), -1);
        EXPECT_EQ(err, NET_IO_ERROR);
        // 71 of the 72 sectors before the clusters: one of boot, 39 of table and 32 of root
        // directory, less the one that failed. What follows the failure is still written.
        EXPECT_EQ(card.written, 1u + 39 + 32 - 1);
    });
}

TEST_F(FatFormat, RefusesWhatItCannotFormat) {
    run([&] {
        int err = 0;
        // 8'400 is one sector less than the smallest card formatted above.
        for (const u32 sectors : {1, 8'400}) {
            select(sectors);
            MemoryMedium card(image, sectors);
            EXPECT_EQ(fatfs_format(&card, &err), -1);
            EXPECT_EQ(err, NET_NO_DEVICE);
        }
    });
}

}  // namespace mv
