// A small store is filled, half emptied and filled again, round after round, while steps of the flash are
// refused and the power goes at any of them. This runs the long form:
//     SFFS_ROUNDS=1000 build/test/tests/test_fs_sffs --gtest_filter='StoreEndurance.*'
#include <algorithm>

#include "tests/fs/sffs/store_test.h"

namespace mv {
namespace {

class StoreEndurance : public StoreTest {
  protected:
    static constexpr u32 NAMES = 60, VERSIONS = 100;

    // A file's contents by their number; 0: there is none.
    static Bytes contents(u32 version) { return version ? pattern(8 + 8 * (version % 12'000), version) : ""; }
    static std::string name(u32 i) { return "file " + std::to_string(i); }

    // What a mount may find: the last contents that the log has for certain, and all that came after them.
    struct Possible {
        u32 versions[VERSIONS], count;

        void add(u32 version) {
            ASSERT_LT(count, VERSIONS);
            versions[count++] = version;
        }
        u32 now() const { return count ? versions[count - 1] : 0; }
        void settle() { *this = {{now()}, 1}; }
    };
    struct Life {
        Possible files[NAMES];
        u32 last_version, full, cuts, refused;
    };
    Life& life = shared<Life>();
    std::mt19937 random;
    u32 below(u32 n) { return u32(random() % n); }

    StoreEndurance() {
        size = 6 * PRIMARY;
        put(0, header());
        board::FlashChips chips = board::P30_128M;
        chips.buffer = 1024;
        board::flash_fit(chips);
    }

    void expect_old_or_new() {
        for (u32 i = 0; i < NAMES; ++i) {
            Possible& file = life.files[i];
            u32* const end = file.versions + file.count;
            const Bytes found = usage().numNames ? load(name(i)) : "refused: 2";
            const u32* const version = std::find_if(
                file.versions, end, [&](u32 v) { return found == (v ? contents(v) : "refused: 2"); });
            ASSERT_TRUE(version != end || !file.count) << name(i) << ", " << found.size() << " bytes";
            file = {{file.count ? *version : 0}, 1};
        }
    }

    void note_what_is_safe() {
        if (!sffs::fileSysOverflow) std::ranges::for_each(life.files, &Possible::settle);
    }
    void serve(u32 passes) {
        while (passes--) {
            FileHandler::service();
            note_what_is_safe();
        }
    }
    bool write_one(u32 i) {  // false: there is no room
        const u32 version = ++life.last_version;
        life.files[i].add(version);
        const int refusal = store(name(i), contents(version));
        if (refusal) --life.files[i].count;
        note_what_is_safe();
        return refusal != 5;
    }
    void remove_one(u32 i) {
        if (!life.files[i].now()) return;
        life.files[i].add(0);
        EXPECT_EQ(FileHandler::remove(name(i).c_str()), 0);
        note_what_is_safe();
    }

    void fill() {
        for (u32 refusals = 0; refusals < 4;) {
            if (!write_one(below(NAMES))) {
                ++refusals;
                serve(below(100));
            }
            serve(below(4));
        }
        ++life.full;
    }
    // Where moves have the least room, and each power cut in one takes some of it.
    void stay_full() {
        for (u32 changes = below(40); changes; --changes) {
            remove_one(below(NAMES));
            serve(below(200));
            write_one(below(NAMES));
        }
    }
    void empty_half() {
        for (u32 i = 0; i < NAMES; ++i) {
            if (below(2)) remove_one(i);
            serve(below(2));
        }
    }

    void spoil_the_flash() {
        const u32 cut = 1 + below(below(2) ? 10'000 : 200), refusals = below(2) * 500;
        board::flash_on_step([=, this, step = 0u](board::FlashStep kind, u32) mutable -> u32 {
            if (++step == cut) {
                ++life.cuts;
                board::card_end(board::End::LEFT);
            }
            if (!refusals || below(refusals)) return 0;
            ++life.refused;
            const u32 chips[] = {0xFFFF, 0xFFFF0000, 0xFFFFFFFF};
            const u32 errors =
                kind == board::FlashStep::ERASE ? board::FLASH_ERASE_FAILED : board::FLASH_PROGRAM_FAILED;
            return errors & chips[below(3)];
        });
    }
    void play(u32 seed) {
        random.seed(seed);
        mounted([&] {
            expect_old_or_new();
            if (HasFailure()) return;
            spoil_the_flash();
            for (u32 i = 0; i < 3; ++i) {
                if (below(2)) stay_full();  // or go on with what the last cut has left
                fill();
                stay_full();
                empty_half();
            }
        });
    }
    void expect_room_is_free() {
        with_store([&] {
            expect_old_or_new();
            empty_half();
            settle();
            expect_nothing_lost();
            note_what_is_safe();
        });
    }
};

TEST_F(StoreEndurance, KeepsItsFilesAndItsRoom) {
    alarm(0);
    const char* const wanted = getenv("SFFS_ROUNDS");
    const u32 rounds = wanted ? u32(atoi(wanted)) : 20;
    for (u32 round = 0; round < rounds && !HasFailure(); ++round) {
        SCOPED_TRACE(round);
        play(round);
        if (round % 8 == 7 && !HasFailure()) expect_room_is_free();
    }
    printf("%u times full, %u cuts, %u refused steps\n", life.full, life.cuts, life.refused);
    EXPECT_GE(life.cuts, rounds / 4);
}

}  // namespace
}  // namespace mv
