/*
 * Records shapes with the drawing helpers, flushes them into a 100 by 100 array and probes single
 * pixels to see that angles, radii and colours lie where they should. Nothing reaches the array
 * before the flush, so each case runs begin, its recording function and Graphics::flush in that
 * order. Two further tests check that shapes without segments leave the command buffer as it was
 * and that wrapFloat keeps both ends of its range.
 */
#include "libvisout/src/oxu/shapes.h"

#include <cmath>

#include "libvisout/src/oxu/graphics.h"
#include "libvisout/src/oxu/graphics_kernel.h"
#include "tests/libvisout/raster/canvas.h"
#include "tests/support/card_test.h"

namespace mv {
namespace {

constexpr s32 SIZE = 100;
// This is the middle of pixel (50, 50), so a probe at (0, 0) reads exactly the centre of a shape.
constexpr FloatPoint CENTRE = {50.5, 50.5};
constexpr Colour RED = Colour::RED, GREEN = Colour::GREEN, BLUE = Colour::BLUE, NONE = Colour::TRANSPARENT;
u32 target[SIZE][SIZE];

void begin() {
    Graphics::setRenderTarget({0, 0}, {SIZE, SIZE, 4 * SIZE, target});
    Graphics::clearSurface(NONE);
    Graphics::setCoordSpacePixels();
    Graphics::setAlphaBlendMode(BLEND_REPLACE);
    Graphics::setLineWidth(3, 0);
}

using Shapes = CardTest;

TEST_F(Shapes, LieWhereTheirAnglesSay) {
    struct Probe {
        s32 x, y;  // from the centre
        Colour colour;
    };
    // The table is static because the lambda given to run captures nothing. Angles start at the
    // right and, as y grows downwards, turn clockwise: 0 to 90 is the lower right quarter and 0 to
    // 180 the lower half.
    static const struct {
        void (*record)();
        std::vector<Probe> probes;
    } cases[] = {
        {[] {
             // At angle 0 the first colour lies on the right and the second on the left. The
             // rectangle spans x from 10 to 89, so the probe at 50 + 40 = 90 is just outside.
             gradientQuad({10, 30, 80, 40}, RED, BLUE, 0);
         },
         {{-40, 0, BLUE}, {39, 19, RED}, {40, 0, NONE}, {0, -21, NONE}}},
        {[] {
             // 405 degrees act as 45: the colours lie in opposite corners, and the top right
             // corner is an even mix.
             gradientQuad({10, 30, 80, 40}, RED, BLUE, 405);
         },
         {{-40, -20, BLUE}, {39, 19, RED}, {39, -20, Colour(0x80008080)}}},
        {[] {
             gradientQuad3({10, 10, 80, 80}, RED, GREEN, BLUE, 90);
         },
         {{0, -40, BLUE}, {30, 0, GREEN}, {0, 39, RED}}},
        {[] { circleOutline(CENTRE, 3, RED, 40); },
         {{0, 39, RED}, {0, -20, RED}, {-17, 10, RED}, {0, 0, NONE}}},
        {[] { circleFill(CENTRE, 100, RED, 40); },
         {{0, 0, RED}, {-27, 27, RED}, {27, -27, RED}, {30, 30, NONE}}},
        {[] { circleFillOutline(CENTRE, 4, RED, BLUE, 40); }, {{0, 0, RED}, {20, 20, BLUE}, {25, 25, NONE}}},
        {[] { arcLine(CENTRE, 2, RED, 40, 0, 90); },
         {{34, 14, RED}, {14, 34, RED}, {20, 20, NONE}, {20, 0, NONE}}},
        {[] { pieOutline(CENTRE, 2, RED, 40, 0, 90); },
         {{34, 14, RED}, {20, 0, RED}, {0, 20, RED}, {20, 20, NONE}}},
        {[] { pieFill(CENTRE, 4, RED, 40, 0, 180); },
         {{-35, 2, RED}, {35, 2, RED}, {0, 38, RED}, {0, -2, NONE}}},
        {[] { pieSweep(CENTRE, 64, RED, BLUE, 40, 0, 180); },
         {{35, 1, BLUE}, {0, 35, Colour(0x80008080)}, {-35, 1, RED}}},
        {[] {
             // starFill takes no position here, so the translation brings the star to the centre.
             // Its first tip points up, and (0, 20) lies between the two lower tips, beyond the
             // inner radius of 15.
             Graphics::translate(50.5, 50.5);
             starFill(nullptr, 5, RED, 15, 40);
         },
         {{0, -35, RED}, {0, 0, RED}, {33, -11, RED}, {-20, 28, RED}, {0, 20, NONE}}},
        {[] {
             Graphics::drawAvatar(
                 [](GraphicsState* s, const void*) {
                     // The ring runs from radius 20 to 40 and from 90 to 360 degrees. The probe
                     // (21, 21) has a fitting radius of about 30 but lies in the open quarter, and
                     // (-10, 0) lies in the hole.
                     GR_drawRingSegment(s, CENTRE, 99, RED, 20, 40, 90, 360);
                 },
                 0, nullptr);
         },
         {{-2, 30, RED}, {-30, 0, RED}, {30, -2, RED}, {21, 21, NONE}, {-10, 0, NONE}}},
    };
    run([] {
        for (const auto& c : cases) {
            begin();
            c.record();
            Graphics::flush();
            // Rows come first in the array. The four bytes are compared one by one, with room for
            // rounding in gradients.
            for (const Probe& p : c.probes)
                for (const int shift : {0, 8, 16, 24})
                    EXPECT_NEAR(channel(target[50 + p.y][50 + p.x], shift), channel(p.colour.word, shift), 8)
                        << "case " << &c - cases << " at " << p.x << ", " << p.y;
        }
    });
}

TEST_F(Shapes, WithoutSegmentsNothingIsRecorded) {
    run([] {
        begin();
        // The position is read after begin, whose own commands would otherwise count.
        const u32 position = command_buffer.position;
        for (const s32 n : {0, -1}) {
            circleFillOutline(CENTRE, n, RED, RED, 9);
            pieFill(CENTRE, n, RED, 9, 0, 90);
            pieSweep(CENTRE, n, RED, RED, 9, 0, 90);
            starFill(nullptr, n, RED, 5, 9);
        }
        EXPECT_EQ(command_buffer.position, position);
    });
}

TEST(WrapFloat, KeepsBothEnds) {
    // A value that already lies on an end stays there, 360 as well as 0. From outside, 720 comes
    // down to 360 and -360 up to 0.
    const float cases[][2] = {{370, 10}, {360, 360}, {720, 360}, {0, 0}, {-360, 0}, {-10, 350}};
    for (const auto& [value, wrapped] : cases) EXPECT_EQ(wrapFloat(value, 0, 360), wrapped) << value;
    // Near 1e30 neighbouring floats are far more than 360 apart, so no exact remainder is
    // expected, just a result from 0 to 360.
    EXPECT_NEAR(wrapFloat(-1e30f, 0, 360), 180, 180);
}

}  // namespace
}  // namespace mv
