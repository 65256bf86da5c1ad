/*
 * Checks rectangles given as x, y, width and height, and lists of them that are cut, clipped and
 * joined in place. A list works in storage that its owner supplies and panics when that is full.
 * Fixed cases pin exact results and their order; random ones compare the covered places with a
 * bitset, since many different sets of rectangles cover the same field.
 */
#include "lib/util/geometry/rect.h"

#include <bitset>
#include <random>

#include "tests/support/card_test.h"
#include "tests/support/video/printed_rect.h"

namespace mv {

namespace {

// The list points into the storage beside it, so a copy would still point at the storage of the
// original.
struct Rects : RectList {
    Rect storage[256];
    Rects(std::initializer_list<Rect> members) : RectList{0, 256, storage} {
        for (const Rect& r : members) RectList_insert(this, r);
    }
    std::vector<Rect> all() const { return {rects, rects + size}; }
};

TEST(Rect, WhatOverlapsAndWhatIsInside) {
    const Rect box = {10, 10, 10, 10};
    // The right and lower edges are outside, so touching is no overlap. In the last case 19 +
    // 2147483647 does not fit in 32 bits, so an edge summed in that width would come out negative
    // and miss the overlap.
    const struct {
        Rect r;
        bool overlaps, inside;
    } cases[] = {
        {{10, 10, 10, 10}, true, true},
        {{12, 12, 2, 2}, true, true},
        {{5, 12, 20, 2}, true, false},
        {{0, 10, 10, 10}, false, false},  // touches
        {{12, 12, 0, 2}, false, false},   // empty
        {{12, 12, 2, -1}, false, false},
        {{-2147483647, 0, 2147483647, 30}, false, false},
        {{19, 19, 2147483647, 2147483647}, true, false},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(testing::PrintToString(c.r));
        EXPECT_EQ(rect_overlaps(c.r, box), c.overlaps);
        EXPECT_EQ(rect_overlaps(box, c.r), c.overlaps);
        EXPECT_EQ(rect_contains(c.r, box), c.inside);
        // The intersection is written over its first argument, hence the copy. Without an overlap
        // all four fields become 0, not just the size.
        Rect cut = c.r;
        EXPECT_EQ(rect_intersect(cut, box), c.overlaps);
        EXPECT_EQ(cut == Rect{}, !c.overlaps);
    }
    EXPECT_FALSE(rect_contains({3, 3, 1, 1}, {3, 3, 0, 0}));
}

TEST(Rect, Combined) {
    Rect r = {0, 0, 10, 10};
    // Across, 0 to 10 meets -5 to 3 and leaves 0 to 3; down, 0 to 10 meets 4 to 24 and leaves 4 to
    // 10.
    rect_intersect(r, {-5, 4, 8, 20});
    EXPECT_EQ(r, (Rect{0, 4, 3, 6}));
    // An empty rectangle still stretches the union to its corner: the right edge goes to 8 and the
    // top to -2.
    rect_union(r, {8, -2, 0, 0});
    EXPECT_EQ(r, (Rect{0, -2, 8, 12}));

    Rect inner = {9, 9, 5, 13};
    // Across (10 - 5) / 2 is 2. Down (10 - 13) / 2 is -1, so y is 99; rounding down would give 98.
    rect_center(inner, {0, 100, 10, 10});
    EXPECT_EQ(inner, (Rect{2, 99, 5, 13}));  // both halves cut off towards 0

    Rect left = {0, 0, 10, 10}, corner = {8, 8, 10, 10}, apart = {50, 0, 1, 1}, inside = {6, 6, 1, 1};
    const Rect box = {5, 5, 10, 10};
    EXPECT_TRUE(rect_cut(left, box));
    EXPECT_EQ(left, (Rect{0, 0, 6, 6}));
    EXPECT_TRUE(rect_cut(corner, box));
    EXPECT_EQ(corner, (Rect{15, 15, 3, 3}));
    EXPECT_TRUE(rect_cut(apart, box));
    EXPECT_EQ(apart, (Rect{50, 0, 1, 1}));
    // False means that nothing is left outside the box.
    EXPECT_FALSE(rect_cut(inside, box));
}

TEST(RectList, AHoleLeavesFourPiecesAroundIt) {
    Rects list = {{50, 50, 1, 1}, {0, 0, 10, 10}, {4, 4, 1, 1}, {60, 60, 1, 1}};
    RectList_subtract(&list, {3, 4, 2, 3});
    // The order is part of the check: the piece above stays in the split member's slot, and the
    // pieces below and to the left stand at the end.
    EXPECT_EQ(list.all(), (std::vector<Rect>{{50, 50, 1, 1},
                                             {0, 0, 10, 4},
                                             {5, 4, 5, 3},  // took the covered member's place
                                             {60, 60, 1, 1},
                                             {0, 7, 10, 3},
                                             {0, 4, 3, 3}}));
}

// Random rectangles on a small field, compared place by place.
class RectField : public testing::Test {
  protected:
    static constexpr int SIDE = 12;
    using field_t = std::bitset<SIDE * SIDE>;

