/*
 * Draws random bitmaps onto random canvases and compares the whole canvas with a slow model that
 * works out one pixel at a time. Scene makes the input and sets up the shared graphics state; its
 * expected method applies offset and clip, and each test supplies the rule for a visible pixel.
 * The expectation must be taken before the blit, since it starts from the pixels now on the
 * canvas. The dice have a fixed seed, so a failing round comes back when the same tests run in the
 * same order.
 */
#include "libvisout/src/oxu/raster/blit.h"

#include <functional>

#include "libvisout/src/oxu/surface_tools.h"
#include "tests/libvisout/raster/canvas.h"

namespace mv {
namespace {

// A random bitmap, whose memory ends with its last pixel, and a random canvas, clip, offset and blend mode.
struct Scene : Canvas {
    // The base class has already pointed the render target at pixels, so they are filled in place
    // and not replaced. The clip stays inside the canvas: at most 3 + (width - 3) across and 3 + 7
    // = 10 down.
    explicit Scene(s32 width = 16, s32 bitmap_width = roll(1, 9)) : Canvas(width, 10), w(bitmap_width) {
        std::generate(pixels.begin(), pixels.end(), any_pixel);
        s->clip_rect = {roll(0, 3), roll(0, 3), width - roll(3, 6), roll(4, 7)};
        s->offset = {roll(-2, 2), roll(-2, 2)};
        s->alpha_blend_mode = mode;
        // A mask is painted in the key colour, so it needs one. For other kinds the key is the
        // colour to leave out; taking the first texel ensures that it occurs in the bitmap.
        if (kind == BITMAP_MASK || !roll(0, 3)) key = colours[0];
        GR_setBitmap(s, kind,
                     {w, h, pitch, kind == BITMAP_MASK ? static_cast<void*>(mask.data()) : colours.data()},
                     Colour(key), alpha);
    }
    u32 texel(s32 x, s32 y) const {
        return kind == BITMAP_MASK ? mask[y * pitch + x] : colours[y * pitch + x];
    }

    // What the canvas should become, given the new pixel for each visible place in r.
    Pixels expected(const Rect& r, const std::function<u32(s32 x, s32 y, u32 under)>& pixel) const {
        Pixels result = pixels;
        for (s32 i = 0; i < width * height; ++i) {
            // The offset moves the drawing but not the clip, so the clip is tested with the canvas
            // position and r with the position before the offset.
            const s32 x = i % width - s->offset.x, y = i / width - s->offset.y;
            if (rect_contains({i % width, i / width, 1, 1}, s->clip_rect) && rect_contains({x, y, 1, 1}, r))
                result[i] = pixel(x - r.x, y - r.y, result[i]);
        }
        return result;
    }
    u32 blended(u32 c, u32 under) const {
        return mode == 0 ? c : mode == 1 ? over(c, under) : composite_visible(c, under);
    }

