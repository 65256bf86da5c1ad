#include "fs/settings/nvcfg.h"

#include <algorithm>
#include <cstring>
#include <map>
#include <random>

#include "board/chips/flash.h"
#include "board/processor/clock.h"
#include "fs/flash/flash.h"
#include "tests/support/storage/power.h"
#include "zyk/clock.h"

namespace mv {
namespace {

using Bytes = std::string;
using Settings = std::map<u16, Bytes>;

constexpr u32 BASE = 0x20000, BLOCK = 0x10000;
constexpr u16 RECORDED_IDS = 40;
u8 cache[BLOCK];

using NvcfgTest = CardTest;
using NvcfgPowerTest = PowerTest;

void begin() {
    flash_init(0xF0000000, 0x10000000);
    nvcfg_init(22, cache, BLOCK, nullptr, 20000, 60000, BASE);
}
void reload() { nv_reinit(cache, BLOCK, BASE); }  // as after a start
u8* flash() { return board::flash_bytes() + BASE; }
Bytes flash_text(u32 offset, size_t n) { return Bytes(reinterpret_cast<char*>(flash()) + offset, n); }

int store(u16 id, const Bytes& data) { return nvcfg_store(id, data.data(), int(data.size())); }
Settings settings() {
    static char data[BLOCK];
    u16 ids[128];
    Settings all;
    for (int i = 0, n = nv_list_ids(ids); i < n; ++i) {
        const int size = nvcfg_read(ids[i], data, sizeof data);
        if (size >= 0) all[ids[i]] = Bytes(data, u32(size));
    }
    return all;
}

// ---- The power goes

// Everything that a long run of changes did to the flash, step by step.
class Recording {
  public:
    struct Step {
        board::FlashStep kind;
        u32 offset;
        u32 round;
        Bytes after;
    };
    std::vector<Step> steps;
    u32 round = 0;

    void begin() {
        board::flash_on_step([this](board::FlashStep kind, uint32_t offset) {
            see_last();
            steps.push_back({kind, offset - BASE, round, {}});
            return 0u;
        });
    }
    void end() {
        board::flash_on_step(nullptr);
        see_last();
    }

