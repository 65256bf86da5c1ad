// What a pass leaves undrawn must be what drawing it would give.
#include <algorithm>
#include <random>

#include "board/fpga/input_signal.h"
#include "layout/objects/image_obj.h"
#include "layout/objects/rect_obj.h"
#include "layout/objects/video_display.h"
#include "libvisout/src/oxu/graphics.h"
#include "tests/layout/layout_test.h"

namespace mv {
namespace {

// Objects lie on a coarse grid, so that they often contain each other; some reach beyond the canvas.
class RandomLayout {
  public:
    static constexpr Rect AREA = {0, 0, 256, 160};
    static constexpr u32 IDS = 14;

    s32 below(u32 n) { return s32(_random() % n); }

    void change() {
        const u32 id = 1 + below(IDS);
        GraphicsNode* const object = LayoutMgr::findObject(0, id);
        if (!object) return create(id);
        // clang-format off
        switch (below(20)) {
            case 0: LayoutMgr::deleteObject(0, id); break;
            case 1: object->setRect(place()); break;
            case 2: object->setRect(object->parent->parent ? object->parent->rect : AREA); break;
            case 3: object->setZOrder(below(3)); break;
            case 4: object->setVisible(below(4)); break;
            case 5: if (!below(4)) LayoutTheme::set(0, theme()); break;
            case 6: case 7: case 8: _levels[id] = below(NUM_ALARM_LEVELS); break;
            default: changeSettings(object);
        }
        // clang-format on
    }

    // What data drivers do before each pass.
    void drive() {
        for (u32 id = 1; id <= IDS; ++id) {
            GraphicsNode* const object = LayoutMgr::findObject(0, id);
            if (auto* box = objectAs<RectObj>(object)) box->setAlarmLevel(_levels[id]);
            if (auto* video = objectAs<VideoDisplay>(object)) video->setPendingState(_levels[id]);
        }
    }

  private:
    Rect place() { return {32 * below(6) - 32, 20 * below(5) - 20, 32 * below(4) + 4, 20 * below(5) + 3}; }
    Colour colour() { return Colour(below(256), below(256), below(256), below(2) ? A_MAX : below(A_MAX)); }

    Styles styles() {
        Styles styles;
        for (Style& style : styles) {
            style.enabled = below(4);
            for (const style_key_t key : {KEY_BG_COLOUR, KEY_BDR_COLOUR, KEY_VIDLOSS_COLOUR, KEY_BLOCK_COLOUR,
                                          KEY_CURTAIN_COLOUR, KEY_SAFE_90_COLOUR, KEY_HIGHLIGHT_COLOUR})
                style.set(key, colour());
            for (const style_key_t key : {KEY_BDR_SHAPE, KEY_BDR_ELEVATION, KEY_VIDLOSS_MODE, KEY_BLINK_TYPE})
                style.set(key, below(4));
            for (const style_key_t key : {KEY_BDR_WIDTH, KEY_RADIUS})
                style.set(key, below(2) ? 0 : below(30) - 2);
            if (below(2)) style.vidlossMode = VIDLOSS_COLOUR;
            style.given &= _random();
        }
        return styles;
    }

    LayoutTheme theme() {
        LayoutTheme theme = *getLayoutTheme(0);
        theme.background.colour = colour();
        theme.video = styles(), theme.rect = styles();
        return theme;
    }

    void create(u32 id) {
        constexpr u32 TYPES[] = {OBJECT_VIDEO, OBJECT_VIDEO, OBJECT_RECT, OBJECT_RECT, OBJECT_IMAGE};
        GraphicsNode* parent = LayoutMgr::findObject(0, 1 + below(2 * IDS));
        if (!parent || parent->children->capacity == 0) parent = LayoutMgr::getDisplayRoot(0);
        GraphicsNode* const object = LayoutMgr::createObject(TYPES[below(std::size(TYPES))], id, 0, nullptr);
        if (!object) return;
        object->setRect(place());
        parent->addRelChild(object);
        if (auto* video = objectAs<VideoDisplay>(object)) video->setSource(below(3), false);
    }

    void changeSettings(GraphicsNode* object) {
        if (auto* box = objectAs<RectObj>(object)) box->setStyles(styles());
        auto* const video = objectAs<VideoDisplay>(object);
        // clang-format off
        switch (video ? below(9) : -1) {
            case 0: case 1: video->setStyles(styles()); break;
            case 2: case 3: video->setSource(below(4) - 1, false); break;
            case 4: video->setHighlight(below(2)); break;
            case 5: video->setBlockContent(!below(3)), video->setEncrypted(!below(3)); break;
            case 6: video->setGraticules({!below(2), !below(2), !below(2), true, true, u32(below(5))}); break;
            case 7: VideoDisplay::showDebugLabels = !below(4); break;
            case 8: board::input_signal_set(below(2) ? "1 on" : "1 off"); break;
        }
        // clang-format on
    }

    std::minstd_rand _random;
    u32 _levels[IDS + 1] = {};
};

std::vector<Colour> pixels_of(const Rect& area) {
    std::vector<Colour> pixels;
    for (s32 y = 0; y < area.h; ++y) {
        Colour* const line = GfxCanvas::canvases()[0].line(y);
        pixels.insert(pixels.end(), line, line + area.w);
    }
    return pixels;
}

TEST_F(LayoutTest, LooksAfterRandomChangesAsAFullRepaintDoes) {
    run([] {
        constexpr Rect AREA = RandomLayout::AREA;
        RandomLayout layout;
        board::input_signal_set("2 off\n3 off");
        for (u32 round = 1; round <= 300; ++round) {
            for (s32 n = layout.below(4); n >= 0; --n) layout.change();
            layout.drive();
            pass();
            const std::vector<Colour> kept = pixels_of(AREA);

            for (s32 y = 0; y < AREA.h; ++y)
                std::fill_n(GfxCanvas::canvases()[0].line(y), AREA.w, Colour::MAGENTA);
            layout.drive();
            LayoutMgr::getDisplayRoot(0)->invalidateRect(AREA);
            LayoutMgr::renderDisplay(0, 0, 0);
            Graphics::flush();
            const std::vector<Colour> repainted = pixels_of(AREA);

            const auto [was, is] = std::ranges::mismatch(kept, repainted);
            const s32 at = was - kept.begin();
            if (was == kept.end()) continue;
            ASSERT_EQ(*was, *is) << "round " << round << " at " << at % AREA.w << ", " << at / AREA.w;
        }
    });
}

}  // namespace
}  // namespace mv
