/*
 * Starts the card, changes what its displays hold while the renderer works on its own, and
 * compares canvases, outputs and console lines with what is expected. For random changes,
 * RandomScene alters a tree of boxes and paint() works out the picture of the same tree in the
 * plainest way. The tests change a tree under a DisplayGuard, then sleep or call
 * wait_until_shown() before they look, as rendering goes on in parallel.
 */
#include "layout/renderer.h"

#include <algorithm>
#include <optional>
#include <random>

#include "layout/layout_theme.h"
#include "libvisout/wall/display_wall_sys.h"
#include "libvisout/wall/gfx_canvas.h"
#include "tests/libvisout/scene/logged_node.h"
#include "tests/support/started_card.h"
#include "tools/patterns.h"
#include "zyk/clock.h"

namespace mv {
namespace {

class Renderer : public StartedCard {
  protected:
    // A body that does not run to its end fails the test here.
    void run(Body body) { EXPECT_EQ(start(body), board::End::FINISHED); }
};

TEST_F(Renderer, LeavesEveryOutputBlueAfterTheStart) {
    for (const auto& [product, outputs] : {std::pair{5u, 4u}, {10u, 2u}}) {
        // Has to be set before run(), which starts the card.
        card.product = product;
        run([&] {
            for (u32 out = 0; out < outputs; ++out)
                EXPECT_TRUE(board::output_picture(out) == board::Picture(1280, 720, rgb(Colour::BLUE)))
                    << out;
            // Outputs count from 0, so this index is one past the last and has to give no picture.
            EXPECT_TRUE(board::output_picture(outputs).empty());
        });
    }
}

// ---- Random changes

// A painter who knows nothing of dirty areas and covers.
void paint(board::Picture& picture, const GraphicsNode& parent, const Rect& clip) {
    // A copy, since sorting must not reorder the tree itself. The sort is stable: among equal
    // zOrder, the later child ends up on top.
    std::vector<GraphicsNode*> nodes(parent.children->begin(), parent.children->end());
    std::ranges::stable_sort(nodes, {}, &GraphicsNode::zOrder);
    for (const GraphicsNode* node : nodes) {
        Rect r = node->rect;
        // rect_intersect cuts r down to the clip. A node that is hidden or wholly outside drops
        // out together with its children.
        if (!node->visible || !rect_intersect(r, clip)) continue;
        // The cast needs every node below the root to be a TestBox.
        const Colour c = static_cast<const TestBox*>(node)->colour;
        // Alpha counts to 128: 200 over 100 with alpha 64 gives (200 * 64 + 100 * 64) >> 7 = 150,
        // and with alpha 128 it gives 200.
        const auto mix = [a = c.getAlpha()](u32 over, u32 under) {
            return u8((over * a + under * (128 - a)) >> 7);
        };
        for (s32 i = 0; i < r.w * r.h; ++i) {
            board::Rgb& p = picture.at(r.x + i % r.w, r.y + i / r.w);
            p = {mix(c.getRed(), p.r), mix(c.getGreen(), p.g), mix(c.getBlue(), p.b)};
        }
        // Children come right after their parent and before its next sibling, clipped to what the
        // clip left of the parent.
        paint(picture, *node, r);
    }
}

// Boxes lie on a coarse grid, so that they often contain each other; some reach beyond the canvas.
struct RandomScene {
    static constexpr Rect AREA = {0, 0, 240, 120};

    s32 below(u32 n) { return s32(random() % n); }
    // Widths and heights can be 0, so empty boxes occur as well.
    Rect place() { return {30 * below(6) - 30, 15 * below(5) - 15, 30 * below(5), 15 * below(5)}; }
    Colour colour() { return Colour(below(256), below(256), below(256), below(2) ? A_MAX : below(A_MAX)); }

    void change(GraphicsNode* root) {
        // Both can be the same box. One without a parent, as all 14 are at first, is sent to case
        // 0 to be attached.
        TestBox &box = boxes[below(std::size(boxes))], &other = boxes[below(std::size(boxes))];
        const Rect r = place();
        // clang-format off
        switch (box.parent ? below(10) : 0) {
            case 0:
                // The box leaves its old parent before it gets a new one. The check for
                // descendants keeps it from landing below itself, which would make paint() recurse
                // without end.
                box.detach();
                box.setRect(r);
                (below(2) && &other != &box && !other.isDescendantOf(&box) ? &other : root)->addAbsChild(&box);
                break;
            case 1: box.setPosition({r.x, r.y}); break;
            case 2: box.setSize(r.w, r.h); break;
            case 3: box.setRect(box.parent == root ? other.rect : box.parent->rect); break;
            case 4: box.setVisible(below(4)); break;
            case 5: box.setZOrder(below(3)); break;
            // Changes nothing in the scene, so drawing the area again must give the same pixels.
            case 6: box.invalidateRect(r); break;
            default: box.setColour(colour());
        }
        // clang-format on
    }

