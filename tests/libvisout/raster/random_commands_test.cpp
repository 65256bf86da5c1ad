/*
 * Sends random drawing commands, some with extreme or invalid arguments, through Graphics and
 * checks that no pixel outside the clip rectangle changes. Each round resets the target, pushes a
 * clip, sets a bitmap, records twelve entries of COMMANDS and flushes; only then is the target
 * scanned. The small generators at the top supply the arguments, and wildness, set anew for each
 * round, steers how often they turn extreme.
 */
#include <cfloat>
#include <cmath>

#include "libvisout/src/bevel.h"
#include "libvisout/src/oxu/avatars.h"
#include "libvisout/src/oxu/graphics.h"
#include "libvisout/src/oxu/shapes.h"
#include "tests/libvisout/raster/canvas.h"
#include "tests/support/card_test.h"

namespace mv {
namespace {

constexpr s32 WIDTH = 40, HEIGHT = 30;
// A pixel that still has this value counts as not drawn.
constexpr u32 UNTOUCHED = 0x12345640;
// Each bitmap ends where its array does: the sanitizer sees a read behind it.
u32 target[WIDTH * HEIGHT], colours[16 * 16], read_back[8 * 8];
u8 coverages[16 * 16];
s32 wildness;  // one number in so many is extreme

// Ordinary values run from -8 to 48, a little past both sides of the 40 by 30 target. Of the
// others, three in four come from the table of extremes and the rest are arbitrary 32-bit numbers.
s32 n() {
    constexpr s32 EXTREMES[] = {INT32_MIN, INT32_MIN + 1, -(1 << 30), -70000,        2048,
                                17281,     70000,         1 << 30,    INT32_MAX - 1, INT32_MAX};
    return roll(1, wildness) > 1 ? roll(-8, 48)
           : roll(0, 3)          ? EXTREMES[dice() % std::size(EXTREMES)]
                                 : s32(dice());
}
// Ordinary values are hundredths from -8 to 48. The sign is applied to the extremes too, which
// adds negative infinity and negative zero.
float f() {
    constexpr float EXTREMES[] = {NAN, INFINITY, FLT_MAX, 1e30f, 3e9f, 1e8f, 70000, 1e-30f, 0};
    if (roll(1, wildness) > 1) return float(roll(-800, 4800)) / 100;
    return EXTREMES[dice() % std::size(EXTREMES)] * (roll(0, 1) ? 1 : -1);
}
// Nine in ten are valid modes from 0 to last; the rest come from n() and may be anything.
s32 mode(s32 last = 2) { return roll(0, 9) ? roll(0, last) : n(); }
Colour c() { return Colour(roll(0, 9) ? any_pixel() : u32(dice())); }
Point point() { return {n(), n()}; }
FloatPoint place() { return {f(), f()}; }
// Width and height come from n() as well, so empty and negative sizes occur.
Rect rect() { return {n(), n(), n(), n()}; }

void set_bitmap() {
    // Half of the sizes are powers of two from 1 to 16; the others run from 0 to 16, so empty
    // bitmaps occur too.
    const s32 kind = mode(), w = roll(0, 1) ? 1 << roll(0, 4) : roll(0, 16),
              h = roll(0, 1) ? 1 << roll(0, 4) : roll(0, 16);
    // The pitch is in bytes: w for a mask, 4 * w for a picture. A 3 by 5 bitmap uses the last 15
    // entries of its array, and the largest, 16 by 16, fills it exactly.
    const surface_t mask = {w, h, w, std::end(coverages) - w * h},
                    picture = {w, h, 4 * w, std::end(colours) - w * h};
    Graphics::setBitmap(kind, kind == BITMAP_MASK ? mask : picture, roll(0, 1) ? A_MAX : n(),
                        roll(0, 1) ? c() : Colour(0));
}

void draw_vertices() {
    const s32 type = roll(0, 2), count = roll(1, roll(0, 3) ? 6 : 40);
    // A vertex of type t has 2 + t words. All are filled with floats, so a colour word is whatever
    // bits the float has. Both this vector and the indices are gone when the function returns,
    // which is before the round's flush.
    std::vector<float> words((2 + type) * count);
    std::generate(words.begin(), words.end(), f);
    Graphics::vertexData(type, count, words.data());
    // Three in four draws go without indices. The valid primitives are 0 to 7.
    if (roll(0, 3)) return Graphics::draw(mode(7), 0, count);
    std::vector<u16> indices(count);
    // Indices stay below count; what is random is their order and repetition.
    for (u16& index : indices) index = u16(roll(0, count - 1));
    Graphics::indexData(INDEX_16, count, indices.data());
    Graphics::drawIndexed(mode(7), 0, count);
}

using G = Graphics;
// Pushes and pops are separate entries, so a round may pop what it has not pushed or leave entries
// behind. Lambdas without captures convert to plain function pointers, which lets them share the
// table with draw_vertices, listed three times so that it is picked more often.
void (*const COMMANDS[])() = {
    [] { G::pushOffset(point()); },
    [] { G::popOffset(); },
    [] { G::setAlphaBlendMode(mode()); },
    [] { G::setAntiAliasMode(mode()); },
    [] {
        G::setTexturing(roll(0, 1));
        G::setTextureFilterMode(mode(1));
        G::setTextureWrapMode(mode(1));
    },
    [] {
        G::setLineWidth(roll(0, 3) ? f() : 1, f());
        G::setPolygonFadeWidth(f());
        G::setColour(c());
    },
    [] { roll(0, 1) ? G::pushState() : G::popState(); },
    [] {
        G::setViewport(rect());
        G::setCoordSpace(f(), f(), f(), f());
    },
    [] {
        roll(0, 1) ? G::rotate(f()) : G::setTransform({f(), f(), f(), f(), f(), f()});
    },
    [] {
        // After a wild viewport or matrix this brings coordinates back to the target, so that
        // later commands of the round can hit it.
        setPixelViewport({0, 0, WIDTH, HEIGHT});
        G::loadIdentity();
    },
    [] {
        // This clip is popped again at once, so what follows is held by the round's own clip.
        G::pushChildClipRect(rect());
        G::clearSurface(c());
        draw_vertices();
        G::popClipRect();
    },
    [] {
        G::horzLine(n(), n(), n(), c());
        G::vertLine(n(), n(), n(), c());
    },
    [] {
        G::zeroRect(rect());
        G::fillRect(rect(), c());
        G::drawRect(rect(), n(), c());
    },
    [] {
        G::fillRectXOR(rect());
        G::drawRectXOR(rect(), n());
    },
    [] {
        G::drawBevelBox(rect(), c(), c(), c());
        queueFillAround(rect(), rect(), c());
    },
    [] { G::gradRect(rect(), mode(1), c(), c()); },
    [] {
        G::drawRoundRect(rect(), n(), n(), c());
        G::fillRoundRect(rect(), n(), n(), c());
    },
    [] { G::fillRoundCorner(point(), n(), n(), mode(3), c()); },
    [] {
        G::drawCircle(point(), n(), c());
        G::fillCircle(point(), n(), c());
    },
    [] {
        G::fillRect2D(f(), f(), f(), f(), c());
        G::fillCircle2D(place(), c(), f());
    },
    [] {
        set_bitmap();
        G::setBitmapTransform(n());
    },
    [] {
        G::blit(n(), n());
        // A quarter of n() is usually between -2 and 12, the range of the bitmaps' sizes.
        G::subBlit(n(), n(), n() / 4, n() / 4, n() / 4, n() / 4);
    },
    [] {
        G::repeatBlit(rect());
        G::layoutBlit(n(), n(), n(), n(), n() / 4, n() / 4);
    },
    [] { G::stretchBlit(rect()); },
    [] {
        // The destination holds 8 by 8 pixels at 32 bytes a row, however large a rectangle is
        // asked for.
        G::readRenderTarget({8, 8, 32, read_back}, rect());
    },
    draw_vertices,
    draw_vertices,
    draw_vertices,
    [] {
        gradientQuad(rect(), c(), c(), f());
        gradientQuad3(rect(), c(), c(), c(), f());
    },
    [] {
        circleFillOutline(place(), n(), c(), c(), f());
        starFill(nullptr, n(), c(), f(), f());
    },
    [] {
        pieFill(place(), n(), c(), f(), f(), f());
        pieSweep(place(), n(), c(), c(), f(), f(), f());
    },
    [] {
        Bevel::queueBox(rect(), {mode(3), mode(1)}, n(), c());
    },
    [] {
        Bevel::queueEdge(rect(), {mode(3), mode(1)}, n(), mode(3), n(), roll(0, 1), c());
    },
};

// A loop that runs with a size and not with the clip ends at the test's time limit.
TEST_F(CardTest, RandomCommandsStayWithinTheClipRectangle) {
    run([] {
        // Sources are filled once with arbitrary bytes, so alphas and coverages above 128 occur as
        // well.
        for (u32& pixel : colours) pixel = u32(dice());
        for (u8& coverage : coverages) coverage = u8(dice());
        constexpr int ROUNDS = 2000;
        int drawn = 0;
        for (int round = 0; round < ROUNDS; ++round) {
            // The remainder is taken before the shift, so rounds cycle through 2, 4, 8 and 16:
            // from every second number extreme to every sixteenth.
            wildness = 2 << round % 4;
            // The clip may start outside the target, reach past it or be empty.
            Rect clip = {roll(-5, 10), roll(-5, 10), roll(0, 50), roll(0, 40)};
            std::fill(std::begin(target), std::end(target), UNTOUCHED);
            G::setRenderTarget({0, 0}, {WIDTH, HEIGHT, 4 * WIDTH, target});
            G::setCoordSpacePixels();
            G::pushChildClipRect(clip);
            set_bitmap();
            for (int i = 0; i < 12; ++i) COMMANDS[dice() % std::size(COMMANDS)]();
            // The commands are carried out by the time this returns, so the scan has to come after
            // it.
            G::flush();

            bool changed = false;
            for (s32 i = 0; i < WIDTH * HEIGHT; ++i) {
                if (target[i] == UNTOUCHED) continue;
                changed = true;
                // A pixel is tested as a 1 by 1 rectangle inside clip. The first one outside ends
                // the whole run and names its round.
                if (!rect_contains({i % WIDTH, i / WIDTH, 1, 1}, clip))
                    FAIL() << "round " << round << ", pixel " << i;
            }
            drawn += changed;
        }
        // If commands drew nothing, the check above would pass without proving anything, so more
        // than half of the rounds have to change a pixel.
        EXPECT_GT(drawn, ROUNDS / 2);
    });
}

}  // namespace
}  // namespace mv
