/*
 * Works out where the marks lie from the window's size and the picture's aspect ratio, then fills
 * or frames them in the colours of a style. `drawGraticules` turns away sizes that the arithmetic
 * cannot take before it asks for the geometry. All of that counts from the window's corner, and a
 * pushed offset moves it into place.
 */
#include "layout/objects/video/graticules.h"

#include "layout/objects/drawing.h"

namespace mv {

namespace {

// From the window's corner.
struct Geometry {
    s32 curtainLeft, curtainWidth;  // of what lies between the curtains
    Rect safe90, safe80;
    Rect crosshair;  // around it
};

double sourceRatio(u32 aspectCode, double otherwise) {
    constexpr u32 NARROW[] = {0, 1, 5, 6, 14, 15}, NO_STANDARD = 16;
    for (const u32 narrow : NARROW)
        if (aspectCode == narrow) return 4.0 / 3;
    // A code that is neither listed above nor NO_STANDARD counts as 16:9, unknown ones included.
    return aspectCode == NO_STANDARD ? otherwise : 16.0 / 9;
}

double pictureRatio(u32 aspect, u32 sourceAspectCode, double ofWindow) {
    // The order has to be that of the GRAT_ values, which serve as the index. A value beyond them
    // gives a square.
    const double ratios[] = {ofWindow, sourceRatio(sourceAspectCode, ofWindow), 16.0 / 9, 4.0 / 3, 32.0 / 9};
    return aspect < std::size(ratios) ? ratios[aspect] : 1.0;
}

Geometry computeGraticules(s32 w, s32 h, u32 aspect, u32 sourceAspectCode) {
    const s32 cx = (w + 1) / 2, cy = (h + 1) / 2;
    // The extents are odd, with as many pixels on either side of the middle one.
    const auto around = [=](s32 a, s32 b) { return Rect{cx - a, cy - b, 2 * a + 1, 2 * b + 1}; };

    const double own = double(w) / h, ratio = pictureRatio(aspect, sourceAspectCode, own);
    // The largest picture of that ratio that fits the window: 1000 by 500 at 4:3 gives 666 by 500,
    // and a window narrower than the ratio keeps its width and loses height.
    const s32 pw = own > ratio ? s32(h * ratio) : w, ph = own > ratio ? h : s32(w / ratio);
    const auto zone = [=](s32 percent) {
        // Half of the zone's extent: 1920 pixels at 90 percent give 864 to each side, so 1729 in
        // all.
        return around((pw * percent * 5 + 250) / 1000, (ph * percent * 5 + 250) / 1000);
    };
    // A height of 1080 gives 1440, and so 720 to each side of the middle.
    const s32 half43 = (s32(h * 4.0 / 3.0 + 0.5) + 1) / 2;
    return {cx - half43, 2 * half43 + 1, zone(90), zone(80),
            around((w * 37 + 500) / 2000, (h * 35 + 500) / 2000)};
}

}  // namespace

void drawGraticules(const Graticules& shown, const Rect& window, u32 sourceAspectCode, const Style& colours) {
    constexpr s32 LINE = 2, LARGEST = 1 << 20;  // its products fit 32 bits
    const s32 w = window.w, h = window.h;
    // A height of zero would otherwise be a divisor in `computeGraticules`.
    if (w <= 0 || h <= 0 || w > LARGEST || h > LARGEST) return;
    const Geometry g = computeGraticules(w, h, shown.aspect, sourceAspectCode);
    const s32 right = g.curtainLeft + g.curtainWidth;

    Graphics::setAlphaBlendMode(BLEND_COMPOSITE);
    Graphics::pushOffset({window.x, window.y});
    if (shown.curtains) {
        Graphics::fillRect({0, 0, g.curtainLeft, h}, colours.curtainColour);
        Graphics::fillRect({right, 0, w - right, h}, colours.curtainColour);
    }
    if (shown.lines) {
        Graphics::vertLine(g.curtainLeft, 0, h, colours.lineColour);
        Graphics::vertLine(right, 0, h, colours.lineColour);
    }
    if (shown.safe90) Graphics::drawRect(inset(g.safe90, -1, -1), LINE, colours.safe90Colour);
    if (shown.safe80) Graphics::drawRect(inset(g.safe80, -1, -1), LINE, colours.safe80Colour);
    if (shown.crosshair) {
        // The upright bar is drawn in two pieces around the level one, so that a translucent
        // colour is not laid on twice where they cross. In a window 100 high they part at 50 and
        // go on at 52.
        const s32 top = g.crosshair.y, middle = h / 2, bottom = top + g.crosshair.h;
        Graphics::fillRect({g.crosshair.x, middle, g.crosshair.w, LINE}, colours.crosshairColour);
        Graphics::fillRect({w / 2, top, LINE, middle - top}, colours.crosshairColour);
        Graphics::fillRect({w / 2, middle + LINE, LINE, bottom - middle - LINE}, colours.crosshairColour);
    }
    Graphics::popOffset();
    // The mode found on entry is not restored: a caller that blends otherwise has to set its own
    // again.
    Graphics::setAlphaBlendMode(BLEND_OVER);
}

}  // namespace mv