    std::minstd_rand random;
    TestBox boxes[14];
};

TEST_F(Renderer, ShowsAfterRandomChangesWhatAFullRedrawWould) {
    run([] {
        RandomScene scene;
        for (u32 round = 1; round <= 400; ++round) {
            // The guard is a temporary that lasts to the end of the statement, so it is let go
            // after each change and a pass can fall between two of them.
            for (s32 n = scene.below(5); n >= 0; --n) scene.change(DisplayGuard(1).root);
            // ServesTheMenus expects at least 46 frames a second, or 21.7 ms a frame at most, so
            // 22 ms cover one.
            sleep_ms(22);
            mutex_guard{DisplayWallSys::canvasMutex()};
            board::Picture expected(scene.AREA.w, scene.AREA.h, rgb(Colour::BLUE));
            paint(expected, *LayoutMgr::getDisplayRoot(1), scene.AREA);
            const auto drawn = [](s32 x, s32 y) { return rgb(GfxCanvas::canvases()[1].line(y)[x]); };
            ASSERT_EQ(difference(expected, scene.AREA, drawn), "") << "round " << round;
            // The canvas is compared in every round, the output, which has to be waited for, in
            // every 50th.
            if (round % 50) continue;
            wait_until_shown();
            const board::Picture shown = board::output_picture(1);
            ASSERT_EQ(difference(shown, scene.AREA, [&](s32 x, s32 y) { return expected.at(x, y); }), "");
            requestInvalidateAll();
            wait_until_shown();
            ASSERT_TRUE(board::output_picture(1) == shown) << "round " << round;
        }
    });
}

// ---- What else a pass does

TEST_F(Renderer, LosesNoThemeThatIsSetDuringAPass) {
    run([] {
        // Starts a pass over everything, so that the theme can be set while the canvas mutex is
        // held.
        requestInvalidateAll();
        while (!DisplayWallSys::canvasMutex()->owner) sleep_us(200);  // it waits for a DMA, behind display 0
        LayoutTheme theme = *getLayoutTheme(0);
        theme.background.colour = Colour::RED;
        LayoutTheme::set(0, theme);
        wait_until_shown();
        EXPECT_EQ(board::output_picture(0).at(0, 0), rgb(Colour::RED));
        EXPECT_FALSE(LayoutTheme::isChanged(0));
    });
}

TEST_F(Renderer, MovesTheNodesWithTheirCanvasAndTellsThemOfANewSize) {
    run([] {
        // inner is declared last and so destroyed first, before the box that is its parent.
        std::optional<LoggedNode> box, inner;
        {
            const DisplayGuard display(0);
            box.emplace("box", Rect{10, 10, 20, 20}, display.root);
            inner.emplace("inner", Rect{12, 12, 2, 2}, &*box);
        }
        wait_until_shown();
        EXPECT_EQ(LoggedNode::take_log(), "box inner ");
        // The nodes move along with their canvas, so the output still has the box at 10, 10.
        DisplayWallSys::instance().setCanvas(0, 100, 0, 0, 0);
        wait_until_shown();
        EXPECT_EQ(LoggedNode::take_log(), "box:moved inner:moved box inner ");
        EXPECT_EQ(board::output_picture(0).at(10, 10), rgb(Colour::WHITE));
        DisplayWallSys::instance().setResolution(16, 0);
        wait_until_shown();
        EXPECT_EQ(LoggedNode::take_log(), "box:canvas inner:canvas box inner ");
    });
}

TEST_F(Renderer, ServesTheMenus) {
    run([] {
        setTestOverlay(true);
        DisplayGuard(2).root->setColourOverride(true, Colour::RED);
        render_request_pixel_print(2, 7, 9);
        LayoutMgr::reloadCursors();
        // Each call gives 1 when it is accepted, hence the sum of 2; display 4 is refused with 0.
        EXPECT_EQ(LayoutMgr::setCursorPosition(1, {50, 60}) + LayoutMgr::setCursorVisible(1, true), 2);
        EXPECT_EQ(LayoutMgr::setCursorVisible(4, true), 0);
        clear_console();
        sleep_s(3);
        // The three seconds hold many frames, yet one request prints one line.
        EXPECT_EQ(lines(), "pixel[7,9] = FF000080\n");
        const auto stripes = [](s32 x, s32) { return x % 2 ? board::Rgb{0, 255, 250} : board::Rgb{}; };
        EXPECT_EQ(difference(board::output_picture(0), {0, 470, 1280, 20}, stripes), "");
        const board::Picture second = board::output_picture(1);
        EXPECT_EQ(second.at(0, 0), rgb(Colour::BLUE));
        EXPECT_EQ(second.at(50, 60), rgb(Colour::YELLOW));

        clear_console();
        LayoutMgr::setShowFps(true);
        sleep_ms(4200);
        EXPECT_TRUE(tools::matches(lines(), R"((FPS: \+(4[6-9]|50)\.\d\d\n){2,3})")) << lines();
    });
}

}  // namespace
}  // namespace mv
