/*
 * Reads the version that an image carries in a table of keys and values at its end. kobu_init()
 * takes the values from a file in the flash archive, and the getters and the banner then show
 * them. kobu_set_default() steps in where that failed. The reader functions walk the same table
 * directly, and damaged images show which error belongs to which fault.
 */
#include "lib/util/images/kobu.h"

#include "fs/flash/archive.h"
#include "tests/support/card_test.h"
#include "tests/support/storage/card_flash.h"

namespace mv {

// Stores the given files as an archive in the card's flash and runs the body on the card. The
// archive must be in place before its base is set, and the console is cleared last, so that
// lines() in a body holds that body's messages alone.
class KobuTest : public CardTest {
  protected:
    void run_with(const std::vector<tools::ArchiveFile>& files, Body body) {
        run([&] {
            put_archive(files);
            bflf_set_base(0xF0000000, ARCHIVE_OFFSET);
            clear_console();
            body();
        });
    }
};

TEST_F(KobuTest, TheImageSaysItsVersion) {
    // The table follows 1000 bytes of contents. A value of 127 characters and an empty pair lie
    // between the wanted keys, and both must be stepped over.
    const auto image = tools::identified_image(tools::Bytes(1000, 7), {{"TRVX_MAJOR", "12"},
                                                                       {"OTHER", std::string(127, 'x')},
                                                                       {"", ""},
                                                                       {"TRVX_POINT", "3"},
                                                                       {"TRVX_RCNUM", "4"},
                                                                       {"TRVX_TXTVER", "12.0.3 beta"}});
    run_with({{"runtime", image}}, [] {
        EXPECT_STREQ(kobu_get_version(), "KOBU NOT INIT'D");
        EXPECT_EQ(kobu_init("runtime"), 0);
        const kobu_info unwanted = {1, 0, 0, 1, ""};
        // The default must change nothing, and print nothing, once an image has been read.
        kobu_set_default(&unwanted);
        EXPECT_EQ(lines(), "");
        EXPECT_EQ(kobu_get_major(), 12u);
        // The image has no minor number, so it counts as 0.
        EXPECT_EQ(kobu_get_minor(), 0u);
        EXPECT_EQ(kobu_get_point(), 3u);
        EXPECT_EQ(kobu_get_rcnum(), 4u);
        // The first line of the banner has room for 18 characters of the date, which ends it after
        // the hour. Build, branch and builder are not in the image and show their stand-by values.
        kobu_print_banner("Mon Jun 08 2020 15:18:19");
        EXPECT_EQ(lines(),
                  "********** Mon Jun 08 2020 15 *************\n"
                  "*\tVersion: 12.0.3 beta                      *\n"
                  "*\tBuild:   1                                *\n"
                  "*\tBranch:  unknown                          *\n"
                  "*\tDate:    Mon Jun 08 2020 15:18:19         *\n"
                  "*\tBuilder: dummy                            *\n"
                  "***************************************************\n");

        kobu_reader r;
        char value[256];
        ASSERT_EQ(kobu_open(&r, "runtime"), 0);
        EXPECT_STREQ(kobu_find(&r, "TRVX_POINT", value), "3");
        // A search goes on from where the last one stopped, so keys must be asked for in table
        // order, or the file opened again.
        EXPECT_EQ(kobu_find(&r, "TRVX_MAJOR", value), nullptr) << "it lies before the last one found";
        EXPECT_EQ(kobu_close(&r), 0);
        EXPECT_EQ(kobu_close(&r), -1);

        EXPECT_EQ(kobu_file_open(&r, "runtime", "w"), -1);
        ASSERT_EQ(kobu_file_open(&r, "runtime", "r"), 0);
        // Skips the 1000 bytes of contents, after which the first text is the first key.
        EXPECT_EQ(kobu_file_seek(&r, 1000, 0), 0);
        EXPECT_EQ(kobu_file_text(&r, value), 0);
        EXPECT_STREQ(value, "TRVX_MAJOR");
    });
}

TEST_F(KobuTest, ImagesWithoutASoundTableAreRefused) {
    const auto good = tools::identified_image({}, {{"TRVX_MAJOR", "5"}, {"TRVX_MINOR", "6"}});
    auto untagged = good, negative = good, behind = good, long_text = good;
    untagged.back() = 1;
    // The number that begins 16 bytes before the end has its highest byte first, so 0x80 here
    // makes it negative.
    negative[negative.size() - 16] = 0x80;
    behind[behind.size() - 14] = 1;
    // Each text has its length in the byte before it. The first pair takes 1 + 10 + 1 + 1 = 13
    // bytes, so byte 13 is the length of the second key, and 128 is one more than a text may have.
    long_text[13] = 128;  // of the second key
    run_with({{"short", tools::Bytes(15)},
              {"untagged", untagged},
              {"negative", negative},
              {"behind", behind},
              {"long", long_text}},
             [] {
                 kobu_reader r;
                 char key[256], value[256];
                 EXPECT_EQ(kobu_open(&r, "behind"), 0);
                 // Opening does not find this fault. It shows at the first read.
                 EXPECT_EQ(kobu_next(&r, key, value), -2);
                 EXPECT_EQ(kobu_open(&r, "long"), 0);
                 EXPECT_EQ(kobu_next(&r, key, value), 0);
                 // The first pair is still good, so the error comes with the second.
                 EXPECT_EQ(kobu_next(&r, key, value), -1);

                 // The codes tell a missing file, -10, from one too short or with a negative
                 // number, -11, and from one without its tag, -13.
                 EXPECT_EQ(kobu_init("missing"), -10);
                 EXPECT_EQ(kobu_init("short"), -11);
                 EXPECT_EQ(kobu_init("negative"), -11);
                 EXPECT_EQ(kobu_init("untagged"), -13);
                 const kobu_info record = {1, 0, 0, 1, ""};
                 kobu_set_default(&record);
                 // The default's version text is put together from the numbers in the record.
                 EXPECT_STREQ(kobu_get_version(), "1.0.0dev1");
                 EXPECT_TRUE(
                     lines().ends_with("kobu_init: could not open 'untagged'(-13)\n"
                                       "kobu_set_default: Using default revision '1.0.0dev1'\n"))
                     << lines();
             });
}

}  // namespace mv