    static field_t field(const std::vector<Rect>& rects, bool disjoint = false) {
        field_t covered;
        for (const Rect& r : rects) {
            for (int y = r.y; y < r.y + r.h; ++y) {
                for (int x = r.x; x < r.x + r.w; ++x) {
                    // With disjoint set, a place covered twice fails, so pieces may not overlap.
                    EXPECT_FALSE(disjoint && covered[y * SIDE + x]);
                    covered[y * SIDE + x] = true;
                }
            }
        }
        return covered;
    }
    Rect random_rect() {
        const int x = int(random() % SIDE), y = int(random() % SIDE);
        // The size is drawn from what is left beyond the corner, so no edge passes 12. At x = 11
        // the width is 0 or 1, and empty rectangles do occur.
        return {x, y, int(random() % (SIDE - x + 1)), int(random() % (SIDE - y + 1))};
    }

    // The default seed gives the same rectangles on every run, so a failure can be repeated.
    std::mt19937 random;
};

TEST_F(RectField, SubtractionLeavesExactlyTheRest) {
    for (int round = 0; round < 300; ++round) {
        Rects list = {{0, 0, SIDE, SIDE}};
        field_t expected = field(list.all());
        for (int i = 0; i < 6; ++i) {
            const Rect r = random_rect();
            RectList_subtract(&list, r);
            expected &= ~field({r});
            ASSERT_EQ(field(list.all(), true), expected);
        }
        const Rect window = random_rect();
        // This must come before the clip, which changes the list.
        EXPECT_EQ(RectList_overlaps(&list, window), (expected & field({window})).any());
        RectList_clip(&list, window);
        ASSERT_EQ(field(list.all(), true), expected & field({window}));
    }
}

TEST_F(RectField, JoiningCoversTheSame) {
    for (int round = 0; round < 300; ++round) {
        Rects list = {{0, 0, SIDE, SIDE}};
        for (int i = 0; i < 3; ++i) RectList_subtract(&list, random_rect());
        // Shuffling keeps the joins from depending on the order in which subtraction leaves its
        // pieces.
        std::shuffle(list.rects, list.rects + list.size, random);
        const field_t expected = field(list.all());
        // Odd rounds join in two stages; even ones leave all the work to the second function.
        if (round % 2) RectList_merge(&list);
        ASSERT_EQ(field(list.all(), true), expected);
        RectList_merge_into(&list);
        ASSERT_EQ(field(list.all(), true), expected);
        const u32 size = list.size;
        RectList_merge(&list);
        ASSERT_EQ(list.size, size);  // nothing was left to join
    }
}

TEST(RectList, NeighboursBecomeOne) {
    for (const auto& [a, b] :
         {std::pair<Rect, Rect>{{0, 0, 10, 5}, {0, 5, 10, 5}}, {{0, 0, 5, 10}, {5, 0, 5, 10}}}) {
        Rects list = {a, b}, reversed = {b, a};
        RectList_merge(&list);
        RectList_merge_into(&reversed);
        EXPECT_EQ(list.all(), (std::vector<Rect>{{0, 0, 10, 10}}));
        EXPECT_EQ(reversed.all(), list.all());
    }
    Rects list = {{4, 4, 1, 1}, {0, 9, 1, 1}, {9, 0, 1, 1}};
    RectList_bounds(&list);
    EXPECT_EQ(list.rects[0], (Rect{0, 0, 10, 10}));
}

using RectListOnTheCard = CardTest;

TEST_F(RectListOnTheCard, AFullListPanics) {
    expect_panic("abort", [] {
        // Cutting a hole from the middle turns one member into four. The limit of 3 stops that,
        // although the storage has a fourth place.
        Rect storage[4] = {{0, 0, 10, 10}};
        RectList list = {1, 3, storage};
        RectList_print(&list);
        RectList_subtract(&list, {4, 4, 2, 2});
    });
    EXPECT_NE(lines().find("RECT LIST\n  RECT[0] = [0 0 10 10]\n"), std::string::npos) << console();
    EXPECT_TRUE(printed("\"list->size + 1 <= list->maxSize\" failed")) << console();
    EXPECT_TRUE(printed("function \"void RectList_insert(RectList*, const Rect&)\"")) << console();
}

}  // namespace
}  // namespace mv
