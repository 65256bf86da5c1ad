// Passes of the renderer over four displays of 1920 x 1080, until the DMA has moved the last pixel. Each has
// a picture as its background and 16 holes with a translucent label, 20 glyphs and two bars.
#include <benchmark/benchmark.h>

#include <deque>

#include "bench/fpgas.h"
#include "bsp/dma.h"
#include "layout/layout_mgr.h"
#include "libvisout/src/oxu/graphics.h"
#include "libvisout/wall/display_wall_sys.h"
#include "libvisout/wall/gfx_canvas.h"
#include "libvisout/windows/video_win_mgr.h"
#include "tests/support/video/scene.h"

namespace mv {
namespace {

// Masks of its own, as glyphs of 24 pixels: the time is to hold whatever fonts there are.
class Label final : public TestBox {
  public:
    explicit Label(const Rect& place) : TestBox(place, Colour::HALF_BLACK) {}
    void draw(const Rect& clip) override {
        constexpr s32 WIDTH = 13, HEIGHT = 18;
        static u8 mask[WIDTH * HEIGHT];
        // The last byte is written last and becomes 46 (233 * 37 % 128 + 1), so it doubles as the
        // mark that the mask is filled: later calls leave the loop at once.
        for (s32 i = 0; !mask[WIDTH * HEIGHT - 1] && i < WIDTH * HEIGHT; ++i) mask[i] = u8(1 + i * 37 % 128);
        TestBox::draw(clip);
        Graphics::setAlphaBlendMode(BLEND_COMPOSITE);
        for (s32 i = 0; i < 20; ++i) {
            Graphics::setBitmap(BITMAP_MASK, {WIDTH, HEIGHT, WIDTH, mask}, A_MAX, Colour::WHITE);
            // Glyphs stand 15 pixels apart: the last one starts at 10 + 19 * 15 = 295 and ends at
            // 308, inside the label's 320.
            Graphics::blit(rect.x + 10 + i * (WIDTH + 2), rect.y + 9);
        }
        // Put back for whatever is drawn after this label.
        Graphics::setAlphaBlendMode(BLEND_OVER);
    }
};

// The same commands as a loaded picture gives: this card has no files.
template <u32 MODE>
void draw_picture(const Rect& target, const Rect&) {
    // A tile is repeated at its own size; the other picture has to be enlarged to cover the
    // display.
    constexpr s32 WIDTH = MODE == BACKGROUND_TILED ? 256 : 1280,
                  HEIGHT = MODE == BACKGROUND_TILED ? 256 : 720;
    static Colour pixels[WIDTH * HEIGHT];
    // Blue is 99 in every pixel, so a first word of 0 means that the picture is not filled yet.
    // Each MODE has an array of its own.
    if (!pixels[0].word)
        for (u32 i = 0; i < WIDTH * HEIGHT; ++i) pixels[i] = Colour(u8(i), u8(i / WIDTH), 99, A_MAX);
    Graphics::setBitmap(BITMAP_OPAQUE, {WIDTH, HEIGHT, WIDTH * sizeof(Colour), pixels}, A_MAX, Colour(0));
    Graphics::setTextureFilterMode(FILTER_BILINEAR);
    MODE == BACKGROUND_TILED ? Graphics::repeatBlit(target) : Graphics::stretchBlit(target);
}

struct Displays {
    Displays() {
        constexpr u32 RASTER_1080P = 16;
        start_fpgas();
        Graphics::init();
        VideoWinMgr::instance().init();
        LayoutMgr::init(64);
        wall.init(MAX_DISPLAYS);
        for (u32 n = 0; n < MAX_DISPLAYS; ++n) wall.setResolution(RASTER_1080P, n);
        wall.update();
        for (u32 n = 0; n < MAX_DISPLAYS; ++n)
            for (s32 i = 0; i < 16; ++i) add_window(n, 8 + i % 4 * 480, 5 + i / 4 * 270);
        // At 430,220 with 96 pixels a side it reaches to 526,316 and so lies over the inner
        // corners of the first four windows.
        LayoutMgr::getDisplayRoot(0)->addAbsChild(&small);
    }
    void add_window(u32 display, s32 x, s32 y) {
        TestBox& hole = boxes.emplace_back(Rect{x, y, 464, 260});
        hole.setHasVideo(true);
        LayoutMgr::getDisplayRoot(display)->addAbsChild(&hole);
        hole.addRelChild(&labels.emplace_back(Rect{72, 216, 320, 36}));
        for (const s32 left : {8, 28})
            hole.addRelChild(&boxes.emplace_back(Rect{left, 20, 16, 220}, Colour(115, 210, 22, 115)));
    }
    // As renderOutput, which would take the overlay away.
    void pass(Background::Overlay picture) {
        // Every display is drawn and its transfer asked for before the one wait below, so the time
        // covers all four.
        for (u32 n = 0; n < MAX_DISPLAYS; ++n) {
            LayoutMgr::getDisplayRoot(n)->setOverlay(picture);
            GfxCanvas::canvases()[n].clearDirty();
            LayoutMgr::renderDisplay(n, 20, 0.02f);
            Graphics::flush();
            wall.transferOutput(n);
        }
        dma_wait(0);
    }

    DisplayWallSys& wall = DisplayWallSys::instance();
    // The layout tree is given the addresses of these nodes. A deque leaves its elements in place
    // when it grows at the end; a vector would move them.
    std::deque<TestBox> boxes;
    std::deque<Label> labels;
    TestBox small{{430, 220, 96, 96}, Colour::HALF_RED};
};

Displays& displays(Background::Overlay picture) {
    static Displays all;
    // An untimed pass with the picture that is to be measured: it fills the picture's pixels and
    // replaces the overlay of the benchmark before.
    all.pass(picture);
    return all;
}

void four_displays_redrawn(benchmark::State& state, Background::Overlay picture) {
    Displays& all = displays(picture);
    for (auto _ : state) {
        // Done again before each pass; the benchmark below differs from this one in invalidating a
        // single node.
        LayoutMgr::invalidateAll(true);
        all.pass(picture);
    }
}
BENCHMARK_CAPTURE(four_displays_redrawn, tiled, draw_picture<BACKGROUND_TILED>)
    ->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(four_displays_redrawn, stretched, draw_picture<BACKGROUND_STRETCHED>)
    ->Unit(benchmark::kMillisecond);

void pass_with_one_node_of_96_by_96(benchmark::State& state) {
    Displays& all = displays(draw_picture<BACKGROUND_TILED>);
    for (auto _ : state) {
        all.small.invalidate();
        // Still goes through all four displays, though the node is on display 0 only.
        all.pass(draw_picture<BACKGROUND_TILED>);
    }
}
BENCHMARK(pass_with_one_node_of_96_by_96)->Unit(benchmark::kMillisecond);

}  // namespace
}  // namespace mv
