// Something goes wrong at one step of the flash, for each step of a change in turn.
#include "tests/fs/sffs/store_test.h"

namespace mv {
namespace {

struct StorePower : StoreTest {
    Files before{
        {"a", pattern(200, 1)}, {"b", pattern(SECONDARY + 8, 2)}, {"twin", pattern(SECONDARY + 8, 2)}};
    Files after = before;

    StorePower() {
        size = 6 * PRIMARY;  // a mount reads all of it
        put(0, header());
        with_store([&] {
            store("a", before["a"]);
            store("b", before["b"]);
            FileHandler::link("twin", "b");
        });
    }
    // With chips that take 1 KiB at a time, a move is four steps of data and five of records.
    static void fit_wide_chips() {
        board::FlashChips chips = board::P30_128M;
        chips.buffer = 1024;
        board::flash_fit(chips);
    }
    void prepare_a_move() {
        fit_wide_chips();
        with_store([] {
            store("stale", "12345678");
            FileHandler::remove("stale");
        });
    }

    // Files are whole, and the store is fit to go on: it reclaims all that the mishap has left.
    void expect_whole(bool* was_new) {
        with_store([&] {
            const Files found = files();
            EXPECT_TRUE(found == after || (found == before && !*was_new));
            *was_new = found == after;
            EXPECT_EQ(store("next", "the next"), 0);
            FileHandler::remove("next");
            settle();
            expect_nothing_lost();
            EXPECT_TRUE(files() == found);
        });
    }

    // Returns the number of steps.
    u32 cut_each_step(const Body& change) {
        const Bytes first = image();
        bool& was_new = shared<bool>();
        for (u32 cut = 0; !HasFailure(); ++cut) {
            SCOPED_TRACE(cut);
            alarm(HANGS_AFTER_S);  // for each of them
            put(0, first);
            const board::End end = mounted([&] {
                board::flash_on_step([cut, step = 0u](auto, auto) mutable {
                    if (step++ == cut) board::card_end(board::End::LEFT);
                    return 0u;
                });
                change();
            });
            expect_whole(&was_new);
            if (end == board::End::LEFT) continue;
            EXPECT_EQ(end, board::End::FINISHED);
            EXPECT_TRUE(was_new);
            return cut;
        }
        return 0;
    }

