/*
 * Checks which 8.3 name is stored for a long one, which names find a file, and how entries are
 * taken and given back in a directory of fixed size. create and open return 0 or the error and
 * leave the file closed, so that the one static file can serve list as well. The last test needs
 * no volume: it feeds long_name with parts directly.
 */
#include "fs/fat/names.h"

#include <algorithm>

#include "net/netutil.h"
#include "tests/support/storage/fat_test.h"

namespace mv {

static fatfs_volume volume;
static fatfs_volume* const fs = &volume;

class FatNames : public FatTest {
  protected:
    // A volume whose root directory has room for 64 entries.
    void run_on(const Files& files, Body body) {
        make_volume("-F 12 -s 1 -r 64", 1000);
        put(files);
        run([&] {
            MemoryMedium card(image);
            ASSERT_EQ(fatfs_mount(&card, fs, 0, nullptr), 0);
            body();
        });
    }
    static int create(const std::string& name) {
        int err = 0;
        return fatfs_create(fs, &f, name.c_str(), &err) < 0 ? err : fatfs_close(fs, &f, nullptr);
    }
    static int open(const std::string& name) {
        int err = 0;
        return fatfs_open(fs, &f, name.c_str(), &err) < 0 ? err : fatfs_close(fs, &f, nullptr);
    }
    // The files of the root directory, or their 8.3 names as they are stored.
    static std::vector<std::string> list(bool short_names = false) {
        std::vector<std::string> names;
        fatfs_opendir(fs, &f, "", nullptr);
        fatfs_dirent e;
        u32 position = 0;
        while (const int step = fatfs_readdir(fs, &f, position, &e, nullptr)) {
            position += u32(step);
            char stored[11];
            // The step ends behind the 8.3 entry, which comes after its long parts, so that entry
            // is the last 32 bytes before position. The directory is read like a file.
            fatfs_read(fs, &f, position - 32, stored, 11, nullptr);
            names.push_back(short_names ? std::string(stored, 11) : e.name);
        }
        return names;
    }
    static inline fatfs_file f;
};

TEST_F(FatNames, GetAnEightPointThreeName) {
    // Spaces are dropped, then the name is cut to 8 and 3 characters. Cutting alone brings no
    // number: "background_12" gets BACKGROU, and the next two, which find it taken, get ~1 and ~2.
    // A "+", not allowed in 8.3 names, becomes "_" and brings a number at once.
    const struct {
        const char *name, *stored;
    } rows[] = {
        {"abc.txt", "ABC     TXT"},
        {"Report 2024.txt", "REPORT20TXT"},
        {"a+b.txt", "A_B   ~1TXT"},
        {" .profile", "PROFILE    "},
        {"two.dots.tar", "TWO     TAR"},
        {"background_12.bmp", "BACKGROUBMP"},
        {"background_13.bmp", "BACKGR~1BMP"},
        {"background_14.bmp", "BACKGR~2BMP"},
        {"exactly 24 letters  .txt", "EXACTLY2TXT"},
    };
    run_on({{"x", {}}}, [&] {
        std::vector<std::string> names = {"X"}, stored = {"X          "};
        for (const auto& r : rows) {
            EXPECT_EQ(create(r.name), 0) << r.name;
            names.push_back(r.name);
            stored.push_back(r.stored);
        }
        EXPECT_EQ(list(), names);
        EXPECT_EQ(list(true), stored);
        for (const auto& r : rows) EXPECT_EQ(open(r.name), 0) << r.name;
        EXPECT_EQ(create("BackGround_12.BMP"), 0);
        EXPECT_EQ(list(), names);  // the same file

        // 25 characters, one above the limit.
        EXPECT_EQ(create("more than 24 letters .txt"), NET_NAME_TOO_LONG);
        for (const char* name : {"", ".", "..", " . "}) {
            EXPECT_EQ(create(name), NET_INVALID_PARAMETER) << name;
            int err = 0;
            EXPECT_EQ(fatfs_mkdir(fs, name, &err), -1);
            EXPECT_EQ(err, NET_INVALID_PARAMETER) << name;
        }
    });
    check_volume();
}

TEST_F(FatNames, MatchWholly) {
    const std::string longest(255, 'n');
    run_on({{"BACKGROU.BMP", {}},
            {"twenty-four letters .txt", {}},
            {"twenty-five letters .html", {}},
            {longest, {}}},
           [&] {
               EXPECT_EQ(open("backgrou.bmp"), 0);
               // Cut to 8.3 it would be BACKGROU.BMP, but a cut name must not open another file.
               EXPECT_EQ(open("background_12.bmp"), NET_NO_FILE);
               EXPECT_EQ(open("backgrou.bmpx"), NET_NO_FILE);
               EXPECT_EQ(open("backgrou"), NET_NO_FILE);
               EXPECT_EQ(open("TWENTY-FOUR letters .txt"), 0);
               // A file whose long name can be used isn't found by its 8.3 name.
               EXPECT_EQ(open("TWENTY~1.TXT"), NET_NO_FILE);
               // Longer names count by their 8.3 form.
               EXPECT_EQ(open("twenty-five letters .html"), NET_NO_FILE);
               EXPECT_EQ(open("twenty~1.htm"), 0);
               EXPECT_EQ(open(longest), NET_NO_FILE);
               EXPECT_EQ(open("nnnnnn~1"), 0);
               std::vector<std::string> names = list();
               std::sort(names.begin(), names.end());
               EXPECT_EQ(names, (std::vector<std::string>{"BACKGROU.BMP", "NNNNNN~1", "TWENTY~1.HTM",
                                                          "twenty-four letters .txt"}));
           });
}

TEST_F(FatNames, FillADirectoryAndUseItsGapsAgain) {
    run_on({{"x", {}}}, [&] {
        // Names of 17 or 18 characters need two long parts of up to 13 and the 8.3 entry: 1 + 21 *
        // 3 is 64.
        u32 n = 0;
        int err;
        while ((err = create("the file number " + std::to_string(n))) == 0) ++n;
        EXPECT_EQ(err, NET_NO_SPACE);
        EXPECT_EQ(n, 21u);  // of three entries each, behind the one of "x"
        EXPECT_EQ(create("short"), NET_NO_SPACE);
        // Makes two gaps of three entries. The long name below needs a whole one, the short name
        // fits in the other, and the neighbours must keep theirs.
        EXPECT_EQ(fatfs_remove(fs, "the file number 4", nullptr), 0);
        EXPECT_EQ(fatfs_remove(fs, "the file number 6", nullptr), 0);
        EXPECT_EQ(create("one long name more"), 0);
        EXPECT_EQ(create("short"), 0);
        for (u32 i = 0; i < n; ++i)
            EXPECT_EQ(open("the file number " + std::to_string(i)), i == 4 || i == 6 ? NET_NO_FILE : 0) << i;
    });
    check_volume();
}

// Parts out of order, too many or too few never belong to a name.
TEST(LongName, NeedsAllItsParts) {
    u8 short_name[] = "SHORT   TXT";
    directory_entry entry = {};
    memcpy(entry.bytes, short_name, 11);
    const u8 checksum = short_name_checksum(short_name);
    auto length = [&](std::initializer_list<int> ordinals) {
        long_name name;
        for (const int ordinal : ordinals) {
            // Odd ordinals carry the first 13 characters and even ones the last 2; byte 0 then
            // gets the ordinal under test. 0x40 in it marks the last part, which comes first in a
            // directory.
            directory_entry part = long_name_part("A long name.txt", 15, ordinal % 2 ? 1 : 2, checksum);
            part.bytes[0] = u8(ordinal);
            name.add(part);
        }
        return name.length(entry);
    };
    EXPECT_EQ(length({0x42, 1}), 15u);
    // 0x44 promises four parts, but 0x42 starts a new name, and that one is complete.
    EXPECT_EQ(length({0x44, 3, 0x42, 1}), 15u);
    EXPECT_EQ(length({0x42}), 0u);
    EXPECT_EQ(length({0x42, 2}), 0u);
    EXPECT_EQ(length({1}), 0u);
    EXPECT_EQ(length({0x40}), 0u);
    EXPECT_EQ(length({0x42, 0}), 0u);
    EXPECT_EQ(length({0x42, 1, 0}), 0u);
    EXPECT_EQ(length({0x7F, 62}), 0u);
    // In order, but 24 characters need no more than two parts.
    EXPECT_EQ(length({0x43, 2, 1}), 0u);
}

}  // namespace mv
