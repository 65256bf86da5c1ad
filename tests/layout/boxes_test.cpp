/*
 * Changes the style, alarm level, theme or visibility of layout objects, lets pass() bring the
 * output up to date, and compares single pixels with the colours expected. The text object is
 * tried without any output, by its dirty flag alone.
 */
#include "layout/objects/rect_obj.h"
#include "layout/objects/text_obj.h"
#include "layout/objects/video/video_display.h"
#include "tests/layout/layout_test.h"

namespace mv {
namespace {

using Boxes = LayoutTest;

TEST_F(Boxes, AndVideoWindowsTakeFromTheThemeWhatTheirLayoutLeavesOpen) {
    constexpr Colour NORMAL(0x10101080), BORDER(0x20202080), MINOR(0x30303080), MAJOR(0x40404080);
    constexpr Colour OWN(0x50505080), OWN_MAJOR(0x60606080);
    // Both object types get this same section. Its minor level gives a border but no background,
    // so the fill there comes from the normal level.
    const std::string section = R"({"bg_colour": "10101080", "bdr_colour": "20202080",
        "minor": {"bdr_colour": "30303080"}, "major": {"bg_colour": "40404080", "bdr_colour": "20202080"},
        "critical": {"bdr_colour": "20202080"}})";
    // The layout's own style has a background for the normal level and a border for the major one.
    // In the sixth case the theme's major background beats OWN, but with major enabled as well, in
    // the seventh, OWN wins. The third shows that the own major border does not count while normal
    // is disabled.
    const struct {
        bool normal, major;  // enabled
        u32 level;
        Colour fill, border;
    } cases[] = {
        {false, false, LEVEL_NORMAL, NORMAL, BORDER}, {false, false, LEVEL_MINOR, NORMAL, MINOR},
        {false, true, LEVEL_MAJOR, MAJOR, BORDER},    {true, false, LEVEL_NORMAL, OWN, BORDER},
        {true, false, LEVEL_MINOR, OWN, MINOR},       {true, false, LEVEL_MAJOR, MAJOR, BORDER},
        {true, true, LEVEL_MAJOR, OWN, OWN_MAJOR},    {true, true, LEVEL_CRITICAL, OWN, BORDER},
    };
    run([&] {
        RectObj* const box = add<RectObj>(1, {0, 0, 40, 40});
        VideoDisplay* const video = add<VideoDisplay>(2, {40, 0, 40, 40});
        for (Styled* object : std::initializer_list<Styled*>{box, video}) {
            object->setStyleBg(LEVEL_NORMAL, OWN);
            object->setStyleBdr(LEVEL_MAJOR, OWN_MAJOR);
        }
        pass();
        set_theme(R"({"rect": )" + section + R"(, "video": )" + section + "}");
        for (const auto& c : cases) {
            for (Styled* object : std::initializer_list<Styled*>{box, video}) {
                object->setStyleEnabled(LEVEL_NORMAL, c.normal);
                object->setStyleEnabled(LEVEL_MAJOR, c.major);
            }
            box->setAlarmLevel(c.level);
            video->setPendingState(c.level);
            pass();
            // The objects begin at x 0 and 40. The second column of each is still border and the
            // third already fill; y 20 is half height, away from the corners.
            for (const s32 left : {0, 40}) {
                EXPECT_EQ(drawn(left + 1, 20), c.border) << &c - cases << " at " << left;
                EXPECT_EQ(drawn(left + 2, 20), c.fill) << &c - cases << " at " << left;
            }
        }
    });
}

TEST_F(Boxes, KeepAnAlarmLevelWhileItIsAskedFor) {
    run([] {
        RectObj* const box = add<RectObj>(1, {0, 0, 40, 40});
        // The level lasts only while each pass is preceded by a new request. A repeated request
        // leaves no dirty area, so holding an alarm causes no new drawing.
        const auto step = [=](bool alarm) {
            if (alarm) box->setAlarmLevel(LEVEL_CRITICAL);
            pass();
            return std::pair(drawn(0, 0), GfxCanvas::canvases()[0].getDirtyCount());
        };
        EXPECT_EQ(step(true), std::pair(Colour::DEEP_RED, 1u));
        EXPECT_EQ(step(true), std::pair(Colour::DEEP_RED, 0u));
        EXPECT_EQ(step(false), std::pair(Colour::BLACK, 1u));
        EXPECT_EQ(step(false), std::pair(Colour::BLACK, 0u));
    });
}

TEST_F(Boxes, FollowAThemeThatCameWhileTheyWereHidden) {
    run([] {
        RectObj* const box = add<RectObj>(1, {0, 0, 40, 40});
        pass();
        box->setVisible(false);
        set_theme(
            R"({"background": {"bg_colour": "00FF0080"}, "rect": {"radius": 8, "bdr_colour": "FF000080"}})");
        pass();
        box->setVisible(true);
        pass();
        // The radius of 8 leaves the corner pixel to the new background, while halfway down the
        // edge shows the new border.
        EXPECT_EQ(drawn(0, 0), Colour::GREEN);
        EXPECT_EQ(drawn(0, 20), Colour::RED);
    });
}

TEST_F(Boxes, LetWhatIsBelowShowThroughATranslucentColour) {
    run([] {
        add<VideoDisplay>(1, {0, 0, 64, 36})->setSource(0, false);
        RectObj* const box = add<RectObj>(2, {20, 10, 100, 20});
        box->setStyleEnabled(LEVEL_NORMAL, true);
        // White comes first so that a mix with the old content would show: half red over white
        // would have green in it.
        for (const Colour colour : {Colour::WHITE, Colour::HALF_RED}) {
            box->setStyleBg(LEVEL_NORMAL, colour);
            pass();
        }
        // Above the video the pixel keeps its half alpha, but beyond the window, which ends at x
        // 64, the colour is mixed into an opaque one.
        EXPECT_EQ(drawn(40, 20).getAlpha(), A_MAX / 2);
        EXPECT_EQ(drawn(100, 20), Colour(127, 0, 127, A_MAX));
    });
}

TEST(TextObj, IsDrawnAgainForAnotherTextOrItsFont) {
    TextObj node;
    // Reads the flag and clears it, so each check sees just what happened since the one before.
    const auto redrawn = [&] { return std::exchange(node.dirty, false); };
    // The text is cut after 32 characters, so setting those 32 alone afterwards is no change.
    node.setTextAscii((std::string(32, 'a') + "cut off").c_str());
    EXPECT_TRUE(redrawn());
    node.setTextAscii(std::string(32, 'a').c_str());
    // Neither font 1 nor an image numbered 0 concerns the node, which answers to font 0.
    node.onEvent({LayoutEvent::FONT, 1, {}, {}});
    node.onEvent({LayoutEvent::IMAGE, 0, {}, {}});
    EXPECT_FALSE(redrawn());
    node.setTextAscii("a");
    EXPECT_TRUE(redrawn());
    node.onEvent({LayoutEvent::FONT, 0, {}, {}});
    EXPECT_TRUE(redrawn());
}

}  // namespace
}  // namespace mv
