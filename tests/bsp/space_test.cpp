/*
 * Places segments in a parent range, at fixed addresses or in the first gap that fits, and checks
 * the result codes, the chosen bases and the printed tree. The tests with tables build a fresh
 * parent for each row, because a segment that was placed stays linked and would change the gaps
 * for the next one.
 */
#include "bsp/space.h"

#include "tests/support/card_test.h"

namespace mv {
namespace {

using Space = CardTest;

// A parent of 0x8000 bytes at 0x1000 with a segment at 0x3000 to 0x4000.
struct Parent {
    space_t node{"parent", 0x1000, 0x8000}, taken;
    Parent() {
        space_init(&node);
        // The offset counts from the parent's base: 0x1000 + 0x2000 gives 0x3000.
        EXPECT_EQ(space_reserve_rel(&taken, "taken", 0x2000, 0x1000, &node), 0);
    }
};

TEST_F(Space, FixedRangesMayTouchButNotOverlap) {
    // The parent ends at 0x9000, so 0x1000 bytes at 0x8000 just fit. The last row wraps around:
    // 0x8000 + ~0ull is 0x7FFF, which a plain comparison of ends would accept.
    struct {
        u64 base, size;
        int result;
    } const cases[] = {
        {0x2000, 0x1000, 0},  {0x4000, 0x1000, 0}, {0x2000, 0x1001, -1}, {0x3FFF, 0x1000, -1},
        {0x1000, 0x8000, -1}, {0x0FFF, 0x10, -1},  {0x8000, 0x1000, 0},  {0x8000, 0x1001, -1},
        {0x9000, 0x10, -1},   {0x8000, ~0ull, -1},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(hex(u32(c.base)) + "+" + hex(u32(c.size)));
        Parent parent;
        space_t node;
        EXPECT_EQ(space_reserve(&node, "new", c.base, c.size, &parent.node), c.result);
        const space_t* first = parent.node.children;
        // A refused segment must not be linked, which leaves the taken one alone in the list.
        EXPECT_EQ(first->next != nullptr, c.result == 0);
        // Children are kept in order of their bases, so a new one below 0x3000 comes first.
        EXPECT_EQ(first == &node, c.result == 0 && c.base < 0x3000);
    }
}

TEST_F(Space, TheFirstGapThatIsLargeEnoughIsTaken) {
    // Starting at 0x4001 with alignment 0x1000 gives base 0x5000. There 0x800 bytes end exactly at
    // the maximum 0x5800, and 0x801 go beyond it.
    struct {
        u64 size, alignment, minimum, maximum;
        u64 base;  // 0: no room
    } const cases[] = {
        {0x1FFF, 1, 0, ~0ull, 0x1000},
        {0x2000, 1, 0, ~0ull, 0x4000},  // would end at its neighbour
        {0x1000, 0x2000, 0, ~0ull, 0x4000},
        {0x5000, 1, 0, ~0ull, 0x4000},  // ends with its parent
        {0x5001, 1, 0, ~0ull, 0},
        {0x800, 0x1000, 0x4001, ~0ull, 0x5000},
        {0x800, 0x1000, 0x4001, 0x5800, 0x5000},
        {0x801, 0x1000, 0x4001, 0x5800, 0},
    };
    run([&] {
        for (const auto& c : cases) {
            SCOPED_TRACE(hex(u32(c.size)) + " from " + hex(u32(c.minimum)));
            Parent parent;
            space_t node{};
            const int result =
                space_alloc_in_range(&node, "new", c.size, c.alignment, c.minimum, c.maximum, &parent.node);
            EXPECT_EQ(result, c.base ? 0 : -1);
            EXPECT_EQ(space_base(&node), c.base);
            // space_alloc takes no limits, so only the rows without any must give the same result
            // through it.
            if (c.minimum) continue;
            Parent other;
            node = {};
            EXPECT_EQ(space_alloc(&node, "new", c.size, c.alignment, &other.node), result);
            EXPECT_EQ(space_base(&node), c.base);
        }
    });
}

TEST_F(Space, TheTreeIsPrintedByDepth) {
    run([] {
        space_t root{"root", 0, 0x10'00000000}, io, chip, memory;
        space_set_root(&root);
        space_reserve(&io, "io", 0xE0000000, 0x20000000, &root);
        // Makes the segment a space of its own, which can then hold the chip and is printed as a
        // space.
        space_init(&io);
        space_alloc(&chip, "chip", 0x8000, 0x8000, &io);
        // Added after io but printed before it, since its base is lower.
        space_reserve(&memory, "main", 0, 0x80000000, &root);
        clear_console();
        space_dump_all();
        EXPECT_EQ(lines(),
                  "space 0000000000 size 1000000000 \"root\"\n"
                  "  segment 0000000000 size 0080000000 \"main\"\n"
                  "  space 00e0000000 size 0020000000 \"io\"\n"
                  "    segment 00e0000000 size 0000008000 \"chip\"\n");
    });
}

}  // namespace
}  // namespace mv
