/*
 * Writes logs by hand, sound and damaged, and checks which files a mount makes of them. A record
 * that is well formed but can't be true is dropped alone, and the log stays in use. Where the log
 * can't be read on, the files before that point are kept, those after it are lost, and
 * fileSysOverflow is set until a new log is written. StoreMount::expect runs a case through two
 * mounts, with a new file and settle() between them, so the repair has to last.
 */
#include "tests/fs/sffs/store_test.h"

namespace mv {
namespace {

struct StoreMount : StoreTest {
    // "a" has one secondary, the first of primary 2, and "z" the whole of primary 3. Cases below
    // claim parts of these to provoke conflicts.
    const Bytes a = blocks_record(1, 8, {0x0002}) + name_record("a", 1);
    const Bytes z = blocks_record(9, 8, {0xFF03}) + name_record("z", 9);

    // The mount finds these of the files a and z. It leaves a store that works, and that the next mount
    // finds.
    void expect(const Bytes& first, const Bytes& second, const std::string& names, bool rewritten) {
        std::memset(region(), 0xFF, SIZE);
        put(0, first);
        put(PRIMARY, second);
        put(2 * PRIMARY, "aaaaaaaa");
        put(3 * PRIMARY, "zzzzzzzz");
        Files expected;
        for (const char name : names) expected[{name}] = Bytes(8, name);
        with_store([&] {
            EXPECT_EQ(files(), expected);
            // Set straight after the mount if the log has to be replaced. The second mount expects
            // it clear, as settle() has let the new log be written.
            EXPECT_EQ(sffs::fileSysOverflow, rewritten);
            EXPECT_EQ(store("next", "the next"), 0);
            settle();
            expect_nothing_lost();
        });
        expected["next"] = "the next";
        with_store([&] {
            EXPECT_EQ(files(), expected);
            EXPECT_FALSE(sffs::fileSysOverflow);
        });
    }
};

TEST_F(StoreMount, FindsTheOneHeaderThatCounts) {
    // Programming flash only clears bits, so a header can go from begun (0x3F...) to in force
    // (0x0F...) to retired (0) without an erase. A begun header counts only if the other is
    // retired; while the other is in force, that one wins. Two in force contradict each other, and
    // neither's files are taken.
    const Bytes retired = words({0, 0, 0, 1}), begun = header(0x3FFFFFCF);
    const struct {
        const char* what;
        Bytes first, second;
        const char* names;
        bool rewritten = false;
    } cases[] = {
        {"blank", "", "", ""},
        {"the second", retired + a, header() + z, "z"},
        {"both", header() + a, header() + z, ""},
        {"the next was begun", header() + a, begun + z, "a"},
        {"the next is whole", retired + a, begun + z, "z"},
        {"version 0", header(0x0FFFFFCF, 0, 0) + a, "", "", true},
        {"version 2", header(0x0FFFFFCF, 0, 2) + a, "", ""},
        {"version A", header(0x0FFFFFCF, 1, 1) + a, "", ""},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.what);
        expect(c.first, c.second, c.names, c.rewritten);
    }
}

TEST_F(StoreMount, DropsRecordsThatCannotBeAndGoesOn) {
    // Gives the contents a name, so that a case is dropped for its blocks and not for lack of a
    // name.
    const auto named = [](const Bytes& record) { return record + name_record("bad", 20); };
    // The bad records stand between those of "a" and "z", so finding "z" shows that the scan went
    // on. The name cut short would give "a" the contents of "z" if it counted. In the case of
    // 0x0503, secondary 5 of primary 3, the bad record comes before that of "z" and still loses:
    // order in the log doesn't decide. 0x3F01 is the last secondary of the log in primary 1, and
    // 0xFF10 is primary 16, just past the end.
    const std::pair<const char*, Bytes> cases[] = {
        {"a name cut short", name_record("a", 9, 0x3FFFFFFC)},
        {"blocks cut short", words({~0u, 0x3FFFFFF3, ~0u, ~0u, ~0u, ~0u, 0, 0})},
        {"a name without contents", named("")},
        {"contents without a name", blocks_record(2, 8, {0xFF03})},
        {"ids out of range", blocks_record(0, 8, {4}) + blocks_record(501, 8, {4}) + name_record("bad", 501)},
        {"too large", named(blocks_record(20, 0x1008, {4}))},
        {"too small", named(blocks_record(20, 0x1000, {4, 5}))},
        {"a block of the log", named(blocks_record(20, 8, {0x3F01}))},
        {"a block outside", named(blocks_record(20, 8, {0xFF10}))},
        {"no blocks", named(blocks_record(20, 0, {}))},
        {"too many blocks", named(blocks_record(20, 2000 * SECONDARY, std::vector<u16>(2000, 4)))},
        {"a block twice", named(blocks_record(20, PRIMARY + 8, {0x0104, 0xFF04}))},
        {"another's block", named(blocks_record(20, 0x1008, {4, 2}))},
        {"a part of another's", named(blocks_record(20, 8, {0x0503}))},
        {"the primary of another's", named(blocks_record(20, 8, {0xFF02}))},
    };
    for (const auto& [what, records] : cases) {
        SCOPED_TRACE(what);
        expect(header() + a + records + z, "", "az", false);
    }
}

TEST_F(StoreMount, KeepsWhatCameBeforeDamageAndWritesANewLog) {
    // These records are already marked as dropped, so they fill the log without adding files. At
    // 32 bytes each, they stop with 16 bytes left, and the next record runs over the end.
    Bytes filler;
    while (filler.size() < LOG_SIZE - 16 - a.size() - 32) filler += name_record("gone", 0, 0x03FFFFFC);
    // Unlike a record that is merely wrong, these leave no sure place where the next one starts,
    // so "z" is lost even where its records are whole.
    const std::pair<const char*, Bytes> cases[] = {
        {"the first word", words({0x7FFFFFFF, 0x0FFFFFFC}) + z},
        {"the type", words({~0u, 0x0FFFFFF0}) + z},
        {"a stray bit", name_record("bad", 1, 0x0FFF7FFC) + z},
        {"no terminator", words({~0u, 0x0FFFFFF3, 0x00020001, 8, 0x00040000, 0, 0, 1}) + z},
        {"cut before its terminator", words({~0u, 0x3FFFFFF3})},
        {"something behind the end", Bytes(5000, '\xFF') + z},
        {"a record over the end", filler + name_record("bad", 1)},
    };
    for (const auto& [what, rest] : cases) {
        SCOPED_TRACE(what);
        expect(header() + a + rest, "", "a", true);
    }
}

TEST_F(StoreMount, MarksWhatItPrunesAndKeepsANameThatNeverHadContents) {
    put(0, header() + blocks_record(2, 8, {4}) + name_record("dangling", 1) + name_record("empty", 0));
    with_store([] { EXPECT_EQ(files(), (Files{{"empty", ""}})); });
    // The marks clear two more bits, 0x0F... to 0x03..., so they are programmed over the records
    // in place. "empty" has id 0, refers to no contents and is not pruned.
    EXPECT_EQ(image(16, 64), blocks_record(2, 8, {4}, 0x03FFFFF3) + name_record("dangling", 1, 0x03FFFFFC));
    with_store([] { EXPECT_EQ(store("empty", "not now."), 0); });
    with_store([] { EXPECT_EQ(files(), (Files{{"empty", "not now."}})); });
}

}  // namespace
}  // namespace mv