  private:
    void see_last() {
        if (steps.empty()) return;
        Step& last = steps.back();
        const u32 size = last.kind == board::FlashStep::ERASE ? BLOCK : board::P30_128M.buffer;
        last.after = flash_text(last.offset, size);
    }
};

// Each setting is as it was at one of these moments.
bool all_as_in(const Settings* first, const Settings* last) {
    static char data[BLOCK];
    for (u16 id = 1; id <= RECORDED_IDS; ++id) {
        const int size = nvcfg_read(id, data, sizeof data);
        auto same = [&](const Settings& s) {
            const auto setting = s.find(id);
            if (setting == s.end()) return size < 0;
            return setting->second.size() == size_t(size) &&
                   !std::memcmp(setting->second.data(), data, u32(size));
        };
        if (std::none_of(first, last + 1, same)) return false;
    }
    return true;
}

TEST_F(NvcfgTest, KeepsEverySettingWhereverThePowerIsCut) {
    std::mt19937 random(1);
    run([&] {
        begin();
        Recording recording;
        std::vector<Settings> rounds(1);
        recording.begin();
        while (recording.steps.size() < 2000) {
            ++recording.round;
            Settings wanted = rounds.back();
            for (u32 changes = 1 + random() % 3; changes; --changes) {
                const u16 id = u16(1 + random() % RECORDED_IDS);
                if (random() % 4 == 0 && wanted.erase(id)) {
                    EXPECT_EQ(nvcfg_delete(id), 0);
                } else {
                    wanted[id] = Bytes(1 + random() % (random() % 2 ? 20 : 3000), char(random()));
                    EXPECT_EQ(store(id, wanted[id]), 0);
                }
            }
            nvcfg_flush();
            rounds.push_back(wanted);
        }
        recording.end();

        Bytes image(2 * BLOCK, char(0xFF)), torn;
        auto start_on = [&](const Bytes& left, const Recording::Step& step) {
            std::memcpy(flash(), left.data(), left.size());
            reload();
            const Settings* after = &rounds[step.round];
            ASSERT_TRUE(all_as_in(after - 1, after));
            store(RECORDED_IDS + 1, "Life goes on");
            nvcfg_flush();
            reload();
            ASSERT_TRUE(all_as_in(after - 1, after));
            ASSERT_EQ(nvcfg_read(RECORDED_IDS + 1, nullptr, 0), 0);
        };
        for (const auto& step : recording.steps) {
            start_on(image, step);
            // The same when the power goes in the middle of the step.
            torn = image;
            if (step.kind == board::FlashStep::PROGRAM) {
                for (u32 i = 0; i < step.after.size(); ++i)
                    torn[step.offset + i] &= char(step.after[i] | char(random()));
                start_on(torn, step);
            } else {
                for (u32 i = 0; i < step.after.size(); ++i) torn[step.offset + i] = char(random());
                for (const u8 state : {0xF8, 0xF9, 0xFB, 0xFF}) {
                    torn[step.offset] = char(state);
                    start_on(torn, step);
                }
            }
            image.replace(step.offset, step.after.size(), step.after);
            if (HasFatalFailure()) return;
        }
    });
}

TEST_F(NvcfgPowerTest, FindsTheOldValueAfterACutAndGoesOn) {
    start([] {
        begin();
        store(1, "old");
        nvcfg_flush();
    });
    const auto end = start([] {
        begin();
        board::flash_on_step([](board::FlashStep, uint32_t) -> uint32_t {
            static int steps = 0;
            if (++steps == 5) board::card_end(board::End::RESET);
            return 0;
        });
        store(1, "new");
        nvcfg_flush();
    });
    EXPECT_EQ(end, board::End::RESET);
    start([] {
        begin();
        EXPECT_EQ(settings(), (Settings{{1, "old"}}));
        store(1, "newer");
        nvcfg_flush();
    });
    start([] {
        begin();
        EXPECT_EQ(settings(), (Settings{{1, "newer"}}));
    });
}

// Somewhere in a story one chip fails for a step, or both do for two; later the power goes.
TEST_F(NvcfgTest, KeepsEverySettingWhenAStepFailedBefore) {
    // Chips that take a whole record in one step keep the story short.
    board::flash_fit({0x89, 0x8961, 0x08000000, 0x10000, 0x40000, 0x40000, BLOCK});
    struct Moment {
        Bytes flash;
        size_t settled, round;
    };
    std::vector<Moment> moments(200);
    u32 steps = 0;
    auto tell = [&](u32 failing, u32 count, u32 chips) {
        std::vector<Settings> rounds(1);
        size_t seen = 0, settled = 0;
        auto look = [&] {
            Moment& m = moments.at(seen++);
            m.flash.assign(reinterpret_cast<char*>(flash()), 2 * BLOCK);
            m.settled = settled;
            m.round = rounds.size() - 1;
        };
        nvcfg_erase();
        steps = 0;
        board::flash_on_step([&](auto, auto) {
            if (++steps > failing) look();
            return steps - failing < count ? chips : 0;
        });
        for (u32 round = 1; round <= 9; ++round) {
            const u16 id = u16(1 + round / 2 % 3);
            rounds.push_back(rounds.back());
            if (round % 4 == 0) {
                rounds.back().erase(id);
                nvcfg_delete(id);
            } else {
                store(id, rounds.back()[id] = Bytes(id == 1 ? 10 : 25000, char(round)));
            }
            nvcfg_flush();
            if (nv_next_due() == 0x7FFFFFFF) settled = round;
        }
        board::flash_on_step(nullptr);
        look();
        for (size_t i = 0; i < seen; ++i) {
            const Moment& m = moments[i];
            std::memcpy(flash(), m.flash.data(), m.flash.size());
            reload();
            ASSERT_TRUE(all_as_in(&rounds[m.settled], &rounds[m.round])) << failing << ", " << m.round;
        }
    };
    run([&] {
        begin();
        for (u32 failing = 1; failing <= steps + 1 && !HasFatalFailure(); ++failing) {
            tell(failing, 1, 0x00300000);
            tell(failing, 1, 0x00000030);
            tell(failing, 2, 0x00300030);
        }
        EXPECT_GT(steps, 50u);
    });
}

TEST_F(NvcfgTest, TriesAgainAfterAWhileWhenTheFlashRefuses) {
    run([&] {
        begin();
        static int attempts = 0;
        board::flash_on_step([](board::FlashStep, uint32_t) {
            ++attempts;
            return u32(board::FLASH_ERASE_FAILED);
        });
        store(1, "a");
        sleep_s(80);
        EXPECT_GE(attempts, 5);
        EXPECT_LE(attempts, 20);
        board::flash_on_step(nullptr);
        sleep_s(11);
        reload();
        EXPECT_EQ(settings(), (Settings{{1, "a"}}));
    });
}

TEST_F(NvcfgTest, NeverErasesBothBlocksAtOnce) {
    board::flash_fit(board::C3_16M);  // one erase block holds both
    run([] {
        begin();
        store(1, "kept");
        for (const char c : {'a', 'b', 'c', 'd', 'e'}) {
            store(2, Bytes(20000, c));
            nvcfg_flush();
        }
        EXPECT_EQ(settings()[2], Bytes(20000, 'e'));
        reload();
        EXPECT_EQ(settings()[1], "kept");
        EXPECT_EQ(settings()[2], Bytes(20000, 'c')) << "there was no room for more";

        // Their small blocks are where smaller stores have their default place.
        nv_reinit(cache, 0x4000, 0);
        for (const char c : {'a', 'b', 'c', 'd', 'e'}) {
            store(3, Bytes(5000, c));
            nvcfg_flush();
        }
        nv_reinit(cache, 0x4000, 0);
        EXPECT_EQ(settings(), (Settings{{3, Bytes(5000, 'e')}}));
        EXPECT_EQ(board::flash_bytes()[0x10000], 0xF8);
    });
}

// ---- What is on the flash

Bytes record(u8 state, u16 id, const Bytes& data, int wrong = 0) {
    const u16 size = u16(data.size());
    Bytes r = {char(state), char(wrong), char(id >> 8), char(id), char(size >> 8), char(size)};
    for (size_t i = 2; i < 6; ++i) r[1] = char(r[1] + r[i]);
    for (const char c : data) r[1] = char(r[1] + c);
    return r + data;
}

TEST_F(NvcfgTest, WritesRecordsBackToBack) {
    run([] {
        begin();
        const Bytes large(0x300, 'x');
        store(0x1234, "old");
        nvcfg_flush();
        store(0x1234, "new");
        store(7, large);
        nvcfg_flush();
        nvcfg_delete(0x1234);
        nvcfg_flush();
        Bytes expected = Bytes("\xF9\x01\xFF\xFF") + record(0x1F, 0x1234, "old") +
                         record(0x0F, 0x1234, "new") + record(0x1F, 7, large) + "\xFF";
        EXPECT_EQ(flash_text(0, expected.size()), expected);

        // A full block moves to the other, without what is gone.
        const Bytes half(BLOCK / 2, 'y');
        for (int i = 0; i < 2; ++i) {
            store(8, half);
            nvcfg_flush();
        }
        expected = Bytes("\xF9\xFF\xFF\xFF") + record(0x1F, 8, half) + record(0x1F, 7, large) + "\xFF";
        EXPECT_EQ(flash_text(BLOCK, expected.size()), expected);
        EXPECT_EQ(flash()[0], 0xF8);
    });
}

TEST_F(NvcfgTest, LoadsWhatIsSound) {
    const Bytes a = record(0x1F, 1, "a"), b = record(0x1F, 1, "b"), c = record(0x1F, 2, "c");
    const Bytes active = "\xF9\xFF\xFF\xFF", filling = "\xFB\xFF\xFF\xFF", retired = "\xF8\xFF\xFF\xFF",
                free = "\xFF\xFF\xFF\xFF", unknown = Bytes(4, 0);
    const Settings none, only_a = {{1, "a"}}, only_c = {{2, "c"}}, a_and_c = {{1, "a"}, {2, "c"}};
    const struct {
        const char* what;
        Bytes blocks[2];
        Settings expected;
    } cases[] = {
        {"the later record counts", {active + b + a}, only_a},
        {"unless it is damaged", {active + a + record(0x1F, 1, "b", 1) + c}, a_and_c},
        {"or was not finished", {active + a + record(0x3F, 1, "b") + record(0x7F, 1, "") + c}, a_and_c},
        {"a deleted record takes the older ones along", {active + a + record(0x0F, 1, "b") + c}, only_c},
        {"a record ends within its block", {active + a + c.substr(0, 4) + "\xFF\xF0"}, only_a},
        {"id 0 is none", {active + record(0x1F, 0, "x") + a}, only_a},
        {"behind free space nothing follows", {active + a + "\xFF\xFF\xFF\xFF\xFF\xFF\xFF" + c}, only_a},
        {"the active block counts", {active + a, retired + c}, only_a},
        {"the active block counts", {filling + a, active + c}, only_c},
        {"the active block counts", {free + a, active + c}, only_c},
        {"the active block counts", {active + a, free + c}, only_a},
        {"a whole copy counts once the old block is retired", {retired + a, filling + c}, only_c},
        {"a whole copy counts once the old block is retired", {filling + a, retired + c}, only_a},
        {"an erase was cut off", {active + Bytes(100, 0), active + a}, only_a},
        {"nothing is in force", {retired + a, unknown + c}, none},
        {"nothing is in force", {free + a, free + c}, none},
    };
    run([&] {
        begin();
        for (const auto& t : cases) {
            std::memset(flash(), 0xFF, 2 * BLOCK);
            for (int i = 0; i < 2; ++i)
                std::memcpy(flash() + i * BLOCK, t.blocks[i].data(), t.blocks[i].size());
            reload();
            Settings all = settings();
            EXPECT_EQ(all, t.expected) << t.what;
            // It goes on from there, through both blocks.
            for (const u32 size : {1u, 40000u, 40001u, 40002u}) {
                store(3, all[3] = Bytes(size, 'z'));
                nvcfg_flush();
                reload();
                EXPECT_TRUE(settings() == all) << t.what << size;
            }
        }
    });
}

TEST_F(NvcfgTest, DeletesTheRightRecordAfterAMove) {
    run([] {
        begin();
        for (const char* version : {"old", "new"}) {
            for (const u16 id : {1, 2, 3}) store(id, version);
            nvcfg_flush();
        }
        nvcfg_delete(1);
        nvcfg_delete(2);
        nvcfg_flush();
        reload();
        for (const char c : {'x', 'y', 'z'}) {
            store(4, Bytes(BLOCK / 3, c));
            nvcfg_flush();
        }
        nvcfg_delete(3);
        nvcfg_flush();
        reload();
        EXPECT_EQ(settings(), (Settings{{4, Bytes(BLOCK / 3, 'z')}}));
    });
}

// ---- When it is written

TEST_F(NvcfgTest, WritesASettingWhenItHasRestedOrWaitedLong) {
    // Close to where the 32-bit clock of milliseconds begins again.
    board::clock_now = (0x100000000 - 30'000) * board::TICKS_PER_MS;
    card.time_limit = 0;
    run([] {
        begin();
        auto records = [] { return flash_text(0, 100).find('\xFF', 4); };
        EXPECT_EQ(nv_next_due(), 0x7FFFFFFFu);
        store(1, "once");
        sleep_ms(19'900);
        EXPECT_EQ(flash()[0], 0xFF);
        sleep_ms(200);
        EXPECT_EQ(records(), 4 + 10u);
        for (int second = 0; second < 59; ++second) {
            store(1, "more");
            sleep_s(1);
        }
        EXPECT_EQ(records(), 4 + 10u);
        sleep_ms(1100);
        EXPECT_EQ(records(), 4 + 20u);
        EXPECT_EQ(nv_next_due(), 0x7FFFFFFFu);
    });
}

// ---- Calls

TEST_F(NvcfgTest, RefusesWhatDoesNotFit) {
    run([] {
        EXPECT_EQ(nvcfg_store(1, "", 1), -1);
        EXPECT_EQ(nvcfg_read(1, nullptr, 0), -1);
        begin();
        EXPECT_EQ(nvcfg_store(0, "", 1), -1);
        EXPECT_EQ(nvcfg_delete(1), -1);
        for (u16 id = 1; id <= 128; ++id) EXPECT_EQ(store(id, "x"), 0);
        EXPECT_EQ(store(129, "x"), -1);
        EXPECT_EQ(nvcfg_delete(5), 0);
        EXPECT_EQ(nvcfg_read(5, nullptr, 0), -1);
        EXPECT_EQ(store(129, "x"), -1) << "the flash does not know yet";
        nvcfg_flush();
        EXPECT_EQ(store(129, "x"), 0);

        // What counts is the sum after the change, wherever the data lay before.
        const u32 left = BLOCK - 4 - 127 * 7 - 6;
        EXPECT_EQ(store(60, Bytes(left + 1, 'x')), -1);
        EXPECT_EQ(settings()[60], "x");
        EXPECT_EQ(store(60, Bytes(left - 1, 'x')), 0);
        EXPECT_EQ(store(60, Bytes(left, 'y')), 0);
        const Settings all = settings();
        EXPECT_EQ(all.at(60), Bytes(left, 'y'));
        nvcfg_flush();
        reload();
        EXPECT_TRUE(settings() == all);

        char part[3] = {};
        EXPECT_EQ(nv_recall(60, part, 2), 2);
        EXPECT_EQ(nv_recall_size(60, part, 2), int(left));
        EXPECT_STREQ(part, "yy");
    });
}

TEST_F(NvcfgTest, CopiesAndErasesAllSettings) {
    run([] {
        begin();
        store(1, "kept");
        nvcfg_flush();
        static Bytes copy;
        auto take = [](void*, u32 n, void* data) {
            copy.append(static_cast<char*>(data), n);
            return int(n);
        };
        EXPECT_EQ(nvcfg_export(take, nullptr), 0);
        EXPECT_EQ(copy, flash_text(0, 2 * BLOCK));

        store(2, "lost");
        clear_console();
        nvcfg_erase();
        EXPECT_EQ(lines(),
                  "---> Erasing nv flash block 0, Start addr:00020000 size:65536 \n"
                  "---> Erasing nv flash block 1, Start addr:00030000 size:65536 \n"
                  "Low level NVs have been erased.\n");
        EXPECT_EQ(settings(), Settings{});
        auto give = [](void* place, u32 n, void* data) {
            auto& at = *static_cast<u32*>(place);
            if (at == 0) sleep_s(30);
            std::memcpy(data, copy.data() + at, n);
            at += n;
            return int(n);
        };
        store(2, "would fall due while the copy comes in");
        u32 at = 0;
        EXPECT_EQ(nvcfg_import(give, &at), 0);
        EXPECT_EQ(settings(), (Settings{{1, "kept"}}));
        EXPECT_EQ(nvcfg_import([](void*, u32, void*) { return 0; }, nullptr), -1);
        nv_erase_block(BASE, BLOCK);
        reload();
        EXPECT_EQ(settings(), Settings{});
        EXPECT_EQ(bf_open(""), 1) << "no descriptor is left open";
    });
}

TEST_F(NvcfgTest, UnsavedSettingsSurviveAnImportThatBringsNothing) {
    run([] {
        begin();
        store(1, "not saved yet");
        EXPECT_EQ(nvcfg_import([](void*, u32, void*) { return -1; }, nullptr), -1);
        EXPECT_EQ(nvcfg_flush(), 0);
        reload();
        EXPECT_EQ(settings(), (Settings{{1, "not saved yet"}}));
    });
}

}  // namespace
}  // namespace mv