    // What the flash refuses at that step it refuses for good. The power goes only after the change, or after
    // the passes that follow it.
    void fail_each_step(std::initializer_list<u32> steps, const std::function<bool()>& change) {
        const Bytes first = image();
        bool& done = shared<bool>();
        for (const u32 step : steps) {
            for (const bool settled : {false, true}) {
                SCOPED_TRACE(testing::Message() << step << (settled ? ", settled" : ""));
                put(0, first);
                with_store([&] {
                    fail_steps(step, step + 2);
                    done = change() && settled;
                    EXPECT_TRUE(printed("sf2_program: error"));
                    if (settled) settle();
                });
                expect_whole(&done);
            }
        }
    }
};

TEST_F(StorePower, GoesDuringAReplacement) {
    after["a"] = pattern(304, 3);
    EXPECT_GE(cut_each_step([&] { store("a", after["a"]); }), 12u);
}

TEST_F(StorePower, GoesDuringABlockMove) {
    prepare_a_move();
    EXPECT_GE(cut_each_step(FileHandler::service), 9u);
}

TEST_F(StorePower, GoesDuringACompaction) {
    fill_log(0);
    after["c"] = before["a"];
    const u32 steps = cut_each_step([] {
        FileHandler::link("c", "a");
        sffs::copyFS();
    });
    EXPECT_GE(steps, 23u);
}

// The files lie in the primary of the next log, which has to be erased first. So do the old contents of "a".
TEST_F(StorePower, GoesWhileAFullLogWaitsForItsPrimary) {
    fit_wide_chips();
    before = {{"a", before["a"]}};
    after = {{"a", pattern(8, 3)}};
    with_store([] {
        FileHandler::remove("b");
        FileHandler::remove("twin");
        sffs::copyFS();
    });
    fill_log(LOG_SIZE / 4);
    with_store(overflow_log);
    const u32 steps = cut_each_step([&] {
        store("a", after["a"]);
        ASSERT_TRUE(sffs::fileSysOverflow);
        while (sffs::fileSysOverflow) FileHandler::service();
    });
    EXPECT_GE(steps, 22u);
}

// The FS area of the next log is stale, but its primary can't simply be erased.
TEST_F(StorePower, WentDuringACompactionIntoAPrimaryWithFiles) {
    before["wide"] = after["wide"] = pattern(63 * SECONDARY, 4);
    with_store([&] {
        store("wide", before["wide"]);
        ASSERT_EQ(blocks_of("wide").back(), 0x4101u);
    });
    fill_log(0);
    put(PRIMARY, header(0x3FFFFFCF) + Bytes(LOG_SIZE - 16, 0));
    bool was_new = false;
    expect_whole(&was_new);
    with_store([&] { EXPECT_TRUE(files() == before); });
}

// The first cut leaves the next log's primary stale and with files; the second comes when it has been erased.
TEST_F(StorePower, GoesAgainBeforeTheLogIsRenewed) {
    before["wide"] = after["wide"] = pattern(63 * SECONDARY, 4);
    with_store([&] { store("wide", before["wide"]); });
    fill_log(LOG_SIZE / 4);
    with_store(overflow_log);
    put(PRIMARY, header(0x3FFFFFCF));
    const Bytes first = image();
    for (const bool in_a_move_too : {false, true}) {
        SCOPED_TRACE(in_a_move_too);
        put(0, first);
        with_store([&] {
            if (in_a_move_too) put(sffs::fileSysLastAddr, words({~0u, 0x3FFFFFF3}));
        });
        with_store([] {
            overflow_log();
            while (image(PRIMARY, 8) != words({~0u, ~0u})) FileHandler::service();
        });
        bool was_new = false;
        expect_whole(&was_new);
    }
}

// The move that fills the log leaves the next log's primary, and a removal empties that before the next pass.
TEST_F(StorePower, GoesAfterAMoveFilledTheLog) {
    before["wide"] = after["wide"] = pattern(62 * SECONDARY, 4);
    with_store([&] {
        store("wide", before["wide"]);
        store("last", "12345678");
    });
    prepare_a_move();
    fill_log(LOG_SIZE / 4);
    with_store(overflow_log);
    with_store([] {
        FileHandler::service();
        ASSERT_TRUE(sffs::fileSysOverflow);
        FileHandler::remove("last");
        FileHandler::service();
    });
    EXPECT_TRUE(image(PRIMARY, PRIMARY) == Bytes(PRIMARY, '\xFF'));
    bool was_new = false;
    expect_whole(&was_new);
}

// While the log is full it gives "b" the contents that "twin" is the last to have.
TEST_F(StorePower, GoesAfterAReplacedFileHasLostItsOtherName) {
    fill_log(LOG_SIZE / 4);
    with_store([&] {
        overflow_log();
        store("b", "replaced");
        FileHandler::remove("twin");
        ASSERT_TRUE(sffs::fileSysOverflow);
    });
    with_store([&] { EXPECT_TRUE(load("b") == before["b"] || load("b") == "replaced"); });
}

// The old log stays in force, so what it names must outlast the passes until the next try.
TEST_F(StorePower, GoesAfterARefusedCompactionAndItsPasses) {
    const Files old = {{"away", pattern(PRIMARY, 6)}, {"large", pattern(PRIMARY, 5)}};
    with_store([&] {
        FileHandler filler;
        filler.create("filler", 61 * SECONDARY);  // so that the next log's primary has to be emptied again
        for (const auto& [name, bytes] : old) store(name, bytes);
        store("beside", pattern(2 * SECONDARY, 7));
        ASSERT_EQ(blocks_of("beside").back() & 0xFF, 1u);
        filler.close();
    });
    fill_log(LOG_SIZE / 4);
    for (const u32 passes : {0, 2, 4, 8}) {
        SCOPED_TRACE(passes);
        const Bytes first = image();
        with_store([&] {
            overflow_log();
            fail_steps(3, 5);
            sffs::copyFS();
            ASSERT_TRUE(sffs::fileSysOverflow);
            EXPECT_EQ(store("large", "replaced"), 0);
            EXPECT_EQ(FileHandler::remove("away"), 0);
            for (u32 i = 0; i < passes; ++i) FileHandler::service();
        });
        with_store([&] {
            EXPECT_TRUE(load("large") == old.at("large") || load("large") == "replaced");
            EXPECT_TRUE(load("away") == "refused: 2");
            settle();
            expect_nothing_lost();
        });
        put(0, first);
    }
}

TEST_F(StorePower, GoesDuringTheEraseOfARemovedFile) {
    with_store([] {
        store("big", pattern(PRIMARY, 5));
        FileHandler::remove("big");
    });
    EXPECT_EQ(cut_each_step(settle), 2u);
}

TEST_F(StorePower, GoesAfterTheFlashFailedInAReplacement) {
    after["a"] = pattern(8, 3);
    fail_each_step({0, 1, 3, 4, 6, 7, 8, 9}, [&] { return store("a", after["a"]) == 0; });
}

TEST_F(StorePower, GoesAfterTheFlashFailedInABlockMove) {
    prepare_a_move();
    fail_each_step({0, 3, 4, 7, 8}, FileHandler::service);
}

TEST_F(StorePower, GoesAfterTheFlashFailedInACompaction) {
    fill_log(0);
    after["c"] = before["a"];
    fail_each_step({0, 2, 15, 21, 22, 23}, [] {
        FileHandler::link("c", "a");
        FileHandler::service();
        return true;
    });
}

}  // namespace
}  // namespace mv
