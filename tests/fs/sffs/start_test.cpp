/*
 * Starts the store in the ways a card can meet it: without its mark, with it, with a block that
 * fails to erase, and with too small a region. Most tests use with_thread(), which goes through
 * sffs_init_128k() and so includes formatting and the background thread, and they compare the
 * printed lines as well as the files. A later with_store() then reads the result back with no
 * thread and no failing steps.
 */
#include "tests/fs/sffs/store_test.h"
#include "zyk/clock.h"

namespace mv {
namespace {

using StoreStart = StoreTest;

TEST_F(StoreStart, FormatsOnlyWithoutItsMarkAndWritesItsRecordsSo) {
    put(0, Bytes(SIZE, 0x55));
    with_thread([] {
        std::string expected =
            "sf2_init: FLASH SIZE 08000000  SFFS BASE 07000000\nStorage flash not formatted.\n"
            "Format begin - Suspending the SFFS thread\nFormatting the SFFS - please wait until "
            "complete...\n";
        for (u32 i = 0; i < 64; ++i) {
            char line[80];
            const u32 at = BASE + i * 0x20000;
            snprintf(line, sizeof line, "block: %02u, seek_1: %08u (0x%08x), erase 131072 bytes\n", i, at,
                     at);
            // The line for each full MiB comes before blocks 8, 16 and so on up to 56, seven times
            // in all; none follows block 63.
            expected += (i && i % 8 == 0 ? "1 MB erased\n\n" : "") + std::string(line);
        }
        expected += "Please wait while the filesys is serviced...\n" + std::string(16, '.') +
                    "Format complete. Recording state to nv.\nStarting the SFFS thread\n";
        EXPECT_EQ(lines().substr(lines().find("sf2_init")), expected);
        EXPECT_EQ(store("a", "0123456789abcdef"), 0);
        // A header of 16 bytes, a blocks record of 32 and a name record of 32.
        EXPECT_EQ(sffs::fileSysLastAddr, 80u);
    });
    Bytes expected(SIZE, '\xFF');
    expected.replace(
        0, 80, words({0xFFFFFFFF, 0x0FFFFFCF, 0,          1,                                   //
                      0xFFFFFFFF, 0x0FFFFFF3, 0x00010001, 0x10, 0x40000000, 0, 0,          0,  //
                      0xFFFFFFFF, 0x0FFFFFFC, 0x61000000, 0,    0,          0, 0x0001FFFF, 0xFFFFFFFF}));
    // The blocks record names block 0x4000, that is block 64 of primary 0, and 64 * 0x1000 is
    // 0x40000.
    expected.replace(0x40000, 16, "0123456789abcdef");
    // Comparing the log first gives a readable message if it differs; the whole 8 MiB are then
    // compared without being printed.
    EXPECT_EQ(image(0, 96), expected.substr(0, 96));
    EXPECT_TRUE(image() == expected);

    with_thread([] {
        EXPECT_FALSE(printed("not formatted"));
        EXPECT_EQ(files(), (Files{{"a", "0123456789abcdef"}}));
        // With its mark overwritten the store is formatted again in the next start, though its log
        // is intact.
        nvcfg_store(MARK_ID, "", 1);
        nvcfg_flush();
    });
    with_thread([] { EXPECT_EQ(files(), Files{}); });
}

TEST_F(StoreStart, ThreadErasesABlockEachPassUnlessSuspended) {
    with_thread([] {
        const u32 all = sffs::numErasedSecBlocks;
        ASSERT_EQ(store("big", pattern(2 * PRIMARY, 1)), 0);
        sffs_set_suspended(true);
        FileHandler::remove("big");
        sleep_s(1);
        EXPECT_TRUE(sffs_is_suspended());
        // The removed file had 2 * 128 blocks, and none of them may come back while the thread is
        // suspended.
        EXPECT_EQ(sffs::numErasedSecBlocks, all - 256);
        sffs_set_suspended(false);
        while (sffs::numErasedSecBlocks == all - 256) sleep_ms(1);
        // The first primary was seen erased within about a millisecond. The second must follow
        // more than 90 and at most about 120 ms later, so a pass erases one primary and passes are
        // some 100 ms apart.
        sleep_ms(90);
        EXPECT_EQ(sffs::numErasedSecBlocks, all - 128);
        sleep_ms(30);
        EXPECT_EQ(sffs::numErasedSecBlocks, all);
    });
}

TEST_F(StoreStart, LaterFormatEndsOpenFilesAndTellsOfFailedErases) {
    with_thread([] {
        FileHandler reader, writer, next;
        char byte;
        store("a", pattern(8, 1));
        ASSERT_EQ(reader.open("a"), 0);
        ASSERT_EQ(writer.create("b", 8), 0);
        write(writer, pattern(8, 2));
        fail_steps(1, 1);
        sffs_format();
        EXPECT_TRUE(printed("bf erased failed for block 2"));
        EXPECT_FALSE(sffs_is_suspended());

        ASSERT_EQ(next.create("c", 8), 0) << "in the entry that the reader had";
        // Handles from before the format must notice that their files are gone, even where the
        // entry is in use again, and must not disturb "c".
        EXPECT_EQ(reader.readWrite(&byte, 1, 1, true), 0);
        EXPECT_EQ(writer.close(), 1);
        write(next, "the next");
        EXPECT_EQ(next.close(), 0);
    });
    with_store([] { EXPECT_EQ(files(), (Files{{"c", "the next"}})); });
}

TEST_F(StoreStart, GoesOnWithoutABlockThatCantBeErased) {
    // Primaries 0 and 1 are the two that can hold a log; 5 holds just file blocks.
    for (const u32 bad : {0, 1, 5}) {
        SCOPED_TRACE(bad);
        std::memset(share(board::flash_bytes() + 0x20000, 0x20000), 0xFF, 0x20000);  // the mark
        put(0, Bytes(SIZE, 0x55));
        with_thread(
            [&] {
                EXPECT_TRUE(
                    printed("sffs: block " + std::to_string(bad) + " can't be erased and is out of use"));
                EXPECT_EQ(store("a", "contents"), 0);
                sleep_s(1);
            },
            [=](board::FlashStep kind, u32 offset) {
                // Unlike fail_steps(), this fails each erase of that primary, however often it is
                // tried. Settings lie below BASE, where the subtraction wraps: offset 0x20000
                // gives 7968, which matches no `bad`.
                const bool fails = kind == board::FlashStep::ERASE && (offset - BASE) / PRIMARY == bad;
                return fails ? u32(board::FLASH_ERASE_FAILED) : 0;
            });
        with_store([] { EXPECT_EQ(files(), (Files{{"a", "contents"}})); });
    }
}

TEST_F(StoreStart, MountsOnceAndNeedsRoomForTwoLogs) {
    expect_panic("abort", [] {
        open_settings();
        // One primary has no place for a second log, so init() refuses, files can't be created and
        // no bytes are usable. Another init() panics even after such a refusal.
        sf2_init(PRIMARY, PRIMARY, 0, BELOW_END);
        EXPECT_EQ(FileHandler::init(), -1);
        EXPECT_EQ(store("a", pattern(8, 1)), 5);
        EXPECT_EQ(usage().usableBytes, 0u);
        FileHandler::init();
    });
    EXPECT_TRUE(printed("assertion \"!::init\" failed"));
}

}  // namespace
}  // namespace mv
