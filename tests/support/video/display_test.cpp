/*
 * Starts DMA, the video manager and the wall, then lets a test go from canvas to output: apply()
 * for the settings, paint() for the pixels, transfer() to send them, difference() to judge the
 * picture. paint() and difference() both take their colours from pattern(), so they can't drift
 * apart.
 */
#include "tests/support/video/display_test.h"

#include "bsp/dma.h"
#include "lib/output/display_output.h"
#include "libvisout/windows/video_manager.h"
#include "sw/cardinfo.h"
#include "sw/sdi/tav_hardware.h"
#include "sw/sdi/visout_hardware.h"
#include "sw/tav_dma.h"

namespace mv {

static void make_displays() {
    DisplayWallSys& wall = DisplayWallSys::instance();
    dma_init({11, 6, 11, 11});
    VideoManager::instance().start(22);
    hw_osd_init();
    hw_xcvr_init();
    wall.init(cardinfo_num_video_outputs());
    {
        const mutex_guard canvases(wall.canvasMutex());
        wall.update();
    }
    display_outputs_init();
    for (u32 out = 0; out < cardinfo_num_video_outputs(); ++out) visout::hw_set_layer_alpha(out, A_MAX);
}

void DisplayTest::run_displays(Body body) {
    run_ready([&] {
        make_displays();
        clear_console();
        body();
    });
}

int DisplayTest::apply() {
    const mutex_guard canvases(wall().canvasMutex());
    const int result = wall().update();
    display_update_all();
    return result;
}

void DisplayTest::transfer() {
    wall().transferAll();
    dma_wait(0);
    // Cleared only when the DMA is done, so that the next transfer starts with nothing left over
    // from this one.
    for (u32 id = 0; id < GfxCanvas::COUNT; ++id) canvas(id).clearDirty();
}

board::Rgb DisplayTest::pattern(u32 id, u32 x, u32 y) {
    // Red and green are the low bytes of x and y; blue mixes the canvas with their high bits.
    // Canvas 1 at 300, 600 gives 44, 88 and 64 ^ 1 ^ 32 = 97. Colours stay distinct for ids below
    // 4, x below 4096 and y below 1024.
    return {u8(x), u8(y), u8(id << 6 ^ x >> 8 ^ y >> 8 << 4)};
}

void DisplayTest::paint(u32 id) {
    const GfxCanvas& c = canvas(id);
    for (u32 y = 0; y < c.height; ++y) {
        Colour* const line = c.line(y);
        for (u32 x = 0; x < c.width; ++x) {
            const board::Rgb p = pattern(id, x, y);
            // Red is in the top byte and alpha in the lowest. Without the cast, red would be
            // shifted as a signed int and could reach its sign bit.
            line[x].word = u32(p.r) << 24 | p.g << 16 | p.b << 8 | A_MAX;
        }
    }
}

std::string DisplayTest::difference(u32 output, u32 id, const Rect& part) {
    using std::to_string;
    const board::Picture picture = board::output_picture(output);
    // Checked first, so that the loops stay inside the picture. Its pixel 0, 0 must show the
    // canvas at part.x, part.y; a difference is given in the output's coordinates.
    if (picture.width != u32(part.w) || picture.height != u32(part.h))
        return "size " + to_string(picture.width) + " x " + to_string(picture.height);
    for (s32 y = 0; y < part.h; ++y) {
        const board::Rgb* const line = &picture.at(0, y);
        for (s32 x = 0; x < part.w; ++x)
            if (line[x] != pattern(id, part.x + x, part.y + y))
                return "at " + to_string(x) + ", " + to_string(y);
    }
    return "";
}

}  // namespace mv
