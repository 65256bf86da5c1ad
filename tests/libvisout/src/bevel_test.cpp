/*
 * Draws bevels into small scenes and compares them with pictures written as text, one group of
 * characters for each row. The legend built in BevelTest turns a pixel's colour word into its
 * character. The helpers box and edge only return a closure that queues the bevel, so a table of
 * scenes can be set up before anything is drawn.
 */
#include "libvisout/src/bevel.h"

#include "tests/support/video/drawing_test.h"

namespace mv {
namespace {

constexpr Colour BASE = {100, 100, 100, A_MAX};

// A digit is a shade in quarters of the base colour: 0 is black, 4 the colour itself, 8 twice as bright.
struct BevelTest : DrawingTest {
    BevelTest() {
        // The base level is 100, so a quarter is 25: level 175 reads as 7 and level 50 as 2.
        for (u32 quarters = 1; quarters <= 8; ++quarters) legend[grey(25 * quarters)] = char('0' + quarters);
    }
    static u32 grey(u32 level) { return Colour(level, level, level, A_MAX).word; }
};

// Captures by value, since the closure runs after the arguments are gone.
auto box(Rect rect, s32 kind, s32 style, s32 depth, Colour colour = BASE) {
    return [=] { Bevel::queueBox(rect, {kind, style}, depth, colour); };
}
auto edge(s32 kind, s32 side, s32 mitres, bool reverse = false) {
    return [=] { Bevel::queueEdge({0, 0, 4, 4}, {kind, BEVEL_RAISED}, 2, side, mitres, reverse, BASE); };
}

TEST_F(BevelTest, Boxes) {
    // Level 138 is 100 plus 38 and level 62 is 100 less 38. The h is half white over black, and a
    // corner drawn twice would come out brighter.
    legend.insert({{0x7f7f7f80, 'h'}, {grey(138), 'l'}, {grey(62), 'd'}});  // 38 % lighter and darker
    expect_scenes({
        {"plain corners are blended once", box({0, 0, 5, 5}, BEVEL_PLAIN, 0, 2, Colour::HALF_WHITE),
         "hhhhh hhhhh hh.hh hhhhh hhhhh"},
        {"raised", box({0, 0, 6, 5}, BEVEL_SHADED, BEVEL_RAISED, 2), "677772 667722 66..22 661122 611112"},
        {"sunk", box({1, 0, 3, 3}, BEVEL_SHADED, BEVEL_SUNK, 1), ".216. .2.6. .276."},
        {"graded", box({0, 0, 5, 5}, BEVEL_GRADED, BEVEL_RAISED, 2), "44444 4l6d4 4l.d4 4l2d4 44444"},
        {"graded, sunk", box({0, 0, 5, 5}, BEVEL_GRADED, BEVEL_SUNK, 2), "1...7 1d2l7 1d.l7 1d6l7 18887"},
        {"graded back", box({0, 0, 5, 5}, BEVEL_GRADED_BACK, 7, 2), "78881 7l6d1 7l.d1 7l2d1 7...1"},
        {"graded back, sunk", box({0, 0, 5, 5}, BEVEL_GRADED_BACK, BEVEL_SUNK, 2),
         "44444 4d2l4 4d.l4 4d6l4 44444"},
        {"no depth", box({0, 0, 2, 2}, BEVEL_GRADED, 0, 0), ".. .."},
        {"unknown kind", box({0, 0, 2, 2}, 4, 0, 1), ".. .."},
        {"deeper than it is large", box({1, 1, 3, 3}, BEVEL_PLAIN, 0, INT32_MAX),
         "..... .444. .444. .444. ....."},
        {"huge", box({-1'000'000'000, -2'000'000'000, INT32_MAX, INT32_MAX}, BEVEL_PLAIN, 0, INT32_MAX),
         "44 44"},
        {"clipped and moved",
         [] {
             // The clip is pushed before the offset and is not moved by it. The box at 10, 20
             // lands on 0, 0, and of the picture in "raised" only columns 1 to 5 of rows 1 to 3
             // remain.
             Graphics::pushChildClipRect({1, 1, 5, 3});
             Graphics::pushOffset({-10, -20});
             box({10, 20, 6, 5}, BEVEL_SHADED, BEVEL_RAISED, 2)();
         },
         "...... .67722 .6..22 .61122 ......"},
    });
}

// Without a mitre a side is a full strip, here two pixels deep. A left mitre on the bottom side
// takes one pixel from the inner row and none from the outer, while a right mitre on the top side
// takes one from the outer row and two from the inner. An unknown side draws nothing.
TEST_F(BevelTest, SingleSides) {
    expect_scenes({
        {"square", edge(BEVEL_SHADED, SIDE_TOP, 0), "7777 7777 .... ...."},
        {"left", edge(BEVEL_SHADED, SIDE_BOTTOM, MITRE_LEFT), ".... .... .111 1111"},
        {"right, plain", edge(BEVEL_PLAIN, SIDE_TOP, MITRE_RIGHT), "444. 44.. .... ...."},
        {"top", edge(BEVEL_SHADED, SIDE_LEFT, MITRE_TOP), "6... 66.. 66.. 66.."},
        {"bottom", edge(BEVEL_SHADED, SIDE_RIGHT, MITRE_BOTTOM), "..22 ..22 ..22 ...2"},
        {"reversed", edge(BEVEL_GRADED_BACK, SIDE_TOP, 0, true), "4444 6666"},
        {"upright sides are not reversed", edge(BEVEL_GRADED_BACK, SIDE_LEFT, 0, true), "7 7"},
        {"unknown side", edge(BEVEL_SHADED, 4, 0), ".... .... .... ...."},
    });
}

}  // namespace
}  // namespace mv