    // Members are initialised in the order they are declared, and later ones use earlier ones:
    // pitch needs w, and colours needs h, pitch and w.
    const s32 w, h = roll(1, 9), pitch = w + roll(0, 2), kind = roll(0, 2), mode = roll(0, 2);
    const s32 alpha = roll(0, 1) ? 128 : roll(0, 255);
    // The last row has no padding, so a read past its end leaves the vector.
    Pixels colours = any_pixels((h - 1) * pitch + w);
    // Keeps the low byte of each colour, its alpha, so mask values lie in 0..128.
    std::vector<u8> mask{colours.begin(), colours.end()};
    u32 key = 0;
};

TEST(Blit, APartOfAnyKindOfBitmapInAnyMode) {
    for (int round = 0; round < 3000; ++round) {
        Scene c;
        const s32 transform = c.s->bitmap_transform = roll(0, 3);
        // Every third round draws the whole bitmap through GR_blit. The others take a part that
        // may stick out of the bitmap.
        const Rect part = round % 3 ? Rect{roll(-2, 4), roll(-2, 4), roll(1, c.w + 1), roll(1, c.h + 1)}
                                    : Rect{0, 0, c.w, c.h};
        const Point to = {roll(-2, 10), roll(-2, 6)};
        const Pixels expected = c.expected({to.x, to.y, part.w, part.h}, [&](s32 x, s32 y, u32 under) {
            const bool is_mask = c.kind == BITMAP_MASK;
            // Only masks obey the transform, and they are turned within the part, not within the
            // bitmap: with part.x = 2 and part.w = 3, the first column comes from 2 + 3 - 1 - 0 =
            // 4.
            x = part.x + (is_mask && transform & BITMAP_MIRROR ? part.w - 1 - x : x);
            y = part.y + (is_mask && transform & BITMAP_FLIP ? part.h - 1 - y : y);
            // A part larger than the bitmap draws nothing at all. One that merely sticks out loses
            // just the places outside.
            if (part.w > c.w || part.h > c.h || !rect_contains({x, y, 1, 1}, {0, 0, c.w, c.h})) return under;
            const u32 t = c.texel(x, y);
            // The order of these cases is the rule: a key switches off all blending, and a global
            // alpha below 128 replaces the texel's own alpha and ignores the blend mode.
            if (is_mask) return c.blended(with_alpha(c.key, t * (c.key & 255) >> 7), under);
            if (c.key) return t == c.key ? under : t;
            if (c.alpha < 128) return over(with_alpha(t, c.alpha), under);
            return c.kind == BITMAP_OPAQUE ? t : c.blended(t, under);
        });
        round % 3 ? GR_blitBitmap(c.s, to, part) : GR_blit(c.s, to);
        ASSERT_EQ(c.pixels, expected) << round;
    }
}

TEST(Blit, TilesKeepTheirPhaseUnderTheClip) {
    for (int round = 0; round < 300; ++round) {
        Scene c;
        const Rect r = {roll(-20, 5), roll(-20, 5), roll(0, 40), roll(0, 40)};
        const Pixels expected = c.expected(r, [&](s32 x, s32 y, u32 under) {
            // Tiles are counted from the corner of r even when that is hidden. With r.x = -7, no
            // offset and a bitmap 5 wide, canvas column 0 shows texel 7 % 5 = 2. Masks are not
            // tiled.
            const u32 t = c.texel(x % c.w, y % c.h);
            return c.kind == BITMAP_MASK || (c.key && t == c.key) ? under : t;
        });
        GR_repeatBlit(c.s, r);
        ASSERT_EQ(c.pixels, expected) << round;
    }
}

TEST(Blit, AFrameDrawsItsSplitColumnAndRowOut) {
    for (int round = 0; round < 500; ++round) {
        Scene c;
        c.s->alpha_blend_mode = BLEND_REPLACE;
        c.s->bitmap.key_colour = Colour::TRANSPARENT;
        c.s->bitmap.global_alpha = A_MAX;
        const Rect r = {roll(-2, 3), roll(-2, 3), c.w + roll(-1, 6), c.h + roll(-1, 4)};
        const Point split = {roll(-1, c.w - 1), roll(-1, c.h - 1)};
        // The column and the row after the split must exist too, so -1 and the last index are both
        // refused.
        const bool refused =
            c.kind == BITMAP_MASK || !rect_contains({split.x, split.y, 2, 2}, {0, 0, c.w, c.h});
        // With 5 columns drawn 8 wide and split at 2, extra is 3 and the sources are 0 1 2 2 2 2 3
        // 4. Drawn 4 wide, extra is -1 and they are 0 1 3 4: the split column is dropped.
        const auto source = [](s32 i, s32 at, s32 extra) { return i < at ? i : max(at, i - extra); };
        const Pixels expected = c.expected(r, [&](s32 x, s32 y, u32 under) {
            return refused ? under : c.texel(source(x, split.x, r.w - c.w), source(y, split.y, r.h - c.h));
        });
        GR_layoutBlit(c.s, r, split);
        ASSERT_EQ(c.pixels, expected) << round;
    }
}

TEST(Blit, StretchesAreBilinearOrTakeTheNearestTexel) {
    for (int round = 0; round < 1000; ++round) {
        const bool wide = round % 100 == 0;  // the step needs 64 bits, and the row several strips
        Scene c(wide ? 1100 : 16, wide ? 33000 : roll(1, 20));
        const bool nearest = !(c.s->texture_filter_mode = roll(0, 2)) && c.kind != BITMAP_MASK;
        const Rect r = {roll(-6, 5), roll(-6, 5), wide ? 1100 : roll(1, 24), roll(1, 20)};
        const Pixels expected = c.expected(r, [&](s32 x, s32 y, u32 under) {
            // Positions in the bitmap in 16.16 fixed point. From 5 texels to 8 pixels the step is
            // 4 * 65536 / 8 = 0.5, so x = 3 lies at 1.5: half of texels 1 and 2, or texel 2 when
            // nearest. The last texel is approached but not reached, so the clamp of x1 and y1
            // matters only for a size of 1.
            const s64 u = x * ((c.w - 1) * s64(65536) / r.w), v = y * ((c.h - 1) * 65536 / r.h);
            const s32 x0 = s32(u >> 16), y0 = s32(v >> 16), x1 = min(x0 + 1, c.w - 1),
                      y1 = min(y0 + 1, c.h - 1);
            const u32 t = nearest ? c.texel(s32((u + 0x8000) >> 16), s32((v + 0x8000) >> 16))
                                  : bilinear(c.texel(x0, y0), c.texel(x1, y0), c.texel(x1, y1),
                                             c.texel(x0, y1), u >> 8 & 255, v >> 8 & 255);
            // The interpolated mask value replaces the key's alpha here, whereas a plain blit
            // multiplies the two.
            if (c.kind == BITMAP_MASK)
                return (c.mode == 2 ? composite_visible : over)(with_alpha(c.key, t), under);
            return c.kind == BITMAP_OPAQUE ? with_alpha(t, 128) : c.blended(t, under);
        });
        GR_stretchBlit(c.s, r);
        ASSERT_TRUE(c.pixels == expected) << round;
    }
}

TEST(Blit, ReadingTheTargetLeavesOutWhatIsHidden) {
    Canvas canvas(3, 2);
    canvas.pixels = {1, 2, 3, 4, 5, 6};
    canvas.s->render_target.pixels = canvas.pixels.data();
    canvas.s->offset = {-2, 0};
    Pixels copy(8, 9);
    // The offset moves the rectangle to (-1, -1). Its first row and first column are therefore off
    // the canvas and leave the 9s in place; what remains is 1 and 2 in the second row.
    GR_readRenderTarget(canvas.s, {3, 2, 4, copy.data()}, {1, -1, 3, 2});
    EXPECT_EQ(copy, (Pixels{9, 9, 9, 9, 9, 1, 2, 9}));
}

TEST(Surfaces, AreMirroredAndFlippedInPlace) {
    Pixels pixels = {1, 2, 3, 0, 4, 5, 6, 0, 7, 8, 9};
    // The stride of 16 bytes is 4 pixels, so the zeros between the rows are padding and must not
    // move.
    mirrorSurfaceX({3, 3, 16, pixels.data()});
    EXPECT_EQ(pixels, (Pixels{3, 2, 1, 0, 6, 5, 4, 0, 9, 8, 7}));
    flipSurfaceY({3, 3, 16, pixels.data()});
    EXPECT_EQ(pixels, (Pixels{9, 8, 7, 0, 6, 5, 4, 0, 3, 2, 1}));
}

TEST(Surfaces, AreHalvedUntilASizeIsOdd) {
    // 12x4 halves to 6x2 and then to 3x1, where the odd size ends the chain. The levels lie one
    // after the other, so the third starts at 48 + 12 = 60.
    Pixels memory = any_pixels(12 * 4 + 6 * 2 + 3 * 1);
    MipChain chain = {1, {{12, 4, 12, memory.data()}}};
    buildMipChain(&chain, memory.data());
    ASSERT_EQ(chain.count, 3);
    EXPECT_EQ(chain.levels[2].pixels, &memory[60]);
    for (s32 i = 0; i < 12; ++i) {
        // The top left of the 2x2 block for pixel i: two rows of 12 for each row of 6, and two
        // columns for each column.
        const u32* block = &memory[i / 6 * 24 + i % 6 * 2];
        for (int shift = 0; shift < 32; shift += 8) {
            // Starts at 2 so that the division by 4 rounds to nearest.
            u32 sum = 2;
            for (const s32 k : {0, 1, 12, 13}) sum += channel(block[k], shift);
            EXPECT_EQ(channel(memory[48 + i], shift), sum >> 2);
        }
    }
    // Building again starts over from level 0 and does not add levels. Level 2 is a quarter of
    // level 0's size, so a single halving into it is refused.
    buildMipChain(&chain, memory.data());
    EXPECT_EQ(chain.count, 3);
    EXPECT_FALSE(downsampleSurface2x(chain.levels[0], chain.levels[2]));
}

}  // namespace
}  // namespace mv
