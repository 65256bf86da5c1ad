/*
 * Draws the test boxes, waits until the outputs show them, and compares what is shown with what
 * was expected. A comparison scans line by line and stops at the first pixel that differs, so its
 * text names one place only; the form for a single colour wraps that colour in a function and uses
 * the same scan.
 */
#include "tests/support/video/scene.h"

#include <sstream>

#include "bsp/dma.h"
#include "libvisout/src/oxu/graphics.h"
#include "libvisout/wall/display_wall_sys.h"
#include "zyk/clock.h"

namespace mv {

void TestBox::draw(const Rect&) {
    if (hasVideo) return Graphics::zeroRect(rect);
    if (isOverVideo()) Graphics::setAlphaBlendMode(BLEND_COMPOSITE);
    Graphics::fillRect(rect, colour);
    Graphics::setAlphaBlendMode(BLEND_OVER);
}

// The canvases' mutex is held by a pass that draws, and by a change of the wall; the next pass begins at most
// 20 ms after either.
void wait_until_shown() {
    const auto let_holder_finish = [] { mutex_guard guard(DisplayWallSys::canvasMutex()); };
    while (DisplayWallSys::instance().isDirty()) sleep_ms(5);
    // Taking the mutex and dropping it at once waits for its present holder. The 25 ms then
    // outlast the 20 ms within which the next pass begins, so the second wait covers a whole pass.
    let_holder_finish();
    sleep_ms(25);
    let_holder_finish();
    dma_wait(0);
}

std::string difference(const board::Picture& picture, const Rect& area,
                       const std::function<board::Rgb(s32, s32)>& expected) {
    std::ostringstream text;
    // Keeps the reads below inside the picture; an area that reaches beyond it is reported by the
    // picture's size.
    if (!rect_contains(area, {0, 0, s32(picture.width), s32(picture.height)}))
        return "size " + std::to_string(picture.width) + " x " + std::to_string(picture.height);
    for (s32 y = area.y; y < area.y + area.h; ++y) {
        for (s32 x = area.x; x < area.x + area.w; ++x) {
            if (picture.at(x, y) == expected(x, y)) continue;
            text << "at " << x << ", " << y << ": ";
            PrintTo(picture.at(x, y), &text);
            text << " for ";
            PrintTo(expected(x, y), &text);
            return text.str();
        }
    }
    return "";
}

std::string difference(const board::Picture& picture, const Rect& area, Colour expected) {
    return difference(picture, area, [all = rgb(expected)](s32, s32) { return all; });
}

}  // namespace mv
