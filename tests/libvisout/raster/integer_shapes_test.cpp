/*
 * Checks lines, rectangles and round shapes in four ways: against small pictures written as text,
 * against the blend formulas, against a plain midpoint walk that redraws each shape row by row,
 * and against themselves under an offset and a clip. Half-transparent colours show whether a pixel
 * was blended once or twice, which solid ones would hide. All canvases share one graphics state
 * that belongs to the newest, so a comparison has to finish with one canvas, or copy its pixels,
 * before it makes the next.
 */
#include <functional>

#include "libvisout/src/oxu/raster/rects.h"
#include "libvisout/src/oxu/raster/round_shapes.h"
#include "libvisout/src/oxu/raster/spans.h"
#include "tests/libvisout/raster/canvas.h"

namespace mv {
namespace {

using State = GraphicsState*;
constexpr Colour WHITE = Colour::WHITE, HALF = Colour::HALF_WHITE;

// Composited onto nothing, a half-transparent pixel is a 4 when drawn once and a 6 when drawn twice.
TEST(IntegerShapes, SmallPictures) {
    // Alpha 64 prints as 64 / 16 = 4. Composited again it becomes 64 + (64 * 64 >> 7) = 96, which
    // prints as 6.
    const struct {
        void (*draw)(State);
        const char* picture;
    } cases[] = {
        {[](State s) {
             // Runs from -5 up to but not including 3, so three pixels remain on the canvas.
             GR_hline(s, {-5, 1}, 8, HALF);
         },
         "....../444.../....../....../......"},
        {[](State s) { GR_vline(s, 5, 3, 99, WHITE); }, "....../....../....../.....#/.....#"},
        {[](State s) {
             // A negative length draws nothing; it does not run backwards.
             GR_hline(s, {3, 1}, -2, WHITE);
             GR_vline(s, 3, 3, -2, WHITE);
         },
         "....../....../....../....../......"},
        {[](State s) {
             // The corners belong to just one side each, or they would show as 6.
             GR_frameRect(s, {0, 0, 6, 5}, 2, HALF);
         },
         "444444/444444/44..44/444444/444444"},
        {[](State s) {
             // Two sides of 2 fill the width of 4, and the frame becomes a solid rectangle, still
             // blended once.
             GR_frameRect(s, {1, 0, 4, 5}, 2, HALF);
         },
         ".4444./.4444./.4444./.4444./.4444."},
        {[](State s) {
             // Where frame and filling overlap, the second XOR restores 0. What is left prints as
             // '?', which is '0' + 15: an alpha byte of 240 or more.
             GR_drawRectXOR(s, {0, 0, 5, 4}, 1);
             GR_fillRectXOR(s, {0, 0, 4, 4});
         },
         "....?./.????./.????./....?./......"},
        {[](State s) {
             // A negative thickness draws nothing.
             GR_drawRectXOR(s, {1, 1, 3, 3}, -1);
         },
         "....../....../....../....../......"},
        {[](State s) {
             GR_fillRectRef(s, {0, 0, 3, 2}, WHITE);
             GR_zeroRect(s, {1, 1, 9, 9});
         },
         "###.../#...../....../....../......"},
        {[](State s) {
             // Column 6 is the first one outside the canvas and must be dropped.
             GR_putPixelClipped(s, 6, 0, WHITE);
             GR_putPixelClipped(s, 5, 4, WHITE);
         },
         "....../....../....../....../.....#"},
        {[](State s) { GR_fillRoundCorner(s, 0, 0, 4, 4, CORNER_TOP_LEFT, WHITE); },
         "....../.###../.###../####../......"},
        {[](State s) { GR_fillRoundCorner(s, 1, 1, 4, 1, 9, WHITE); }, "....../....#./...#../.###../......"},
        {[](State s) {
             // The radius 9 is cut to half the shorter side, 5 / 2 = 2. That makes two rounded
             // rows above, one row in the middle and two below, which are not asked for.
             GR_fillRoundRect(s, {0, 0, 6, 5}, 9, ROUND_TOP | ROUND_MIDDLE, HALF);
         },
         "..44../444444/444444/....../......"},
        {[](State s) {
             // A negative radius gives square corners.
             GR_fillRoundRect(s, {1, 1, 2, 2}, -3, ROUND_ALL, WHITE);
         },
         "....../.##.../.##.../....../......"},
        {[](State s) {
             // The walk for radius 2 takes the steps (2, 1) and (1, 2), which name the same rows,
             // so all rows but the middle one are drawn twice. Circles keep this, unlike round
             // rectangles.
             GR_fillCircle(s, {2, 2}, 2, HALF);
         },
         ".666../66666./44444./66666./.666.."},
        {[](State s) {
             // The top lies at INT32_MAX - (INT32_MAX - 3) = 3, and so near the top the circle is
             // already much wider than the canvas. Centre plus radius would not fit in 32 bits.
             GR_fillCircle(s, {3, INT32_MAX}, INT32_MAX - 3, WHITE);
         },
         "....../....../....../######/######"},
    };
    for (const auto& c : cases) {
        Canvas canvas(6, 5);
        canvas.s->alpha_blend_mode = BLEND_COMPOSITE;
        c.draw(canvas.s);
        EXPECT_EQ(canvas.picture(), c.picture) << "case " << &c - cases;
    }
}

TEST(IntegerShapes, LinesAndRectanglesFollowTheBlendMode) {
    const u32 under = 0x20406030;
    // 7 is none of the named modes and must act like compositing.
    for (const s32 mode : {0, 1, 2, 7}) {
        for (const u32 c : {0xc0804000u, 0xc0804050u, 0xc0804080u}) {
            Canvas canvas(3, 1, under);
            canvas.s->alpha_blend_mode = mode;
            GR_horzLine(canvas.s, 0, 0, 1, Colour(c));
            GR_vertLine(canvas.s, 1, 0, 1, Colour(c));
            GR_fillRectClipped(canvas.s, {2, 0, 1, 1}, Colour(c));
            // Alpha 0 leaves the pixel alone except in mode 0. In mode 1 that is not what over
            // gives, which would raise the alpha below from 0x30 to 128.
            const u32 line = mode == 0    ? c
                             : !(c & 255) ? under
                             : mode == 1  ? over(c, under)
                                          : composite(c, under);
            EXPECT_EQ(canvas.pixels, (Pixels{line, line, mode >= 2 ? composite(c, under) : line}))
                << mode << " " << c;
        }
    }
}

TEST(IntegerShapes, GradientsStepTowardsTheirEnd) {
    for (const s32 direction : {GRADIENT_RIGHTWARDS, GRADIENT_DOWNWARDS}) {
        for (const s32 mode : {BLEND_REPLACE, BLEND_OVER, BLEND_COMPOSITE}) {
            const u32 under = 0x80808040;
            // One pixel across is enough, because the colour changes in one direction only; the
            // rest of the 256x256 rectangle is clipped.
            Canvas canvas(direction ? 1 : 256, direction ? 256 : 1, under);
            canvas.s->alpha_blend_mode = mode;
            GR_gradRect(canvas.s, {0, 0, 256, 256}, direction, Colour(0x00ff0001), Colour(0xff00ff80));
            for (u32 k = 0; k < 256; ++k) {
                // The step in 16.16 is 255 * 65536 / 256 = 65280. The end colour is not quite
                // reached: at k = 255 the rising channels are at 254 and alpha is at 1 + 126 =
                // 127.
                const u32 up = k * 65280 >> 16, down = (255 * 65536 - k * 65280) >> 16;
                const u32 c = Colour(up, down, up, 1 + k * 127 / 256).word;
                // Replacing ignores the gradient's alpha and writes opaque pixels.
                ASSERT_EQ(canvas.pixels[k], mode == 0   ? with_alpha(c, 128)
                                            : mode == 1 ? over(c, under)
                                                        : composite(c, under))
                    << direction << " " << mode << " " << k;
            }
        }
    }
}

// ---- Round shapes against the midpoint walk, taken step by step

using Drawing = std::function<void(State)>;

// Draws on a fresh square and returns a copy of the pixels, so two results can be compared
// although the canvases share their state.
Pixels drawn(s32 size, const Drawing& draw) {
    Canvas canvas(size, size, 0x10203080);
    draw(canvas.s);
    return canvas.pixels;
}

// Goes through one eighth of a circle, from (r, 0) towards the diagonal. The starting point is not
// reported, so callers draw it themselves, and for r = 0 there is no step. The last step may cross
// the diagonal: r = 2 gives (2, 1) and then (1, 2).
void walk(s32 r, const std::function<void(s32 x, s32 y)>& step) {
    for (s32 x = r, y = 0, d = 1 - r; y < x;) {
        if (d >= 0) d -= 2 * --x;
        d += 2 * ++y + 1;
        step(x, y);
    }
}

TEST(RoundShapes, CirclesAreThoseOfTheMidpointWalk) {
    for (s32 r = 0; r < 60; ++r) {
        // Leaves a border of one pixel around the circle, so that a pixel drawn too far out shows
        // up as well.
        const s32 size = 2 * r + 3, c = r + 1;
        const auto outline = [&](State s) {
            // Mirrors a point of the walk into all eight parts of the circle.
            const auto plot = [&](s32 x, s32 y) {
                for (const s32 a : {-x, x})
                    for (const s32 b : {-y, y}) {
                        GR_putPixel(s, c + a, c + b, HALF);
                        GR_putPixel(s, c + b, c + a, HALF);
                    }
            };
            plot(r, 0);
            walk(r, plot);
        };
        const auto disc = [&](State s) {
            GR_horzLine(s, c - r, c, 2 * r + 1, HALF);
            // Each step gives two pairs of rows: long ones at distance y and short ones at
            // distance x from the centre.
            walk(r, [&](s32 x, s32 y) {
                for (const s32 side : {-1, 1}) {
                    GR_horzLine(s, c - x, c + side * y, 2 * x + 1, HALF);
                    GR_horzLine(s, c - y, c + side * x, 2 * y + 1, HALF);
                }
            });
        };
        EXPECT_TRUE(drawn(size,
                          [&](State s) {
                              GR_drawCircle(s, {c, c}, r, HALF);
                          }) == drawn(size, outline))
            << r;
        EXPECT_TRUE(drawn(size,
                          [&](State s) {
                              GR_fillCircle(s, {c, c}, r, HALF);
                          }) == drawn(size, disc))
            << r;
    }
}

TEST(RoundShapes, SmoothCirclesSampleTheWalkInHalfPixels) {
    for (s32 r = 1; r < 50; ++r) {
        // Centre, radius and rows count in half pixels, so the canvas needs only about r pixels.
        // cx comes out even for each r, while cy takes both parities: r = 2 gives 4 and 5, r = 3
        // gives 6 and 6.
        const s32 size = r + 4, cx = r + 2 + r % 2, cy = r + 2 + r / 2 % 2;
        std::vector<EdgeRow> rows(2 * size);
        // left is inside the row and right is the first place outside. The centre row is therefore
        // 2 * r wide, not 2 * r + 1 like the rows set by the walk.
        rows[cy] = {cx - r, cx + r};
        // While x stays the same, y grows, so the widest row at distance x overwrites the narrower
        // ones.
        walk(r, [&](s32 x, s32 y) {
            rows[cy - y] = rows[cy + y] = {cx - x, cx + x + 1};
            rows[cy - x] = rows[cy + x] = {cx - y, cx + y + 1};
        });
        for (const s32 mode : {BLEND_OVER, BLEND_COMPOSITE}) {
            // The ground for BLEND_OVER must be opaque, since over sets alpha to 128 even where no
            // sample is hit.
            const u32 under = mode == BLEND_OVER ? 0x10203080 : 0x10203040, colour = 0xf0c08010;
            Canvas canvas(size, size, under);
            canvas.s->alpha_blend_mode = mode;
            GR_fillCircleAA(canvas.s, cx, cy, r, Colour(colour));
            for (s32 i = 0; i < size * size; ++i) {
                u32 samples = 0;
                // The four half pixels that make up pixel i.
                for (s32 k = 0; k < 4; ++k) {
                    const s32 x = i % size * 2 + k % 2, y = i / size * 2 + k / 2;
                    samples += x >= rows[y].left && x < rows[y].right;
                }
                const auto blend = mode == BLEND_OVER ? over : composite_visible;
                // Full cover writes the colour as it is, with its own alpha 0x10. Partial cover
                // replaces that alpha by the share of samples: 2 of 4 give 64.
                ASSERT_EQ(canvas.pixels[i],
                          samples == 4 ? colour : blend(with_alpha(colour, 32 * samples), under))
                    << r;
            }
        }
    }
}

TEST(RoundShapes, FilledRectanglesBlendEachRowOfTheWalkOnce) {
    for (s32 r = 0; r < 60; ++r) {
        // The corner centres lie 2 columns apart, and one full row is left in the middle when r is
        // odd, none when it is even.
        const s32 w = 2 * r + 3, h = 2 * r + r % 2;
        const auto walked = [&](State s) {
            // Draws the rows at one distance above the upper and below the lower corner centres,
            // reaching half columns beyond the centres on both sides.
            const auto rows = [&](s32 distance, s32 half) {
                for (const s32 y : {r - distance, h - 1 - r + distance})
                    GR_horzLine(s, r - half, y, 3 + 2 * half, HALF);
            };
            for (s32 x = r, y = 0, d = 1 - r, last_x = 0; y <= x; ++y) {
                // Draws row x just once, at the first and so smallest y for that x, while the
                // filled circle goes on to the widest. For r = 2 the calls are rows(2, 0) and
                // rows(1, 2).
                if (x != last_x && x > 0) rows(last_x = x, y);
                // On the diagonal both calls would name the same row, so one is left out.
                if (y != x && y > 0) rows(y, x);
                d += d < 0 ? 2 * y + 3 : 2 * (y - x--) + 5;
            }
            GR_fillRectClipped(s, {0, r, w, h - 2 * r}, HALF);
        };
        EXPECT_TRUE(drawn(w,
                          [&](State s) {
                              GR_fillRoundRect(s, {0, 0, w, h}, r, ROUND_ALL, HALF);
                          }) == drawn(w, walked))
            << r;
    }
}

// Neither picture contains a 6, so the corners and the sides share no pixel. The radius 99 is cut
// to 9 / 2 = 4, and a thickness of 4 leaves a hole of 10 - 8 by 9 - 8 pixels.
TEST(RoundShapes, AnOutlineIsBlendedOnce) {
    const struct {
        s32 radius, thickness;
        const char* picture;
    } cases[] = {
        {99, 1,
         "....44..../.444..444./.4......4./4........4/4........4/4........4/.4......4./.444..444./"
         "....44...."},
        {2, 4,
         "..444444../4444444444/4444444444/4444444444/4444..4444/4444444444/4444444444/4444444444/"
         "..444444.."},
    };
    for (const auto& c : cases) {
        Canvas canvas(10, 9);
        canvas.s->alpha_blend_mode = BLEND_COMPOSITE;
        GR_drawRoundRect(canvas.s, {0, 0, 10, 9}, c.radius, c.thickness, HALF);
        EXPECT_EQ(canvas.picture(), c.picture);
    }
}

TEST(IntegerShapes, OffsetAndClipOnlyMoveAndHide) {
    for (int round = 0; round < 1500; ++round) {
        const Rect r = {roll(0, 12), roll(0, 12), roll(0, 20), roll(0, 20)};
        // Both numbers have several uses: a is a radius, while b is a thickness, a choice of parts
        // to draw or, by its lowest bit, a switch.
        const s32 a = roll(0, 12), b = roll(0, 7);
        const Colour c(any_pixel()), d(any_pixel());
        const Drawing drawings[] = {
            [&](State s) { GR_frameRect(s, r, b, c); },
            [&](State s) { GR_gradRect(s, r, b % 2, c, d); },
            [&](State s) { GR_fillRoundRect(s, r, a, b, c); },
            [&](State s) { GR_drawRoundRect(s, r, a, b, c); },
            [&](State s) {
                GR_drawCircle(s, {r.x + 8, r.y + 8}, a, c);
            },
            [&](State s) {
                // Set inside the drawing, so that both canvases get the same mode.
                s->anti_alias_mode = b % 2;
                GR_fillCircle(s, {r.x + 8, r.y + 8}, a, c);
            },
        };
        const Drawing& draw = drawings[round % std::size(drawings)];
        // Must be drawn before part exists, because a new canvas takes over the shared state and
        // part's offset and clip would be lost.
        const Pixels whole = drawn(32, draw);
        Canvas part(12, 12, 0x10203080);
        // Down to -20, so the 12 pixels of part look up places 0 to 11 + 20 = 31 in whole, which
        // just fit its 32.
        const Point offset = part.s->offset = {roll(-20, 0), roll(-20, 0)};
        // May be empty, and then nothing at all may change. It is given in canvas coordinates, so
        // the offset does not move it.
        const Rect clip = part.s->clip_rect = {roll(0, 4), roll(0, 4), roll(0, 8), roll(0, 8)};
        draw(part.s);
        for (s32 y = 0; y < 12; ++y)
            for (s32 x = 0; x < 12; ++x)
                ASSERT_EQ(part.at(x, y), rect_contains({x, y, 1, 1}, clip)
                                             ? whole[(y - offset.y) * 32 + x - offset.x]
                                             : 0x10203080)
                    << round;
    }
}

}  // namespace
}  // namespace mv
