/*
 * Checks the ways to files on a CompactFlash card: device files and directories under "cf:" names,
 * streams, path helpers and the card's self test. A volume is made before the card is mounted, and
 * run_with_card prepares the device files before each body. After the run, check_volume and get
 * look at the image from outside, so several tests check what really reached the card and not just
 * what the calls returned.
 */
#include "fs/media/cf_file.h"

#include "fs/devfile/paths.h"
#include "fs/streams/file_stream.h"
#include "tests/support/storage/compact_flash_test.h"
#include "tests/support/texts.h"

namespace mv {
namespace {

class CfFile : public CompactFlashTest {
  protected:
    CfFile() { make_volume("-F 16 -s 4", 20'000); }

    void run_with_card(Body body) {
        run_mounted([&] {
            devfile_init();
            body();
        });
    }
};

TEST_F(CfFile, ADeviceFileTakesDataWhereItsHandleIsAndAStreamWhereItWasSought) {
    run_with_card([] {
        char got[20] = {};
        card_devfile_t f;
        ASSERT_EQ(devfile_open(&f, "cf:raw", 'w'), 0);
        EXPECT_EQ(devfile_write(&f, 0, "one,", 4), 4);
        // The offset given to a write is ignored: "two," lands behind "one," although 0 is passed.
        // The read does go to its offset 2 and leaves the handle at 5, so "55" replaces "wo" and
        // the file ends as "one,t55,".
        EXPECT_EQ(devfile_write(&f, 0, "two,", 4), 4);
        EXPECT_EQ(devfile_read(&f, 2, got, 3), 3);
        EXPECT_STREQ(got, "e,t");
        EXPECT_EQ(devfile_size(&f), 8);
        EXPECT_EQ(devfile_write(&f, 0, "55", 2), 2);
        EXPECT_EQ(devfile_read(&f, 9, got, 1), 0);
        EXPECT_EQ(devfile_close(&f), 0);

        EFileStream s;
        ASSERT_EQ(s.open("stream", 'w'), 0);
        EXPECT_EQ(s.write("size? data", 10), 10);
        // A stream writes where it was sought: "!" replaces the "?" at 4, and after the seek to
        // 10, the end, the text grows.
        EXPECT_EQ(s.seek(4, 0), 4);
        EXPECT_EQ(s.write("!", 1), 1);
        EXPECT_EQ(s.seek(10, 0), 10);
        EXPECT_EQ(s.write(" end", 4), 4);
        EXPECT_EQ(s.close(), 0);
    });
    check_volume();
    EXPECT_TRUE(get() == (Files{{"raw", text_bytes("one,t55,")}, {"stream", text_bytes("size! data end")}}));
}

TEST_F(CfFile, DirectoriesAreMadeOnceAndListed) {
    put({{"fonts/ONE.TTF", pattern(5000, 1)}, {"fonts/a name of 24 letters.bin", pattern(7, 2)}});
    run_with_card([] {
        card_devfile_t f;
        struct {
            // The order counts: "cf:new" can be made once and then fails, and "cf:new/in" needs it
            // to exist. A missing parent and the root itself are refused.
            const char* name;
            int result;
        } const made[] = {{"cf:fonts", -1}, {"cf:fonts/", -1}, {"cf:new", 0}, {"cf:new", -1},
                          {"cf:new/in", 0}, {"cf:no/in", -1},  {"cf:", -1}};
        for (const auto& m : made) EXPECT_EQ(devfile_mkdir(&f, m.name), m.result) << m.name;

        cf_dirent e;
        // The entry starts full of 0xFF, so a name without its terminator or a size left unset
        // would show up in the map.
        memset(&e, 0xFF, sizeof e);
        ASSERT_EQ(devfile_opendir(&f, "cf:fonts/"), 0);
        std::map<std::string, u32> found;
        while (devfile_readdir(&f, 0, &e) == 1) found[e.name] = e.size;
        EXPECT_EQ(found, (std::map<std::string, u32>{{"ONE.TTF", 5000}, {"a name of 24 letters.bin", 7}}));
        EXPECT_EQ(devfile_closedir(&f), 0);

        EXPECT_TRUE(path_dir_exists("cf:new\\in"));
        EXPECT_TRUE(path_dir_exists("cf:"));
        EXPECT_FALSE(path_dir_exists("cf:new/out"));
        EXPECT_FALSE(path_dir_exists("new"));
        // Only the part before the last separator is made, and both kinds of slash separate, so
        // "file" itself does not appear.
        EXPECT_EQ(path_mkdirs("cf:new/out\\and on/file"), 0);
        EXPECT_TRUE(path_dir_exists("cf:new/out/and on"));
        EXPECT_FALSE(path_dir_exists("cf:new/out/and on/file"));
        // The name matches ONE.TTF whatever its case. That is a file, so no directory can take its
        // place.
        EXPECT_EQ(path_mkdirs("cf:fonts/one.ttf/file"), -1);
    });
    check_volume();
}

TEST_F(CfFile, StreamsReadAndWriteTheCard) {
    const Bytes content = pattern(50'000, 1);
    Files files = {{"background_1.bmp", content}, {"old", pattern(9000, 2)}};
    put(files);
    run_with_card([&] {
        static CFFileStream s;
        static u8 got[60'000];
        // The same file opens with and without the "cf:" in front.
        for (const char* name : {"cf:background_1.bmp", "background_1.bmp"}) {
            ASSERT_EQ(s.open(name, 'r'), 0);
            EXPECT_EQ(s.size(), content.size());
            EXPECT_EQ(s.read(got, sizeof got), int(content.size()));
            EXPECT_EQ(memcmp(got, content.data(), content.size()), 0);
            EXPECT_EQ(s.read(got, 1), 0);
            EXPECT_EQ(s.seek(40'000, 0), 40'000);
            // Looking ahead does not move the position, so the next byte taken is still the one at
            // 40'000.
            EXPECT_EQ(s.rdbuf()->peek(got, 2), 2u);
            EXPECT_EQ(got[1], content[40'001]);
            EXPECT_EQ(s.rdbuf()->sbumpc(), content[40'000]);
            EXPECT_EQ(s.write("x", 1), 0);
            EXPECT_EQ(s.close(), 0);
            EXPECT_EQ(s.read(got, 1), 0);
        }
        EXPECT_EQ(s.open("none", 'r'), -1);
        EXPECT_FALSE(s.is_open());

        // Opening for writing drops the 9000 old bytes. "N" then overwrites the first letter,
        // while the "?" waits in the small buffer and abandon throws it away, so "New!" is all
        // that remains.
        ASSERT_EQ(s.open("cf:old", 'w'), 0);
        EXPECT_EQ(s.write("new!", 4), 4);
        EXPECT_EQ(s.seek(0, 0), 0);
        EXPECT_EQ(s.write("N", 1), 1);
        u8 buffer[10];
        s.rdbuf()->setbuf(buffer, sizeof buffer);
        s.rdbuf()->sputc('?');
        EXPECT_EQ(s.rdbuf()->abandon(), 0);
    });
    check_volume();
    files["old"] = text_bytes("New!");
    EXPECT_TRUE(get() == files);
}

TEST_F(CfFile, NamesThatAreTooLongAreRefused) {
    // Each part is 21 characters with its slash, so four has 84 and the names have 104, 105, 120
    // and 121, not counting "cf:". A device file opens up to 104 of them and a stream up to 120.
    const std::string part = std::string(20, 'd') + "/", four = part + part + part + part;
    const std::string names[] = {four + std::string(20, 'x'), four + std::string(21, 'x'),
                                 four + part + std::string(15, 'x'), four + part + std::string(16, 'x')};
    for (const std::string& name : names) put({{name, text_bytes("text")}});
    run_with_card([&] {
        const bool by_device[] = {true, false, false, false}, by_stream[] = {true, true, true, false};
        for (int i = 0; i < 4; ++i) {
            card_devfile_t f;
            static CFFileStream s;
            EXPECT_EQ(devfile_open(&f, ("cf:" + names[i]).c_str(), 'r') == 0, by_device[i]) << i;
            EXPECT_EQ(s.open(names[i].c_str(), 'r') == 0, by_stream[i]) << i;
        }
        card_devfile_t f;
        // Making a directory has its own limit: 105 + 7 = 112 characters are refused and 111 are
        // accepted.
        EXPECT_EQ(devfile_mkdir(&f, ("cf:" + four + part + "1234567").c_str()), -1);
        EXPECT_EQ(devfile_mkdir(&f, ("cf:" + four + part + "123456").c_str()), 0);
    });
}

TEST_F(CfFile, TheSelfTestSeesACardThatFails) {
    run_with_card([] {
        static fs_handle h;
        char got[10] = {};
        EXPECT_EQ(cf_test_read_file(&h, "/card1/test", 0, got, 9), -1);
        EXPECT_EQ(cf_test_create_file(&h, "/card1/test", 0, "0123", 4), 0);
        // Writing at offset 2 keeps what is before it, so "0123" becomes "01abcd". Read from
        // offset 1 that gives 5 bytes, and the zeroed buffer ends the text.
        EXPECT_EQ(cf_test_create_file(&h, "/card1/test", 2, "abcd", 4), 0);
        EXPECT_EQ(cf_test_read_file(&h, "/card1/test", 1, got, 9), 5);
        EXPECT_STREQ(got, "1abcd");
        EXPECT_EQ(cf_size_of_path(&h, "/card1/test"), 6u);
        EXPECT_EQ(cf_test_create_file(&h, "/card1/none/test", 0, "0", 1), -1);
        EXPECT_TRUE(printed("file create failed.../card1/none/test"));
        // From here on each sector access finds the card pulled, so nothing that needs the card
        // can follow.
        socket().on_sector = [](u32) { return board::AtaSocket::PULLED; };
        EXPECT_LT(cf_test_create_file(&h, "/card1/test", 0, "0123", 4), 0);
    });
}

}  // namespace
}  // namespace mv
