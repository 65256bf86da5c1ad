/*
 * Hands out areas of frame buffer space to streams, groups them under masters and checks where
 * their space lands. The first three tests drive an AsidMgr that calls back into the fixture,
 * which logs each call in one string and can refuse a size. The last two go straight to the space
 * allocator and the master table, and call init_asid_space() before they allocate anything.
 */
#include <map>
#include <random>

#include "libvisout/areas/asid_mgr.h"
#include "libvisout/areas/frbufctrl.h"
#include "tests/support/card_test.h"

namespace mv {

class Areas : public CardTest, public AsidSpaceInterface {
  protected:
    Areas() { areas.init(*this); }
    int fbmap_query(u32 lsid, u32 asid, u32 width, u32, u32) override {
        calls += "+" + std::to_string(lsid) + "/" + std::to_string(asid) + " ";
        return width > 2000 ? -1 : 0;
    }
    void fbmap_end(u32 lsid, u32 asid) override {
        calls += "-" + std::to_string(lsid) + "/" + std::to_string(asid) + " ";
    }

    AsidMgr areas;
    std::string calls;
};

TEST_F(Areas, BelongToAStreamWhileItHasUsers) {
    // Lsids 2048 down to 1925 fill all 124 areas, so 2040 sits in area 8. Lsid 1 then finds no
    // area left, while 2040 only gains a second user.
    for (u32 lsid = 0; lsid < 124; ++lsid) ASSERT_EQ(areas.acquire(2048 - lsid), int(lsid));
    EXPECT_EQ(areas.acquire(1), -1);
    EXPECT_EQ(areas.acquire(2040), 8);
    areas.release(8);
    EXPECT_EQ(areas.findByLsid(2040), 8);
    for (const u32 asid : {8, 8, 124, 65535}) areas.release(asid);
    EXPECT_EQ(areas.getLsid(8), 65535u);
    EXPECT_EQ(areas.getLsid(124), 65535u);
    // Area 8 is free at this point, so 2049 is refused for its value and not for want of room.
    for (const int result : {areas.findByLsid(65535), areas.acquire(2049), areas.setDims(8, 1, 1),
                             areas.setDomain(8, 1), areas.setDims(124, 1, 1), areas.setDomain(124, 1)})
        EXPECT_EQ(result, -1);

    areas.acquire(7);
    areas.acquire(7);
    areas.release(8);  // the release too many has left no debt
    EXPECT_EQ(areas.getLsid(8), 7u);
}

TEST_F(Areas, HoldSpaceForOneSize) {
    run([this] {
        // The last field is the expected log. The same size again asks for nothing, a new size
        // gives the old space back before asking, and a refusal leaves no space held, so the next
        // good size logs only a "+".
        const struct {
            u32 width, height;
            int result;
            const char* calls;
        } steps[] = {{640, 360, 0, "+9/0 "},      {640, 360, 0, ""}, {640, 480, 0, "-9/0 +9/0 "},
                     {0, 1080, -1, "-9/0 "},      {1, ~0u, -1, ""},  {8, 8, 0, "+9/0 "},
                     {4000, 8, -1, "-9/0 +9/0 "}, {8, 8, 0, "+9/0 "}};
        clear_console();
        areas.acquire(9);
        for (const auto& step : steps) {
            calls = "";
            EXPECT_EQ(areas.setDims(0, step.width, step.height), step.result) << &step - steps;
            EXPECT_EQ(calls, step.calls) << &step - steps;
        }
        // The log still holds the last step's "+9/0 ", since only the loop clears it.
        areas.release(0);
        EXPECT_EQ(calls, "+9/0 -9/0 ");
        EXPECT_EQ(lines(), "Couldn't yet allocate asid space for asid 0 (lsid 9) (4000 x 8).\n");
    });
}

TEST_F(Areas, OfADomainFollowTheLowest) {
    const auto masters = [] {
        return std::tuple(asid_masters().getMaster(3), asid_masters().getMaster(5),
                          asid_masters().getMaster(7));
    };
    for (u32 lsid = 0; lsid < 8; ++lsid) areas.acquire(lsid);
    for (const u32 asid : {7, 3, 5}) areas.setDomain(asid, 5);
    EXPECT_EQ(masters(), std::tuple(3u, 3u, 3u));
    // Once area 3 has left the group it is its own master, and 5 becomes the lowest of those that
    // remain.
    areas.setDomain(3, 0);
    EXPECT_EQ(masters(), std::tuple(3u, 5u, 5u));
    areas.release(5);
    EXPECT_EQ(masters(), std::tuple(3u, 5u, 7u));
}

TEST_F(Areas, LockWhenTheyKeepStepWithTheirMaster) {
    run([] {
        init_asid_space();
        for (u32 asid = 1; asid <= 2; ++asid) {
            allocate_asid_space(asid, asid, 8, 8, 2);
            asid_masters().setMaster(asid, 0);
        }
        static u32 frame;
        // Area 1 stays 1 ahead of master 0, but area 2 goes from 2 ahead to 3 ahead at frame 51.
        // LOCK_FRAMES has to exceed 50 for the loop to get there.
        for (frame = 0; frame <= AsidMasterTable::LOCK_FRAMES; ++frame)
            asid_masters().checkLocks([](u32 asid) { return frame + asid + (asid == 2 && frame > 50); },
                                      false);
        EXPECT_TRUE(asid_masters().isLocked(1));
        EXPECT_FALSE(asid_masters().isLocked(2));
    });
}

TEST_F(Areas, SpaceIsSharedOutWithoutOverlapOrLoss) {
    // The panic comes from the second init_asid_space() at the very end, so nothing can be checked
    // after it.
    expect_panic("abort", [] {
        init_asid_space();
        std::mt19937 random(1);
        std::map<u32, u32> units;  // by area
        for (u32 step = 0; step < 3000; ++step) {
            const u32 asid = random() % 128, size = 1u << random() % 13;
            // An area that is drawn while it holds space is freed, otherwise it is allocated; a
            // failed allocation is not entered in the map.
            if (units.erase(asid)) {
                free_asid_space(asid + 1, asid);
            } else if (allocate_asid_space(asid + 1, asid, ASID_SPACE_UNIT / 4, size, 2) == 0) {
                const u32 base = asid_space_base(asid);
                ASSERT_TRUE(base % size == 0 && base + size <= ASID_SPACE_TOTAL);
                for (const auto& [other, its] : units)
                    ASSERT_TRUE(base + size <= u32(asid_space_base(other)) ||
                                asid_space_base(other) + its <= base);
                units[asid] = size;
            }
        }
        for (const auto& [asid, size] : units) free_asid_space(asid + 1, asid);
        clear_console();
        print_free_asid_space();
        EXPECT_EQ(lines(), "Free Asid space = 32768\n");

        const auto take = [](u32 asid, u32 size) {
            allocate_asid_space(0, asid, ASID_SPACE_UNIT / 2, size, 1);
        };
        // Area 0 gets units 0 and 1, areas 1 to 3 get units 2, 3 and 4. The two frees then leave a
        // gap of two units at 0 and one of a single unit at 3.
        take(0, 2);
        take(1, 1);
        take(2, 1);
        take(3, 1);
        free_asid_space(0, 0);
        free_asid_space(0, 2);
        take(4, 1);
        EXPECT_EQ(asid_space_base(4), 3) << "the gap that fits best, not the first";
        init_asid_space();
    });
    EXPECT_TRUE(printed("!_initialised"));
}

}  // namespace mv
