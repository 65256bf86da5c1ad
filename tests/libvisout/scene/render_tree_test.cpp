/*
 * Checks which nodes a render pass draws and which areas it marks dirty, then the shading of boxes
 * and the timing of animations. Stack draws itself once when built, so a later pass shows only
 * what a change has caused. Its pass returns the names of the drawn nodes in order, from the
 * bottom up. The box test draws straight to the canvas, and the animation test needs no display at
 * all.
 */
#include "libvisout/scene/animation.h"
#include "libvisout/scene/box.h"
#include "tests/libvisout/scene/small_display.h"
#include "tests/support/card_test.h"
#include "zyk/clock.h"

namespace mv {
namespace {

using Passes = CardTest;

// From the bottom: a panel with two children, glass that lies wholly on the panel, and a box over its edge.
struct Stack : SmallDisplay {
    // Runs after the nodes below are built and have joined the root, and leaves nothing dirty.
    Stack() { pass(); }
    LoggedNode panel{"panel", at(10, 10, 100, 80), &root}, child{"child", at(20, 20, 20, 20), &panel},
        outside{"outside", at(150, 0, 10, 10), &panel},
        glass{"glass", at(30, 30, 40, 40), &root, Colour::HALF_RED}, box{"box", at(60, 60, 80, 20), &root};
};

// Drawing starts at the topmost opaque node that covers the dirty area. Glass is translucent, so
// its area starts at the panel. A translucent box spans x 60 to 140, but the panel ends at 110, so
// the root is needed as well. The node called outside lies beyond its parent's rectangle and is
// never drawn.
TEST_F(Passes, DrawEachAreaFromTheLowestNodeThatShowsThere) {
    const struct {
        void (*change)(Stack&);
        const char* drawn;
        std::vector<Rect> dirty;
    } cases[] = {
        {[](auto&) {}, "", {}},
        {[](auto& s) { s.box.invalidate(); }, "box ", {{60, 60, 80, 20}}},
        {[](auto& s) { s.child.invalidate(); }, "child glass ", {{20, 20, 20, 20}}},
        {[](auto& s) { s.glass.invalidate(); }, "panel child glass box ", {{30, 30, 40, 40}}},
        {[](auto& s) { s.box.setColour(Colour::HALF_RED); }, "root panel glass box ", {{60, 60, 80, 20}}},
        {[](auto& s) {
             // The child's area lies within the panel's, so both end up in one dirty rectangle and
             // the child is drawn once.
             s.child.invalidate();
             s.panel.invalidate();
         },
         "panel child glass box ",
         {{10, 10, 100, 80}}},
        {[](auto& s) { s.outside.invalidate(); }, "", {}},
        {[](auto& s) { s.child.setRect(s.panel.rect); }, "child glass box ", {{10, 10, 100, 80}}},
        {[](auto& s) { s.glass.setZOrder(-1); }, "root glass panel child box ", {{30, 30, 40, 40}}},
    };
    run([&] {
        for (const auto& c : cases) {
            SCOPED_TRACE(&c - cases);
            Stack s;
            c.change(s);
            EXPECT_EQ(s.pass(), c.drawn);
            EXPECT_EQ(s.dirty(), c.dirty);
            EXPECT_FALSE(s.root.anyDirty());
        }
    });
}

TEST_F(Passes, NoticeThatACoverHasTurnedTranslucent) {
    run([] {
        Stack s;
        s.panel.setColour(Colour::HALF_BLACK);
        s.pass();
        s.glass.invalidate();
        EXPECT_EQ(s.pass(), "root panel child glass box ");

        // The child now hides the whole panel and is opaque, so until its colour changes a pass
        // could start with it.
        s.child.setRect(s.panel.rect);
        s.pass();
        // The field is written without the setter, so the pass itself has to notice that the child
        // covers nothing any more.
        s.child.colour = Colour::HALF_RED;  // as by a new theme, for which only the root is invalidated
        s.root.invalidate();
        EXPECT_EQ(s.pass(), "root panel child glass box ");
    });
}

TEST_F(Passes, UpdateOnlyWhatIsVisibleAndCanOutlineWhatTheyDraw) {
    run([] {
        Stack s;
        // The first pass, in the constructor of Stack, updated each node once. A hidden panel
        // keeps its child at 1, while glass goes on to 2.
        s.panel.setVisible(false);
        setShowDirtyRects(true);
        s.pass();
        EXPECT_EQ(s.child.updates, 1u);
        EXPECT_EQ(s.glass.updates, 2u);
        // The outline is one pixel wide: 11, 11 already shows the root's blue where the panel was.
        EXPECT_EQ(s.pixel(10, 10), Colour::GREEN.word);
        EXPECT_EQ(s.pixel(11, 11), Colour::BLUE.word);
        EXPECT_EQ(s.dirty(), (std::vector<Rect>{{0, 0, 200, 100}}));
    });
}

TEST_F(Passes, KnowWhatIsLeftToSeeOfANode) {
    run([] {
        Stack s;
        Rect rects[16];
        RectList list = {0, 16, rects};
        computeVisibleRegion(&s.panel, &list);
        s32 area = 0;
        for (u32 i = 0; i < list.size; ++i) area += rects[i].w * rects[i].h;
        // Hidden are the 20 x 20 of the child and the 50 x 20 where the box overlaps the panel.
        // Glass is translucent and takes nothing away, so 6600 pixels are left.
        EXPECT_EQ(area, 100 * 80 - 20 * 20 - 50 * 20);
        computeVisibleRegion(&s.outside, &list);
        EXPECT_EQ(list.size, 0u);
    });
}

// From grey, 128, light goes half of the way to white, 191, and pale a quarter, 159. Dark is half
// of grey, 64, and dim three quarters, 96. A raised box is light at the top, a sunken one at the
// bottom, and a square one has no shading.
TEST_F(Passes, ShadeARoundedBoxByItsElevation) {
    constexpr u32 GREY = 0x80808080, DARK = 0x40404080, DIM = 0x60606080, LIGHT = 0xbfbfbf80,
                  PALE = 0x9f9f9f80, BLUE = Colour::BLUE.word;
    const struct {
        s32 style, elevation;
        u32 corner, rows[4];
    } cases[] = {
        {BOX_SQUARE, ELEVATION_RAISED, GREY, {GREY, GREY, GREY, GREY}},
        {BOX_ROUNDED, ELEVATION_NONE, BLUE, {GREY, GREY, GREY, GREY}},
        {BOX_ROUNDED, ELEVATION_SUNKEN, BLUE, {DARK, DIM, PALE, LIGHT}},
        {BOX_ROUNDED, ELEVATION_RAISED, BLUE, {LIGHT, PALE, DIM, DARK}},
        {2, ELEVATION_RAISED, BLUE, {BLUE, BLUE, BLUE, BLUE}},
    };
    run([&] {
        for (const auto& c : cases) {
            SmallDisplay d;
            d.pass();
            Graphics::setRenderTarget({0, 0}, d.canvas.surface());
            drawBox({0, 0, 60, 40}, Colour::GREY, 9, {BEVEL_PLAIN, c.elevation}, c.style);
            // Red appears at none of the pixels checked below, so this call must add nothing
            // there.
            queueBevelIfDeep({0, 0, 60, 40}, Colour::RED, c.style == BOX_ROUNDED, {}, c.style);
            Graphics::flush();
            EXPECT_EQ(d.pixel(0, 0), c.corner) << &c - cases;
            // Column 30 is the middle of the box, away from the rounded corners. The rows are its
            // first two and last two.
            for (u32 i = 0; const s32 y : {0, 1, 38, 39})
                EXPECT_EQ(d.pixel(30, y), c.rows[i++]) << &c - cases;
        }
    });
}

using Animations = CardTest;

TEST_F(Animations, BeginAtTheirFirstColourAndDoNotJumpAfterAStall) {
    run([] {
        // 150 is the longest step in milliseconds that a tick may report. The stall of 2 s thus
        // counts as 0.15 s, a fifth of the period of 0.75, and a fifth of 255 is 0x33.
        FrameTimer timer(150);
        timer.start();
        sleep_s(2);
        timer.tick();
        ColourAnim throb;
        throb.init();
        throb.setMode(AnimCurve::RAMP);
        throb.setPeriod(0.75);
        EXPECT_EQ(throb.current().word, Colour::BLACK.word);
        throb.advance(timer.seconds());
        EXPECT_EQ(throb.current().word, 0x33333380u);
        sleep_ms(20);
        timer.tick();
        // The next step is measured from the last tick, so the rest of the stall is not made up
        // for.
        EXPECT_NEAR(timer.deltaMs(), 20, 1);
    });
}

}  // namespace
}  // namespace mv
