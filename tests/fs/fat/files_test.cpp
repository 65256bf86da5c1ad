/*
 * Calls fatfs on small volumes held in memory and checks both the results and what the volume
 * holds afterwards. run_on makes an image, puts files on it and hands a mounted card to the body
 * of a test, whose calls go through the one static volume. A card can be told to fail a transfer
 * after a given number of them, and two tests move that moment along to meet the failure at
 * different steps.
 */
#include "bsp/time/tod.h"
#include "fs/fat/volume.h"
#include "tests/support/storage/fat_test.h"

namespace mv {

static fatfs_volume volume;
static fatfs_volume* const fs = &volume;

class FatFiles : public FatTest {
  protected:
    void run_on(const char* mkfs_options, u32 kilobytes, const Files& files,
                std::function<void(MemoryMedium& card)> body) {
        make_volume(mkfs_options, kilobytes);
        put(files);
        run([&] {
            MemoryMedium card(image);
            ASSERT_EQ(fatfs_mount(&card, fs, 0, nullptr), 0);
            body(card);
        });
    }
    static inline fatfs_file a, b;
    alignas(32) static inline u8 buffer[0x8000];
};

TEST_F(FatFiles, KeepTheirSizeWhenAReaderClosesLast) {
    run_on("-F 12 -s 4", 1000, {{"log", Bytes(100)}, {"empty", {}}}, [&](MemoryMedium&) {
        ASSERT_EQ(fatfs_open(fs, &a, "log", nullptr), 0);
        // b learns the size of 100 here and closes last. Its close must not put that size back
        // over the 5100 that a has brought the file to.
        ASSERT_EQ(fatfs_open(fs, &b, "log", nullptr), 0);
        EXPECT_EQ(fatfs_write(fs, &a, 100, buffer, 5000, nullptr), 5000);
        EXPECT_EQ(fatfs_close(fs, &a, nullptr), 0);
        EXPECT_EQ(fatfs_close(fs, &b, nullptr), 0);
        EXPECT_EQ(read_file(fs, "log").size(), 5100u);

        // Two that write an empty file find its first cluster only once.
        ASSERT_EQ(fatfs_open(fs, &a, "empty", nullptr), 0);
        ASSERT_EQ(fatfs_open(fs, &b, "empty", nullptr), 0);
        EXPECT_EQ(fatfs_write(fs, &a, 0, buffer, 10, nullptr), 10);
        EXPECT_EQ(fatfs_write(fs, &b, 0, buffer, 20, nullptr), 20);
        EXPECT_EQ(fatfs_close(fs, &a, nullptr), 0);
        EXPECT_EQ(fatfs_close(fs, &b, nullptr), 0);
    });
    check_volume();
}

TEST_F(FatFiles, HaveTheDateOfTheirCreation) {
    run_on("-F 16 -s 4", 20'000, {}, [&](MemoryMedium&) {
        // Noon on 15 June 2040 in UTC, above the 2'147'483'647 that s32 can hold. It is set as a
        // negative number and has to come back as the positive one.
        tod_set({s32(2'223'374'400), 0});
        EXPECT_EQ(write_file(fs, "new", Bytes(10)), 0);
        fatfs_dirent entry;
        ASSERT_EQ(fatfs_opendir(fs, &a, "", nullptr), 0);
        ASSERT_GT(fatfs_readdir(fs, &a, 0, &entry, nullptr), 0);
        EXPECT_EQ(entry.created, 2'223'374'400);
        EXPECT_EQ(entry.creation_date >> 9, 2040 - 1980);
    });
}

TEST_F(FatFiles, AreRefusedForAReason) {
    run_on("-F 32 -s 1", 34'000, {{"file", {}}, {"fonts/a", {}}}, [&](MemoryMedium&) {
        int err;
        auto open = [&](const char* path) { return fatfs_open(fs, &a, path, &err); };
        auto create = [&](const char* path) { return fatfs_create(fs, &a, path, &err); };
        auto mkdir = [&](const char* path) { return fatfs_mkdir(fs, path, &err); };
        auto remove = [&](const char* path) { return fatfs_remove(fs, path, &err); };
        auto error_of = [&](auto call, const char* path) {
            // Cleared so that the code left by an earlier call can't pass for one that this call
            // failed to set.
            err = 0;
            EXPECT_EQ(call(path), -1) << path;
            return err;
        };
        EXPECT_EQ(error_of(open, "none"), NET_NO_FILE);
        EXPECT_EQ(error_of(open, "none/a"), NET_NO_FILE);
        EXPECT_EQ(error_of(open, "file/a"), NET_NOT_A_DIRECTORY);
        EXPECT_EQ(error_of(open, "fonts"), NET_IS_A_DIRECTORY);
        EXPECT_EQ(error_of(create, "fonts"), NET_IS_A_DIRECTORY);
        EXPECT_EQ(error_of(mkdir, "fonts"), NET_FILE_EXISTS);
        EXPECT_EQ(error_of(mkdir, "file"), NET_FILE_EXISTS);
        EXPECT_EQ(error_of(remove, "none"), NET_NO_FILE);
        EXPECT_EQ(error_of(remove, "fonts"), NET_IS_A_DIRECTORY);  // with a file in it
        EXPECT_EQ(remove("fonts/a"), 0);
        EXPECT_EQ(remove("fonts"), 0);
    });
    check_volume();
}

TEST_F(FatFiles, EndWhereTheVolumeIsFull) {
    run_on("-F 12 -s 4", 400, {}, [&](MemoryMedium&) {
        // A cluster is 4 sectors of 512 bytes. The root directory of FAT12 has a place of its own
        // before the clusters, so one file can take them all.
        const u32 room = volume.CountOfClusters * 2048;
        Bytes content = pattern(room + 5000, 1);
        int err = 0;
        ASSERT_EQ(fatfs_create(fs, &a, "large", nullptr), 0);
        EXPECT_EQ(fatfs_write(fs, &a, 0, content.data(), u32(content.size()), &err), int(room));
        EXPECT_EQ(err, NET_NO_SPACE);
        // 0xFFFFFFF0 + 100 passes 2^32 and would come out as 84. Nothing may be written then,
        // which the comparison of the whole content confirms.
        EXPECT_EQ(fatfs_write(fs, &a, 0xFFFFFFF0, buffer, 100, &err), 0);
        EXPECT_EQ(fatfs_close(fs, &a, nullptr), 0);
        content.resize(room);
        EXPECT_EQ(read_file(fs, "large"), content);
        EXPECT_EQ(fatfs_mkdir(fs, "more", &err), -1);
        EXPECT_EQ(err, NET_NO_SPACE);
    });
    check_volume();
}

TEST_F(FatFiles, ReportALostWriteWhenClosed) {
    run_on("-F 12 -s 4", 400, {}, [&](MemoryMedium& card) {
        int err = 0;
        ASSERT_EQ(fatfs_create(fs, &a, "a", nullptr), 0);
        // Less than a sector, so the bytes still wait in memory when the call returns 100. Their
        // loss can be told no earlier than at the close.
        EXPECT_EQ(fatfs_write(fs, &a, 0, buffer, 100, nullptr), 100);
        card.transfers_until_failure = 0;  // the data; table and directory are written
        EXPECT_EQ(fatfs_close(fs, &a, &err), -2);
        EXPECT_EQ(err, NET_IO_ERROR);
    });
}

// With a table of several windows, of which one can't be read at some moment.
TEST_F(FatFiles, KeepTheTableThroughAFailedRead) {
    const Bytes large = pattern(9'000'000, 1);  // its end lies in another window than its start
    // 17'579 clusters of 512 bytes, with entries of 2 bytes: the chain runs through about 69
    // sectors of table.
    run_on("-F 16 -s 1", 12'000, {{"large", large}}, [&](MemoryMedium& card) {
        for (u32 moment = 0; moment < 12; ++moment) {
            EXPECT_EQ(write_file(fs, std::to_string(moment), Bytes(2000)), 0);
            ASSERT_EQ(fatfs_open(fs, &a, "large", nullptr), 0);
            card.transfers_until_failure = moment;
            // The result isn't checked, since a late moment may let the read succeed. What counts
            // is the table afterwards.
            fatfs_read(fs, &a, a.size - 2000, buffer, 2000, nullptr);
            card.transfers_until_failure = ~0u;
            EXPECT_EQ(fatfs_close(fs, &a, nullptr), 0);
        }
        EXPECT_EQ(read_file(fs, "large"), large);
    });
    check_volume();
}

// The entries of a new directory lie in two sectors, and a transfer fails at some moment.
TEST_F(FatFiles, FindTheClusterOfEachDirectoryTaken) {
    run_on("-F 12 -s 1", 400, {}, [&](MemoryMedium& card) {
        // The first name takes three entries and the next six take two each, 15 of the 16 in a
        // sector. The two of "gone" thus lie on both sides of the border, and removing it leaves a
        // gap of the size that "new fonts" needs.
        for (const char* name : {"with three entries", "1", "2", "3", "4", "5", "6", "gone", "last"})
            EXPECT_EQ(write_file(fs, name, {}), 0);
        EXPECT_EQ(fatfs_remove(fs, "gone", nullptr), 0);
        u32 moment = 0;
        for (bool failed = true; failed; ++moment) {
            card.restore();
            ASSERT_EQ(fatfs_mount(&card, fs, 0, nullptr), 0);
            card.transfers_until_failure = moment;
            const int result = fatfs_mkdir(fs, "new fonts", nullptr);
            // The counter runs down from moment, so it is above it only after the failure. The
            // loop ends with the first round that needs no more transfers than moment.
            failed = card.transfers_until_failure > moment;
            EXPECT_EQ(result, failed ? -1 : 0) << moment;
            card.transfers_until_failure = ~0u;
            for (const char* path : {"new fonts/", "newfonts/"}) {
                u32 value = 0;
                if (fatfs_opendir(fs, &a, path, nullptr) < 0) continue;
                // 0 marks a free cluster: a directory that can be found must not lie in one that
                // could be given away again.
                EXPECT_TRUE(fatfs_get_entry(fs, a.first, &value, nullptr));
                EXPECT_NE(value, 0u) << moment;
            }
        }
        EXPECT_GT(moment, 5u);
    });
}

TEST_F(FatFiles, HideWhatLiesBehindTheEndOfADirectory) {
    run_on("-F 12 -s 4", 400, {{"a", {}}}, [&](MemoryMedium& card) {
        u8* const root = card.bytes + 512 * volume.FirstRootDirSec;
        // Entry 0 is "a" and entry 1 the zero that ends the directory; 30 entries of garbage
        // follow. "b" overwrites the end, so a new one has to be set behind it.
        memset(root + 64, 'G', 1024 - 64);
        EXPECT_EQ(write_file(fs, "b", {}), 0);
    });
    EXPECT_TRUE(get() == (Files{{"a", {}}, {"b", {}}}));
}

TEST_F(FatFiles, EndInADirectoryThatLoops) {
    Files files;
    // With the two dot entries these are 32, which fill two clusters of 16.
    for (u32 i = 0; i < 30; ++i) files["fonts/" + std::to_string(i)] = {};
    run_on("-F 16 -s 1", 3000, files, [&](MemoryMedium& card) {
        ASSERT_EQ(fatfs_opendir(fs, &a, "fonts/", nullptr), 0);
        u8* const table = card.bytes + 512 * volume.RsvdSecCnt;
        memcpy(table + 2 * (a.first + 1), &a.first, 2);  // its second and last cluster leads to the first one
        ASSERT_EQ(fatfs_mount(&card, fs, 0, nullptr), 0);
        ASSERT_EQ(fatfs_opendir(fs, &a, "fonts/", nullptr), 0);
        fatfs_dirent e;
        u32 position = 0;
        while (const int step = fatfs_readdir(fs, &a, position, &e, nullptr)) position += u32(step);
        // A directory has at most 65'536 entries of 32 bytes, and reading stops there although the
        // chain never ends. The search for a free entry has to stop too.
        EXPECT_EQ(position, 65'536u * 32);
        EXPECT_EQ(fatfs_create(fs, &a, "fonts/new", nullptr), -1);
    });
}

}  // namespace mv
