/*
 * Calls FileHandler::service() by hand, in starts without the thread, and checks which blocks each
 * pass moves, what gets erased and when a new log takes over. The tests begin from an erased
 * region with just a log header, or from records written straight into it, and bring the store
 * into a tight spot with files that are open, removed or unfinished. settle() then runs passes
 * until nothing is left to do, and a further start often shows what really reached the flash.
 */
#include "tests/fs/sffs/store_test.h"

namespace mv {
namespace {

struct StoreService : StoreTest {
    StoreService() { put(0, header()); }
};

TEST_F(StoreService, GathersLiveBlocksInTheFullestCleanPrimaryAndErasesUntilItWorks) {
    with_store([] {
        FileHandler filler;
        // create() claims its blocks before anything is written. Each of the first two primaries
        // has 64 blocks beside its log area, so 127 here and one for "first" use them up, and
        // "stale" starts at primary 2.
        ASSERT_EQ(filler.create("filler", 127 * SECONDARY), 0);
        store("first", pattern(SECONDARY, 1));
        store("stale", pattern(127 * SECONDARY, 2));
        store("live", pattern(SECONDARY, 3));
        store("fullest", pattern(70 * SECONDARY, 4));
        // Closing it unwritten gives up its 127 blocks.
        filler.close();
        FileHandler::remove("stale");
        // The high byte of an id is the block within its primary and the low byte is the primary:
        // 0x7F02 is block 127 of primary 2, right after the 127 of "stale".
        ASSERT_EQ(blocks_of("live"), std::vector{0x7F02u});

        EXPECT_EQ(FileHandler::service(), 1);
        // Block 70 of primary 3, the first one behind the 70 of "fullest".
        EXPECT_EQ(blocks_of("live"), std::vector{0x4603u});
        fail_steps(0, 0);
        EXPECT_EQ(FileHandler::service(), 0);
        EXPECT_EQ(blocks_of("first"), std::vector{0x4703u})
            << "with nothing stale left, the lightest is emptied";
        EXPECT_EQ(FileHandler::service(), 0);
        EXPECT_EQ(sffs::primBlkState[2], sffs::BLK_DEALLOCATED);
        settle();
        expect_nothing_lost();
    });
    EXPECT_TRUE(image(PRIMARY, 2 * PRIMARY) == Bytes(2 * PRIMARY, '\xFF'));
    with_store(
        [] { EXPECT_TRUE(load("live") + load("first") == pattern(SECONDARY, 3) + pattern(SECONDARY, 1)); });
}

TEST_F(StoreService, MovesTheBlocksOfOpenFilesAndLeavesUnfinishedOnesOutOfANewLog) {
    const Bytes data = pattern(2 * SECONDARY, 1);
    const auto story = [&](bool finish) {
        FileHandler fresh, replacing, reader;
        char read[9] = {};
        store("old", "contents");
        store("read", "the rest");
        // The first blocks given out lie beside the log, so this one goes stale in the log's own
        // primary. Getting it back means erasing that primary, which takes a new log elsewhere.
        store("stale", "12345678");
        FileHandler::remove("stale");
        reader.open("read");
        reader.readWrite(read, 1, 4, true);
        fresh.create("fresh", 2 * SECONDARY);
        replacing.create("old", 8);
        write(fresh, data.substr(0, 100));
        const u32 log = sffs::fsid();
        settle();
        ASSERT_NE(sffs::fsid(), log);
        // The reader is halfway through its file when the passes run, and must find the other four
        // bytes wherever they are now.
        reader.readWrite(read + 4, 1, 4, true);
        EXPECT_STREQ(read, "the rest");
        // Here "fresh" has 100 of its 8192 bytes and the new "old" has none, so the next start
        // must list neither and still have the former "old".
        if (!finish) return;
        write(fresh, data.substr(100));
        write(replacing, "replaced");
        EXPECT_EQ(fresh.close() + replacing.close(), 0);
    };
    with_store([&] { story(false); });
    with_store([] { EXPECT_EQ(files(), (Files{{"old", "contents"}, {"read", "the rest"}})); });
    std::memset(region(), 0xFF, SIZE);
    put(0, header());
    with_store([&] { story(true); });
    with_store([&] {
        EXPECT_TRUE(files() == (Files{{"old", "replaced"}, {"read", "the rest"}, {"fresh", data}}));
    });
}

// In a full store, primary 0 has the old log and 64 live blocks, and primary 2 has 20 among stale ones.
TEST_F(StoreService, EmptiesThePrimaryOfTheNextLogFirstIfThereIsRoom) {
    for (const u32 moved_before : {0, 100}) {
        SCOPED_TRACE(moved_before);
        std::memset(region(), 0xFF, SIZE);
        put(0, header());
        with_store([&] {
            FileHandler open[3];
            store("first", "12345678");
            open[0].create("rest of both", 127 * SECONDARY);
            // "live" and "stale" fill a primary together, as 20 + 108 or 120 + 8 blocks. In the
            // second case 100 passes go first, so 20 live ones are left there either way.
            open[1].create("live", (moved_before + 20) * SECONDARY);
            store("stale", pattern((108 - moved_before) * SECONDARY, 1));
            ASSERT_EQ(open[2].create("all", usage().usableBytes - usage().allocatedBytes), 0);
            FileHandler::remove("stale");
            for (u32 i = 0; i < moved_before; ++i) FileHandler::service();
            sffs::copyFS();
            overflow_log();

            FileHandler::service();
            // 63 means that the pass took a block out of primary 0. After the 100 moves there is
            // too little room for its 64 blocks, and it is left alone.
            EXPECT_EQ(sffs::primBlkCount[0].alloc, moved_before ? 64u : 63u);
            settle();
            EXPECT_FALSE(sffs::fileSysOverflow);
            expect_nothing_lost();
        });
    }
}

TEST_F(StoreService, GoesOnWhenTheOnlyRoomIsBesideTheLog) {
    std::vector<u16> others;
    // An id with 0xFF in its high byte stands for a whole primary, so "big" takes the 14 primaries
    // from 2 to 15.
    for (u16 p = 2; p < SIZE / PRIMARY; ++p) others.push_back(0xFF00 | p);
    put(16, blocks_record(1, SIZE - 2 * PRIMARY, others) + name_record("big", 1) +
                blocks_record(2, 2 * SECONDARY, {0x4001, 0x4101}) + name_record("small", 2));
    // Block 64 of primary 0 and the place of the next log are both dirty. "small" must leave
    // primary 1 before that can be erased, and the blocks behind this one are all there is to take
    // it.
    put(LOG_SIZE, "stale");
    put(PRIMARY, "stale");
    with_store([] {
        settle();
        expect_nothing_lost();
    });
}

// The power goes again and again in the moves that follow a removal, and these have hardly any room.
TEST_F(StoreService, GivesAFullStoreItsRoomBack) {
    size = 6 * PRIMARY;
    for (const u32 passes : {0, 60, 122}) {
        SCOPED_TRACE(passes);
        std::memset(region(), 0xFF, size);
        put(0, header());
        u32& count = shared<u32>();
        with_store([&] {
            while (store(std::to_string(count), pattern(4 * SECONDARY, count)) == 0) ++count;
            FileHandler::remove("80");
        });
        for (u32 cut = 0; cut < 6; ++cut) {
            // Uses mounted() because these starts end with LEFT, which with_store() would report
            // as a failure.
            const board::End end = mounted([&] {
                for (u32 i = 0; i < (cut ? 0 : passes); ++i) FileHandler::service();
                // The counter belongs to the hook, so the 20 steps are counted afresh in each
                // start and after the extra passes of the first.
                board::flash_on_step([step = 0](auto, auto) mutable {
                    if (++step == 20) board::card_end(board::End::LEFT);  // half a block is copied
                    return 0u;
                });
                for (u32 i = 0; i < 2; ++i) FileHandler::service();
            });
            EXPECT_EQ(end, board::End::LEFT);
        }
        with_store([&] {
            for (u32 i = 0; i < count; i += 2) FileHandler::remove(std::to_string(i).c_str());
            settle();
            expect_nothing_lost();
            u32 stored = 0;
            while (store("new " + std::to_string(stored), pattern(4 * SECONDARY, 1)) == 0) ++stored;
            // There are (count + 1) / 2 even numbers below count, for example 0, 2 and 4 below 5.
            // "80" is one of them, so the room it gave up before the cuts has to be there too.
            EXPECT_EQ(stored, (count + 1) / 2);
        });
    }
}

TEST_F(StoreService, ChangesWaitInMemoryWhileTheLogIsFull) {
    with_store([] { store("a", "contents"); });
    fill_log(0);
    const auto change = [] {
        EXPECT_EQ(store("a", "replaced"), 0);
        EXPECT_EQ(FileHandler::link("b", "a"), 0);
        // A link is a second name for the same file, so it doesn't raise the number of files.
        EXPECT_EQ(usage().numFiles, 1u);
    };
    with_store(change);
    with_store([&] {
        // The first start made its changes without a pass, and they are gone. The second makes
        // them again and runs one.
        EXPECT_EQ(files(), (Files{{"a", "contents"}}));
        change();
        FileHandler::service();
    });
    // The old log's first two words are zeroed and a complete header stands in the other primary.
    EXPECT_EQ(image(0, 8) + image(PRIMARY, 16), words({0, 0}) + header());
    with_store([] { EXPECT_EQ(files(), (Files{{"a", "replaced"}, {"b", "replaced"}})); });
}

}  // namespace
}  // namespace mv
