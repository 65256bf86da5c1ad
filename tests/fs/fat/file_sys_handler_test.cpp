/*
 * Tests mounted volumes from the outside: a FAT image in memory is mounted in a slot, and the
 * handles a and b reach it through paths that begin with the volume's or the slot's name. The
 * tests follow reading and writing in items, listings, formatting and the search through the
 * mounts. Much of it is about lifetime: removing or formatting a medium makes open handles
 * useless, and a locked slot is closed to everybody else until it is released.
 */
#include "fs/media/file_sys_handler.h"

#include "tests/support/storage/fat_test.h"
#include "tests/support/threads.h"
#include "zyk/clock.h"

namespace mv {

class FileSystems : public FatTest {
  protected:
    // Runs a body with a card mounted as "card1" in slot "ata1".
    void run_with_card(std::function<void(MemoryMedium& card, int slot)> body) {
        // The image is made and filled first, because the medium serves its bytes from the mount
        // on.
        make_volume("-F 16 -s 4", 20'000);
        put({{"ten.txt", Bytes{'0', '1', '2', '3', '4', '5', '6', '7', '8', '9'}},
             {"fonts/a.bin", pattern(5000, 1)}});
        run([&] {
            MemoryMedium card(image);
            FileSysHandler::init(0, 0);
            const int slot = FileSysHandler::attach_media("ata1");
            FileSysHandler::mount(slot, "card1", &card, 1);
            body(card, slot);
        });
    }
    static inline fs_handle a, b;
};

TEST_F(FileSystems, FindAVolumeByItsNameAndByItsSlot) {
    run_with_card([&](MemoryMedium&, int) {
        EXPECT_EQ(a.open("/card1/fonts/a.bin"), 0);
        EXPECT_EQ(b.open("/ata1/fonts/a.bin"), 0);
        u8 from_a[100], from_b[100];
        EXPECT_EQ(a.read(from_a, 1, 100), 100u);
        EXPECT_EQ(b.read(from_b, 1, 100), 100u);
        EXPECT_EQ(memcmp(from_a, from_b, 100), 0);

        // -2 means that no volume fits, and a name that merely begins alike, such as "card",
        // doesn't. -1 comes from the volume, with the reason in err, and -3 is for names that
        // can't be used at all. "/card1" lacks the slash that ends a volume's name.
        struct {
            std::string path;
            int result, err;
        } const refused[] = {
            {"card1/ten.txt", -2, 0},
            {"/card1", -2, 0},
            {"/card2/ten.txt", -2, 0},
            {"/card/ten.txt", -2, 0},
            {"/card1/ten", -1, NET_NO_FILE},
            {"/card1/fonts", -1, NET_IS_A_DIRECTORY},
            {"/card1/ten.txt/x", -1, NET_NOT_A_DIRECTORY},
            {"/card1/" + std::string(121, 'x'), -3, NET_NAME_TOO_LONG},
            {"/card1/\t", -3, NET_INVALID_PARAMETER},
        };
        for (const auto& r : refused) {
            EXPECT_EQ(a.open(r.path.c_str()), r.result) << r.path;
            EXPECT_EQ(a.err, r.err) << r.path;
        }
        char found[64];
        // Given a bare name, it looks through the mounted volumes and returns the full path of the
        // file that it has opened.
        EXPECT_EQ(a.find_open("ten.txt", found, sizeof found), 0);
        EXPECT_STREQ(found, "/card1/ten.txt");
        EXPECT_EQ(b.find_open("none.txt", found, sizeof found), -1);
    });
}

TEST_F(FileSystems, MoveWholeItemsAtAPosition) {
    run_with_card([&](MemoryMedium&, int) {
        char text[16] = {};
        ASSERT_EQ(a.open("/card1/ten.txt"), 0);
        // Ten bytes hold two whole items of 4. The last two bytes are passed as well, so the
        // position is 10.
        EXPECT_EQ(a.read(text, 4, 3), 2u);
        EXPECT_EQ(a.tell(), 10u);
        // The offset is unsigned but wraps as intended: 10 - 3 is 7.
        a.seek(u64(-3), 2);
        EXPECT_EQ(a.read(text, 1, 16), 3u);
        EXPECT_EQ(std::string(text, 3), "789");
        a.seek(1, 0);
        // One further from where it is, so "AB" lands at 2 and 3.
        a.seek(1, 1);
        EXPECT_EQ(a.write("AB", 2, 1), 1u);
        a.seek(0x1'0000'0000, 0);  // not the file's start again
        EXPECT_EQ(a.read(text, 1, 1), 0u);
        EXPECT_EQ(a.write("C", 1, 1), 0u);
        EXPECT_EQ(a.close(), 0);
        ASSERT_EQ(a.open("/card1/ten.txt"), 0);
        EXPECT_EQ(a.gets(text, sizeof text), 10);
        EXPECT_STREQ(text, "01AB456789");
        EXPECT_EQ(a.gets(text, sizeof text), -1);
        a.seek(0, 0);
        // The result is the length of the whole line, 10, though only four characters and the zero
        // fit.
        EXPECT_EQ(a.gets(text, 5), 10);
        EXPECT_STREQ(text, "01AB") << "what there is room for";
        fs_stats s;
        ASSERT_EQ(a.stats(&s), 0);
        // Two items of 4, the three bytes from the end, and the line twice, in full even where it
        // was cut. The counts go on although the file was closed and opened again in between.
        EXPECT_EQ(s.bytes_read, 8u + 3 + 2 * 10);
        EXPECT_EQ(s.bytes_written, 2u);
    });
}

TEST_F(FileSystems, ListMountPointsAndFiles) {
    run_with_card([&](MemoryMedium&, int) {
        fs_dirent e;
        // The empty path lists the volumes themselves.
        EXPECT_EQ(a.opendir(""), 0);
        for (int round = 0; round < 2; ++round) {
            EXPECT_EQ(a.readdir(&e), 0);
            EXPECT_STREQ(e.name, "/card1/");
            // After the end the listing begins again, which the second round relies on.
            EXPECT_EQ(a.readdir(&e), -1);
        }
        EXPECT_EQ(a.opendir("/ata1/fonts/"), 0);  // a slot's name will do
        EXPECT_EQ(a.readdir(&e), 0);
        // The file was put there as "a.bin"; the volume lists its short name in capitals.
        EXPECT_STREQ(e.name, "A.BIN");
        EXPECT_EQ(e.size64, 5000u);
        EXPECT_EQ(a.readdir(&e), -1);
        u8 byte = 0;
        EXPECT_EQ(a.write(&byte, 1, 1), 0u);  // a directory is no file
        // A handle on a directory is ended by closedir(), not by close().
        EXPECT_EQ(a.close(), -1);
        a.closedir();
        EXPECT_EQ(a.opendir("/none/"), -1);
        EXPECT_EQ(a.readdir(&e), -1);
    });
}

TEST_F(FileSystems, ForgetHandlesOfAMediumThatLeft) {
    run_with_card([&](MemoryMedium& card, int slot) {
        u8 byte = 0;
        ASSERT_EQ(a.create("/card1/new.txt"), 0);
        ASSERT_EQ(a.write("unwritten", 1, 9), 9u);
        FileSysHandler::media_removed(slot);
        EXPECT_EQ(a.read(&byte, 1, 1), 0u);
        EXPECT_EQ(b.open("/card1/ten.txt"), -2);
        FileSysHandler::mount(slot, "card1", &card, 1);
        // The same card is back in the same slot, but the old handle stays dead. Otherwise it
        // could write with what it knew of the earlier mount.
        EXPECT_EQ(a.write(&byte, 1, 1), 0u);
        EXPECT_EQ(a.tell(), 0u);
        EXPECT_EQ(a.close(), -1);
        EXPECT_EQ(b.open("/card1/ten.txt"), 0);
    });
}

TEST_F(FileSystems, FormatACard) {
    run_with_card([&](MemoryMedium& card, int slot) {
        int err;
        ASSERT_EQ(a.open("/card1/ten.txt"), 0);
        EXPECT_EQ(FileSysHandler::format("/card1/", &err), 0);
        EXPECT_EQ(a.close(), -1);
        EXPECT_EQ(a.open("/card1/ten.txt"), -1);
        EXPECT_EQ(a.create("/card1/new.txt"), 0);
        EXPECT_EQ(a.close(), 0);

        // A volume that does not mount can be formatted by its slot only, and has its name again then.
        FileSysHandler::media_removed(slot);
        // Without its first sector the volume can't be recognized, so the mount that follows
        // fails.
        memset(card.bytes, 0, 512);
        FileSysHandler::mount(slot, "card1", &card, 1);
        EXPECT_EQ(FileSysHandler::format("/card1/", &err), -1);
        EXPECT_EQ(err, NET_NO_FILE);
        EXPECT_EQ(FileSysHandler::format("/ata1/", &err), 0);
        EXPECT_EQ(a.create("/card1/new.txt"), 0);
        EXPECT_EQ(a.close(), 0);

        // Nobody else gets at a card that is being formatted.
        EXPECT_EQ(FileSysHandler::lock_media(slot), 0);
        // 1 says that somebody has it already.
        EXPECT_EQ(FileSysHandler::lock_media(slot), 1);
        EXPECT_EQ(a.open("/card1/new.txt"), -2);
        EXPECT_EQ(a.open("/ata1/new.txt"), -2);
        EXPECT_EQ(FileSysHandler::format("/ata1/", &err), -1);
        FileSysHandler::release_media(slot);
        EXPECT_EQ(a.open("/card1/new.txt"), 0);

        // The card disappears in the middle of the format. Mounting it again afterwards fails too,
        // hence the second line on the console.
        card.sectors_until_pulled = 10;
        clear_console();
        EXPECT_EQ(FileSysHandler::format("/card1/", &err), -1);
        EXPECT_EQ(lines(), "format failed: input/output error\ncard1 is not mounted: it can't be read\n");
        FileSysHandler::media_removed(slot);
        // With no medium in the slot, the slot's name doesn't help either.
        EXPECT_EQ(FileSysHandler::format("/ata1/", &err), -1);
        EXPECT_EQ(err, NET_NO_FILE);
    });
}

TEST_F(FileSystems, AreFoundOneAfterTheOther) {
    run_with_card([&](MemoryMedium&, int slot) {
        char name[32];
        // The result is where to go on, one more than the slot found, so 0 is free to mean that
        // there are no more.
        EXPECT_EQ(FileSysHandler::next_mount(name, sizeof name, 0), slot + 1);
        EXPECT_STREQ(name, "/card1/");
        EXPECT_EQ(FileSysHandler::next_mount(name, sizeof name, slot + 1), 0);
        EXPECT_EQ(FileSysHandler::next_mount_name(name, sizeof name, 0), slot + 1);
        EXPECT_STREQ(name, "card1");
        EXPECT_EQ(FileSysHandler::fs_type_of_mount("/card1/x"), 1);
        EXPECT_EQ(FileSysHandler::fs_type_of_mount("/card2/x"), -1);

        // One that is in use is waited for, but not for ever.
        for (const u32 hold_ms : {10, 200}) {
            start_thread("holder", 10, [&] {
                FileSysHandler::lock_mount(slot);
                sleep_ms(hold_ms);
                FileSysHandler::unlock_mount(slot);
            });
            const u64 start = uptime_ms();
            // It waits up to 100 ms: a lock held for 10 ms is outlasted, one held for 200 ms makes
            // the search end with 0.
            EXPECT_EQ(FileSysHandler::next_free_mount(name, sizeof name, 0), hold_ms < 100 ? slot + 1 : 0);
            EXPECT_NEAR(double(uptime_ms() - start), std::min(hold_ms, 100u), 2);
        }
    });
}

TEST(FilePaths, AreTakenApart) {
    EXPECT_STREQ(FileSysHandler::basename("/card1/fonts/a"), "a");
    EXPECT_STREQ(FileSysHandler::basename("a"), "a");
    char path[16];
    FileSysHandler::sibling_path(path, sizeof path, "/card1/b/a", 0, "c");
    EXPECT_STREQ(path, "/card1/b/c");
    FileSysHandler::sibling_path(path, sizeof path, "b/a", 0, "c");
    // Without a slash in front, the directory isn't kept.
    EXPECT_STREQ(path, "c");
}

}  // namespace mv
