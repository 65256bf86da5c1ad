/*
 * Checks that a fixed arena gives out its slots in order, returns null once they are used up, and
 * panics on an object larger than a slot.
 */
#include "sw/safe_arena.h"

#include "tests/support/card_test.h"

namespace mv {

class SafeArena : public CardTest {
  protected:
    // Slots are never given back, so the test that counts them needs an arena nobody has used.
    static inline SafeAllocOnlyArena<u64, 3> arena;
};

TEST_F(SafeArena, HandsOutEachSlotOnce) {
    u8* const first = static_cast<u8*>(arena.allocate(sizeof(u64)));
    EXPECT_EQ(arena.allocate(1), first + 8);  // a smaller object has a slot of its own, too
    EXPECT_EQ(arena.allocate(sizeof(u64)), first + 16);
    EXPECT_EQ(arena.allocate(sizeof(u64)), nullptr);
    EXPECT_EQ(arena.allocate(1), nullptr);
}

TEST_F(SafeArena, RefusesALargerObject) {
    expect_panic("abort", [] { arena.allocate(sizeof(u64) + 1); });
    EXPECT_TRUE(printed("assertion \"Attempting to allocate an object larger than intended.\" failed"));
}

}  // namespace mv
