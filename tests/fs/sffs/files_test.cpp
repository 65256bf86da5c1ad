/*
 * Stores files through FileHandler on a store that starts as a bare log header, and checks the
 * result codes, the blocks taken and the bytes that reach the flash. A file is created with its
 * full size, written and closed. Only a close with everything written puts it in place of the old
 * one; a short or failed write makes close return 1 and leaves the old contents. The bodies given
 * to with_store run on a mounted store, and a second with_store in a test shows what a new mount
 * still finds.
 */
#include "tests/fs/sffs/store_test.h"

namespace mv {
namespace {

struct StoreFiles : StoreTest {
    StoreFiles() { put(0, header()); }
};

TEST_F(StoreFiles, TakeWholePrimariesFirstThenSecondaries) {
    with_store([] {
        // A block number has the primary in its low byte and the secondary in its high byte, with
        // 0xFF for a whole primary. A primary holds 128 secondaries of 0x1000 bytes, and the log
        // covers the first 0x40 in primaries 0 and 1. So 0x7F000 bytes take 62 secondaries from
        // 0x42 in primary 0, 64 in primary 1 and one in primary 2. Eight bytes more need 128
        // secondaries, which is a whole primary.
        const struct {
            u32 size, blocks, first, last;
        } cases[] = {
            {0x1008, 2, 0x4000, 0x4100},
            {0x7F000, 127, 0x4200, 0x0002},  // the rest of primary 0, all that 1 has, and on
            {0x7F008, 1, 0xFF03, 0xFF03},
            {0x80008, 2, 0xFF04, 0x0102},
        };
        for (const auto& c : cases) {
            const std::string name = std::to_string(c.size);
            ASSERT_EQ(store(name, pattern(c.size, c.size)), 0);
            const std::vector<u32> blocks = blocks_of(name);
            EXPECT_EQ(std::tuple(blocks.size(), blocks.front(), blocks.back()),
                      std::tuple(c.blocks, c.first, c.last));
            EXPECT_TRUE(load(name) == pattern(c.size, c.size)) << name;
        }
        // A link adds a name but no contents, hence five names for four files. The sizes add up to
        // 0x17F018 used bytes, while the blocks behind them add up to 0x2000 + 0x7F000 + 0x80000 +
        // 0x81000 = 0x182000.
        FileHandler::link("second", "4104");
        const fsInfo_t u = usage();
        EXPECT_EQ((std::vector{u.totalBytes, u.usableBytes, u.fileSysBytes, u.usedBytes, u.allocatedBytes,
                               u.numNames, u.numFiles}),
                  (std::vector<u32>{SIZE, SIZE - 0xFF000, 0x40000, 0x17F018, 0x182000, 5, 4}));
    });
}

TEST_F(StoreFiles, LeaveRoomToEmptyAPrimaryAndGiveBackWhatARefusedOneTook) {
    with_store([] {
        FileHandler all, more;
        store("old", "contents");
        // "old" holds one secondary already, so this is exactly what is left. The first size below
        // is so near the top of 32 bits that rounding it up to whole blocks would wrap to 0.
        const u32 room = usage().usableBytes - SECONDARY;
        for (const u32 size : {0xFFFFFFF8, 15 * PRIMARY, room + 8})
            EXPECT_EQ(all.create("old", size), 5) << size;
        EXPECT_EQ(load("old"), "contents");
        // This can succeed only if the three refusals above have kept no block.
        EXPECT_EQ(all.create("all", room), 0);
        EXPECT_EQ(more.create("more", 8), 5);
        EXPECT_EQ(all.close(), 1);
        EXPECT_EQ(FileHandler::service(), 1) << "nothing was written";
        expect_nothing_lost();
    });
}

TEST_F(StoreFiles, AreRefusedBySizeAndByFullTables) {
    with_store([] {
        FileHandler file;
        EXPECT_EQ(file.create("a", 0), 6);
        EXPECT_EQ(file.create("a", 12), 7);
        EXPECT_EQ(file.open("a"), 2);
        EXPECT_EQ(file.close(), 1);
        for (int i = 0; i < 500; ++i) ASSERT_EQ(store(std::to_string(i), "12345678"), 0);
        // Ids run from 1 to 500. A new name finds no free name entry. An existing name passes that
        // check, but its new contents need an entry of their own while the old ones are still in
        // force, hence the different code.
        EXPECT_EQ(file.create("500", 8), 2);
        EXPECT_EQ(file.create("499", 8), 4);
        EXPECT_EQ(FileHandler::link("500", "0"), 1);
    });
    with_store([] { EXPECT_EQ(files().size(), 500u); });
}

TEST_F(StoreFiles, MoveWholeElementsAndProgramWholeGroups) {
    with_store([] {
        FileHandler file;
        char text[32] = {};
        ASSERT_EQ(file.create("a name of more than 16", 24), 0);
        EXPECT_EQ(write(file, "012"), 3);
        // Three bytes don't fill a group of 8, so they wait in memory and the flash is still
        // blank. The next five complete the group, and it is programmed.
        EXPECT_EQ(image(LOG_SIZE, 1), "\xFF");
        EXPECT_EQ(write(file, "34567"), 5);
        EXPECT_EQ(image(LOG_SIZE, 9), "01234567\xFF");
        EXPECT_EQ(write(file, "8"), 1);
        EXPECT_EQ(file.tell(), 9u);
        EXPECT_EQ(file.readWrite(text, 1, 1, true), 0);
        // Nine of the 24 bytes are written, so only 15 of these 18 fit.
        EXPECT_EQ(write(file, "9abcdefghijklmnopq"), 15);
        EXPECT_EQ(file.close(), 0);

        // Names count up to 16 characters, and both of these begin with "a name of more t".
        ASSERT_EQ(file.open("a name of more tricks"), 0);
        EXPECT_EQ(write(file, "x"), 0);
        EXPECT_EQ(file.readWrite(nullptr, 1, 1, true), 0);
        EXPECT_EQ(file.readWrite(text, 0, 1, true), 0);
        // 10 * 0x80000000 is 0 in 32 bits, so the count has to be limited without that product.
        // The 24 bytes hold two whole elements of 10; the 4 left over are no element of 10, but
        // four of 1.
        EXPECT_EQ(file.readWrite(text, 10, 0x80000000, true), 2);
        EXPECT_EQ(file.readWrite(text, 10, 1, true), 0);
        EXPECT_EQ(file.readWrite(text + 20, 1, 10, true), 4);
        EXPECT_STREQ(text, "0123456789abcdefghijklmn");
        EXPECT_EQ(files().begin()->first, "a name of more t");
    });
}

TEST_F(StoreFiles, ThatAreOpenAreLeftAlone) {
    with_store([] {
        FileHandler file, other;
        store("old", "contents");
        store("linked", "contents");
        FileHandler::link("twin", "linked");
        for (const char* name : {"new", "old", "linked"}) {
            ASSERT_EQ(file.create(name, 16), 0);
            EXPECT_EQ(std::tuple(other.open(name), other.create(name, 8), FileHandler::link("x", name),
                                 FileHandler::remove(name)),
                      std::tuple(3, 3, 2, 2))
                << name;
            write(file, "too short");
            EXPECT_EQ(file.close(), 1);
        }
        EXPECT_EQ(files(), (Files{{"old", "contents"}, {"linked", "contents"}, {"twin", "contents"}}));

        // An open reader admits other readers and new links, but no replacement, not even under
        // the other name of the same contents.
        ASSERT_EQ(file.open("twin"), 0);
        EXPECT_EQ(load("twin"), "contents");
        EXPECT_EQ(other.create("linked", 8), 3);
        EXPECT_EQ(FileHandler::remove("twin"), 2);
        EXPECT_EQ(FileHandler::link("third", "twin"), 0);
    });
}

TEST_F(StoreFiles, LastAsLongAsOneOfTheirNames) {
    with_store([] {
        store("a", "contents");
        for (const char* name : {"b", "c", "d"}) EXPECT_EQ(FileHandler::link(name, "a"), 0);
        EXPECT_EQ(FileHandler::link("b", "a"), 1);
        EXPECT_EQ(FileHandler::link("e", "none"), 1);
        EXPECT_EQ(FileHandler::remove("none"), 1);
        EXPECT_EQ(FileHandler::remove("a"), 0);
        store("b", "replaced");
    });
    with_store([] {
        EXPECT_EQ(files(), (Files{{"b", "replaced"}, {"c", "contents"}, {"d", "contents"}}));
        FileHandler file;
        ASSERT_EQ(file.create("c", 8), 0);
        // "c" and "d" share the old contents, so after this "c" is their last name and the close
        // below has to free them.
        EXPECT_EQ(FileHandler::remove("d"), 0) << "the other name goes meanwhile";
        write(file, "the last");
        EXPECT_EQ(file.close(), 0);
        EXPECT_EQ(usage().numFiles, 2u);
    });
}

TEST_F(StoreFiles, ThatTheFlashDidNotTakeLeaveTheOldOne) {
    with_store([] {
        store("a", "contents");
        FileHandler file;
        ASSERT_EQ(file.create("a", 3 * SECONDARY), 0);
        fail_steps(33, 33);  // in the second block
        EXPECT_EQ(write(file, pattern(3 * SECONDARY, 1)), int(SECONDARY));
        // 270336 is 0x42000, secondary 0x42 of primary 0: "contents" has 0x40, and this file
        // begins at 0x41.
        EXPECT_TRUE(printed("sf2_program: error -> offset 270336  length 4096"));
        EXPECT_EQ(write(file, pattern(2 * SECONDARY, 1)), 0);
        EXPECT_EQ(file.close(), 1);
        EXPECT_EQ(load("a"), "contents");

        ASSERT_EQ(file.create("a", 8), 0);
        // '8' is 0x38, which could still be programmed over 0xFE, yet the group must be refused.
        // The first three bytes are only buffered, so the failure shows with the write that
        // completes the group.
        region()[0x43007] = 0xFE;  // the first block that was not touched
        EXPECT_EQ(write(file, "123"), 3);
        EXPECT_EQ(write(file, "45678"), 0);
        EXPECT_EQ(file.close(), 1);
        EXPECT_EQ(load("a"), "contents");
        EXPECT_EQ(store("a", "at last."), 0);
    });
}

}  // namespace
}  // namespace mv
