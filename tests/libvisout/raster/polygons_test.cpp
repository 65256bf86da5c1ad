/*
 * Draws primitives, textured quads, rectangles and circles straight into an in-memory canvas and
 * compares the pixels with a picture, a formula, the same scene drawn in parts, or cairo's
 * rendering. Unindexed vertices pass through draw, which hands them to GR_vertexData and then
 * calls GR_draw, so blending, clip, colour and line width have to be in the canvas's state before
 * it. The cairo tests get a fresh canvas per round from for_canvases, draw one random shape and
 * leave the verdict to expect_like_cairo.
 */
#include <cairo/cairo.h>

#include <cmath>
#include <functional>

#include "libvisout/src/oxu/raster/blit.h"
#include "libvisout/src/oxu/raster/polygon_fill.h"
#include "libvisout/src/oxu/raster/round_shapes.h"
#include "libvisout/src/oxu/raster/textures.h"
#include "libvisout/src/oxu/raster/vertices.h"
#include "tests/libvisout/raster/canvas.h"

namespace mv {
namespace {

using Points = std::vector<FloatPoint>;

// The vertex type is the number of 4-byte words behind the position: a bare FloatPoint gives (8 -
// 8) / 4 = 0, a ColouredVertex with its one colour word gives 1. V cannot be deduced from a braced
// list, so callers that pass one name it.
template <class V>
void draw(GraphicsState* s, s32 primitive, const std::vector<V>& vertices) {
    // Only a bare pointer goes in here, so the vector has to live until GR_draw has returned.
    GR_vertexData(s, (sizeof(V) - sizeof(FloatPoint)) / 4, vertices.data());
    GR_draw(s, primitive, 0, s32(vertices.size()));
}

// The corners are spaced evenly from the angle turn on, and the first is not repeated at the end.
// A negative rx or ry mirrors the figure and so reverses its winding, which callers use to try
// both directions.
Points ellipse(FloatPoint centre, float rx, float ry, s32 n, float turn = 0) {
    Points points;
    for (s32 i = 0; i < n; ++i) {
        const float a = turn + float(2 * M_PI * i / n);
        points.push_back({centre.x + rx * std::cos(a), centre.y + ry * std::sin(a)});
    }
    return points;
}

// Composited onto nothing, a half-transparent pixel is a 4 when drawn once (3 if shaded), and a 6 when drawn
// twice.
TEST(Polygons, PrimitivesGroupTheirVertices) {
    // A pixel belongs to a shape if its centre does, with left and top edges in and right and
    // bottom edges out: the quad from 0.5 to 2.5 takes columns 0 and 1 but not 2. The two
    // triangles share a diagonal that runs through pixel centres, and the 4s there show that one
    // of them takes each such pixel. Surplus vertices are dropped, and a polygon with a NaN or
    // infinite corner, a loop of one point and the primitive number 8 draw nothing.
    const struct {
        s32 primitive;
        // Lines are half open too, by position and not by direction. In the loop from 0.5 to 3.5
        // the top and left sides both take pixel (0, 0), which reads 5, while the right and bottom
        // sides both leave out (3, 3).
        Points points;
        // One character stands for a pixel and a slash ends a row.
        const char* picture;
    } cases[] = {
        {PRIMITIVE_QUADS,
         {{0, 0}, {2, 0}, {2, 2}, {0, 2}, {3, 1}, {3, 4}, {5, 4}, {5, 1}},
         "44.../44.44/...44/...44"},
        {PRIMITIVE_QUADS,
         {{0.5, 0.5}, {2.5, 0.5}, {2.5, 2.5}, {0.5, 2.5}, {4, 4}},
         "44.../44.../...../....."},
        {PRIMITIVE_TRIANGLES, {{0, 0}, {4, 0}, {0, 4}, {4, 0}, {4, 4}, {0, 4}}, "4444./4444./4444./4444."},
        {PRIMITIVE_TRIANGLE_FAN, {{0, 0}, {4, 0}, {4, 2}, {2, 2}, {2, 4}, {0, 4}}, "4444./4444./44.../44..."},
        {PRIMITIVE_QUAD_STRIP, {{0, 0}, {0, 2}, {2, 0}, {2, 2}, {5, 0}, {5, 2}}, "44444/44444/...../....."},
        {PRIMITIVE_POLYGON, {{-9, -9}, {9, -9}, {9, 3}, {-9, 3}}, "44444/44444/44444/....."},
        {PRIMITIVE_POLYGON, {{0, 0}, {5, 0}, {NAN, 4}, {0, 4}}, "...../...../...../....."},
        {PRIMITIVE_POLYGON, {{0, 0}, {5, 0}, {5, INFINITY}, {0, 4}}, "...../...../...../....."},
        {PRIMITIVE_LINES, {{0.5, 0.5}, {3.5, 0.5}, {4.5, 1}, {4.5, 3}, {0, 0}}, "333../....3/....3/....."},
        {PRIMITIVE_LINE_STRIP, {{0.5, 0.5}, {3.5, 0.5}, {3.5, 3.5}}, "3333./...3./...3./....."},
        {PRIMITIVE_LINE_LOOP, {{0.5, 0.5}, {3.5, 0.5}, {3.5, 3.5}, {0.5, 3.5}}, "5333./3..3./3..3./333.."},
        {PRIMITIVE_LINE_LOOP, {{1.5, 1.5}}, "...../...../...../....."},
        {8, Points(40, {1, 1}), "...../...../...../....."},
    };
    for (const auto& c : cases) {
        Canvas canvas(5, 4);
        // Compositing makes layers add up on the empty canvas: half over half leaves three
        // quarters, so a pixel drawn twice can be told from one drawn once.
        canvas.s->alpha_blend_mode = BLEND_COMPOSITE;
        GR_setColour(canvas.s, Colour::HALF_WHITE);
        draw(canvas.s, c.primitive, c.points);
        // The case number is the distance of c from the start of the array, so the loop has to
        // bind c by reference; a copy would have an unrelated address.
        EXPECT_EQ(canvas.picture(), c.picture) << "case " << &c - cases;
    }
}

// Drawing starts at position 1 of the index list and takes four entries, 2, 4, 0 and 3. They lead
// to the white corners (1, 0), (3, 0), (3, 2) and (1, 2), hence two columns by two rows. The red
// vertices would show up in the picture if the start or an index were misread.
TEST(Polygons, IndicesChooseTheVertices) {
    const ColouredVertex vertices[] = {{{3, 2}, Colour::WHITE}, {{9, 9}, Colour::RED},
                                       {{1, 0}, Colour::WHITE}, {{1, 2}, Colour::WHITE},
                                       {{3, 0}, Colour::WHITE}, {{0, 0}, Colour::RED}};
    const u8 bytes[] = {1, 2, 4, 0, 3};
    const u16 words[] = {1, 2, 4, 0, 3};
    // An unknown index type, missing indices and a vertex type that does not match the coloured
    // data are all expected to draw nothing.
    const struct {
        s32 vertex_type, index_type;
        const void* indices;
        const char* picture;
    } cases[] = {{VERTEX_COLOURED, INDEX_8, bytes, ".##/.##"},
                 {VERTEX_COLOURED, INDEX_16, words, ".##/.##"},
                 {VERTEX_COLOURED, 2, words, ".../..."},
                 {VERTEX_COLOURED, INDEX_8, nullptr, ".../..."},
                 {VERTEX_TEXTURED, INDEX_8, bytes, ".../..."}};
    for (const auto& c : cases) {
        Canvas canvas(3, 2);
        GR_vertexData(canvas.s, c.vertex_type, vertices);
        GR_indexData(canvas.s, c.index_type, c.indices);
        GR_drawIndexed(canvas.s, PRIMITIVE_QUADS, 1, 4);
        EXPECT_EQ(canvas.picture(), c.picture) << "case " << &c - cases;
    }
}

TEST(Polygons, AntiAliasingOfEdgesAndLines) {
    const Points box = {{1, 1}, {1, 3}, {3, 3}, {3, 1}}, line = {{0, 2}, {4, 2}};
    // With coverage, a digit is the covered share of the pixel. The first quad starts at (0.5,
    // 0.5), so its corner pixel is a quarter covered and reads 2, and the edge pixels beside it
    // are half covered and read 4. Under BLEND_REPLACE both the fading box and the line with
    // coverage come out with hard edges.
    const struct {
        s32 blend, anti_alias, primitive;
        Points points;
        const char* picture;
    } cases[] = {
        {BLEND_COMPOSITE,
         ANTI_ALIAS_COVERAGE,
         PRIMITIVE_QUADS,
         {{0.5, 0.5}, {3, 0.5}, {3, 2.5}, {0.5, 2.5}},
         "244./4##./244./...."},
        {BLEND_COMPOSITE,
         ANTI_ALIAS_COVERAGE,
         PRIMITIVE_QUADS,
         {{1, 0}, {1.5, 0}, {1.5, 2}, {1, 2}},
         ".4../.4../..../...."},
        {BLEND_OVER,
         ANTI_ALIAS_COVERAGE,
         PRIMITIVE_QUADS,
         {{2, 0.5}, {3, 0.5}, {3, 2}, {2, 2}},
         "..8./..#./..../...."},
        {BLEND_COMPOSITE, ANTI_ALIAS_FADE, PRIMITIVE_QUADS, box, ".33./3##3/3##3/.33."},
        {BLEND_COMPOSITE, ANTI_ALIAS_FADE, PRIMITIVE_LINES, line, "3333/7777/7777/3333"},
        {BLEND_REPLACE, ANTI_ALIAS_FADE, PRIMITIVE_QUADS, box, "..../.##./.##./...."},
        {BLEND_REPLACE, ANTI_ALIAS_COVERAGE, PRIMITIVE_LINES, line, "..../####/####/...."},
        {BLEND_OVER, ANTI_ALIAS_NONE, PRIMITIVE_LINES, {{0, -0.25}, {4, -0.25}}, "####/..../..../...."},
    };
    for (const auto& c : cases) {
        Canvas canvas(4, 4);
        canvas.s->alpha_blend_mode = c.blend;
        canvas.s->anti_alias_mode = c.anti_alias;
        // A width of 2 puts the line at y = 2 over rows 1 and 2. The one at y = -0.25 reaches down
        // to 0.75, past the centre of row 0, so that row is drawn although the line itself lies
        // above the canvas.
        canvas.s->line_width.width = 2;
        draw(canvas.s, c.primitive, c.points);
        EXPECT_EQ(canvas.picture(), c.picture) << "case " << &c - cases;
    }
}

// The triangle is 8000 wide and 100 high and begins 100 left of and 10 above the canvas, so the
// weights of green and blue follow directly from the pixel's position. At the far corner they are
// about 0.39 and 0.30, less than 1 together, so the whole canvas lies inside the triangle.
TEST(Polygons, ColoursAreInterpolatedAcrossAWideClippedTriangle) {
    for (const s32 mode : {BLEND_REPLACE, BLEND_OVER}) {
        Canvas canvas(3000, 20, Colour::BLACK.word);
        canvas.s->alpha_blend_mode = mode;
        draw<ColouredVertex>(
            canvas.s, PRIMITIVE_TRIANGLES,
            {{{-100, -10}, Colour::RED}, {{7900, -10}, Colour::GREEN}, {{-100, 90}, Colour(0, 0, 255, 0)}});
        for (s32 y = 0; y < 20; ++y) {
            // A step of 7 saves time and, being odd, still visits columns of every remainder
            // modulo 4.
            for (s32 x = 0; x < 3000; x += 7) {
                // The extra half is the pixel's centre. The blue corner has alpha 0, so when
                // blending over black the strength falls with blue's weight: in row 19 it is 255 *
                // (1 - 0.295), about 180. When replacing, the strength stays 255.
                const double green = (x + 100.5) / 8000, blue = (y + 10.5) / 100,
                             full = mode ? 255 * (1 - blue) : 255;
                const Colour c(canvas.at(x, y));
                ASSERT_NEAR(c.getRed(), full * (1 - green - blue), 3);
                ASSERT_NEAR(c.getGreen(), full * green, 3);
                ASSERT_NEAR(c.getBlue(), full * blue, 3);
                ASSERT_TRUE(c.isOpaque());
            }
        }
    }
}

// The teeth alternate between y = 5 and y = -5, so cutting at y = 0 keeps 14 corners and adds a
// crossing on each of the 28 edges, the closing one included. That would make 42 vertices, and the
// count has to stop at the capacity of the array instead.
TEST(Polygons, ASawToothGainsNoMoreVerticesThanFit) {
    Polygon p;
    for (s32 i = 0; i < 28; ++i) p.add({float(i), i % 2 ? -5.f : 5.f, 0, 0, {}, 0});
    GR_clipPolygon({0, 0, 100, 100}, p);
    EXPECT_EQ(p.count, MAX_POLYGON_VERTICES);
}

// The triangle's area is about 0.2, while products of its coordinates are near 28 million, where
// neighbouring floats are 2 apart. A winding worked out from such products would be lost in
// rounding.
TEST(Polygons, ASmallOneFarFromTheOriginIsWoundRightly) {
    for (s32 i = 0; i < 50; ++i) {
        Canvas canvas(1, 1);
        const s32 x = 7000 + 7 * i, y = 4000 + 3 * i;
        // With a pitch of 0 all rows share the same memory, and the pointer is moved back by x, so
        // pixel (x, y) lands on the canvas's single pixel. The clip rectangle keeps drawing to
        // that one place.
        canvas.s->render_target = {{0, 0}, x + 1, y + 1, 0, canvas.pixels.data() - x};
        canvas.s->clip_rect = {x, y, 1, 1};
        // The sign of ry alternates, so both windings are tried around the pixel's centre.
        draw(canvas.s, PRIMITIVE_TRIANGLES, ellipse({x + 0.5f, y + 0.5f}, 0.4f, i % 2 ? 0.4f : -0.4f, 3));
        EXPECT_EQ(canvas.picture(), "#") << i;
    }
}

// Clipping may not move an edge, a colour or a fade by even one bit. The clip rectangles of the
// first call tile the 40 by 30 canvas without gap or overlap; an overlap would composite twice and
// a gap would stay empty, so the two results could not be equal.
TEST(Polygons, DrawnInPartsTheyAreAsDrawnWhole) {
    for (const s32 mode : {ANTI_ALIAS_NONE, ANTI_ALIAS_COVERAGE, ANTI_ALIAS_FADE}) {
        const auto drawn_within = [&](const std::vector<Rect>& clips) {
            Canvas canvas(40, 30);
            canvas.s->alpha_blend_mode = BLEND_COMPOSITE;
            canvas.s->anti_alias_mode = mode;
            for (const Rect& clip : clips) {
                canvas.s->clip_rect = clip;
                draw<ColouredVertex>(canvas.s, PRIMITIVE_TRIANGLES,
                                     {{{-3.3, 2.1}, Colour::RED},
                                      {{38.6, 7.7}, Colour::HALF_GREEN},
                                      {{9.2, 29.4}, Colour::BLUE}});
                // The triangle before this carries its colours in its vertices; the polygon and
                // the loop take this one.
                GR_setColour(canvas.s, Colour::HALF_WHITE);
                draw(canvas.s, PRIMITIVE_POLYGON, ellipse({20, 15}, 13.3f, 9.1f, 5));
                draw(canvas.s, PRIMITIVE_LINE_LOOP, ellipse({20, 15}, 17.7f, 12.2f, 7));
            }
            return canvas.pixels;
        };
        EXPECT_TRUE(drawn_within({{0, 0, 17, 11}, {17, 0, 23, 11}, {0, 11, 9, 19}, {9, 11, 31, 19}}) ==
                    drawn_within({{0, 0, 40, 30}}))
            << mode;
    }
}

// The combined matrix maps x to 2x + 1 and y to 2y + 1. The rectangle from -0.3 to 0.3 thus runs
// from 0.4 to 1.6 and takes columns 0 and 1, in rows 1 and 2. If the offset of (1, 1) were added
// on top, it would appear one pixel further right and down.
TEST(Polygons, FloatRectanglesAndCirclesGoThroughTheMatrixOnce) {
    Canvas canvas(8, 4);
    canvas.s->alpha_blend_mode = BLEND_COMPOSITE;
    canvas.s->offset = {1, 1};
    canvas.s->combined = {2, 0, 1, 0, 2, 1};
    canvas.s->viewport_scale = {50, 8};
    canvas.s->coord_space_scale = {50, 0.25};
    GR_fillRect2D(canvas.s, -0.3f, 0.3f, 0, 1, Colour::WHITE);
    GR_fillCircleTransformed(canvas.s, {2.25, 0.5}, Colour::WHITE, 0.5);
    EXPECT_EQ(canvas.picture(), "......../##..2#6./##..4#6./.....42.");
}

// ---- Textures

TEST(Textures, EachModeHasItsSampler) {
    Pixels texels = any_pixels(4 * 2);
    // Narrowing to a byte keeps the low byte of each texel, so the mask's coverage equals the
    // texels' alpha and inked can read it from there.
    std::vector<u8> mask(texels.begin(), texels.end());
    // The low byte of ink is 0, so that a coverage can be put in by a plain or.
    const u32 under = 0x10203040, ink = 0xc0804000;
    // Masking also wraps negative positions: column -1 becomes 3 and row -1 becomes 1.
    const auto wrapped = [&](s32 x, s32 y) { return texels[(y & 1) * 4 + (x & 3)]; };
    const auto clamped = [&](s32 x, s32 y) { return wrapped(clamp(x, 0, 3), clamp(y, 0, 1)); };
    // The samples lie a quarter of a texel past a texel's centre across and exactly on it down,
    // hence the fractions 64 of 256 and 0.
    const auto filtered = [&](s32 x, s32 y) {
        return with_alpha(
            bilinear(wrapped(x, y), wrapped(x + 1, y), wrapped(x + 1, y + 1), wrapped(x, y + 1), 64, 0), 128);
    };
    const auto blended = [&](s32 x, s32 y) { return over(wrapped(x, y), under); };
    const auto inked = [&](s32 x, s32 y) { return over(ink | (clamped(x, y) & 255), under); };
    // The expected samplers follow the modes only in part: bilinear filtering repeats even under
    // WRAP_CLAMP, the blended bitmap is sampled to the nearest texel and repeats, and a mask is
    // clamped whatever the wrap mode says. A width of 3, no power of two, leaves the canvas as it
    // was.
    const struct {
        s32 kind, width, blend, filter, wrap;
        std::function<u32(s32, s32)> pixel;
    } cases[] = {
        {BITMAP_ALPHA, 4, BLEND_REPLACE, FILTER_NEAREST, WRAP_REPEAT, wrapped},
        {BITMAP_ALPHA, 4, BLEND_REPLACE, FILTER_NEAREST, WRAP_CLAMP, clamped},
        {BITMAP_ALPHA, 4, BLEND_REPLACE, FILTER_BILINEAR, WRAP_CLAMP, filtered},
        {BITMAP_OPAQUE, 4, BLEND_COMPOSITE, FILTER_BILINEAR, WRAP_CLAMP, blended},
        {BITMAP_MASK, 4, BLEND_OVER, FILTER_BILINEAR, WRAP_REPEAT, inked},
        {BITMAP_MASK, 4, BLEND_REPLACE, FILTER_NEAREST, WRAP_CLAMP, inked},
        {BITMAP_ALPHA, 3, BLEND_REPLACE, FILTER_NEAREST, WRAP_REPEAT, [&](s32, s32) { return under; }},
    };
    for (const auto& c : cases) {
        Canvas canvas(8, 4, under);
        GraphicsState* s = canvas.s;
        GR_setBitmap(s, c.kind,
                     {c.width, 2, 4, c.kind == BITMAP_MASK ? static_cast<void*>(mask.data()) : texels.data()},
                     Colour::WHITE, A_MAX);
        s->bitmap = {};  // as after popState
        // The mask is drawn in this colour and not in the white given to GR_setBitmap.
        GR_setColour(s, Colour(ink));
        s->texturing = true;
        s->alpha_blend_mode = c.blend;
        s->texture_filter_mode = c.filter;
        s->texture_wrap_mode = c.wrap;
        const float left = -1.75f / 4, right = left + 2;  // a texel a pixel, from (-1.75, -1) on
        draw<TexturedVertex>(
            s, PRIMITIVE_QUADS,
            {{{0, 0}, left, -0.5}, {{8, 0}, right, -0.5}, {{8, 4}, right, 1.5}, {{0, 4}, left, 1.5}});
        // Columns run from -2 to 5 and rows from -1 to 2, beyond the 4 by 2 texture on all sides.
        // For pixel 0 the centre lies at texel position -1.25, which is in column -2.
        for (s32 i = 0; i < 32; ++i)
            ASSERT_EQ(canvas.pixels[i], c.pixel(i % 8 - 2, i / 8 - 1)) << &c - cases << " " << i;
    }
}

TEST(Textures, SamplersWithinTheTexture) {
    const Pixels t = any_pixels(6);
    const Texture texture = {BITMAP_ALPHA, 3, 2, 3, 2, 1, t.data()};
    // Positions are in 16.16 fixed point: 0x2ffff is just below 3 and so still column 2, and with
    // row 1 that is texel 1 * 3 + 2 = 5.
    EXPECT_EQ(GR_sampleFixed(texture, 0x2ffff, 0x10000), t[5]);
    // Here the low 8 bits are the fraction: 256 + 30 is column 1 and 30 of 256 towards column 2.
    // The four neighbours go clockwise from the top left.
    EXPECT_EQ(GR_sampleBilinear(texture, 256 + 30, 200),
              with_alpha(bilinear(t[1], t[2], t[5], t[4], 30, 200), 128));
}

// ---- Beside cairo

// A pixel may differ only if the outline passes through it or through one of its neighbours.
void expect_like_cairo(Canvas& canvas, const std::function<void(cairo_t*)>& path) {
    // Cairo draws into alpha directly, one byte a pixel with the width as stride. It demands a
    // stride divisible by 4, which the widths 64 and 3000 are.
    const auto render = [&](void (*paint)(cairo_t*)) {
        std::vector<u8> alpha(canvas.pixels.size());
        cairo_surface_t* surface = cairo_image_surface_create_for_data(
            alpha.data(), CAIRO_FORMAT_A8, canvas.width, canvas.height, canvas.width);
        cairo_t* cr = cairo_create(surface);
        cairo_set_line_join(cr, CAIRO_LINE_JOIN_ROUND);
        // The stroke reaches one pixel to either side of the outline, which marks the pixels that
        // are allowed to differ.
        cairo_set_line_width(cr, 2);
        path(cr);
        paint(cr);
        cairo_destroy(cr);
        cairo_surface_destroy(surface);
        return alpha;
    };
    const std::vector<u8> inside = render(cairo_fill), near_outline = render(cairo_stroke);
    const u8 *in = inside.data(), *near = near_outline.data();
    const u32* pixel = canvas.pixels.data();
    s32 wrong = 0, filled = 0;
    for (s32 i = 0, n = s32(inside.size()); i < n; ++i) {
        // Away from the outline cairo's coverage is all or nothing, so the pixel has to be exactly
        // white or untouched.
        wrong += !near[i] && pixel[i] != (in[i] ? Colour::WHITE.word : 0);
        filled += pixel[i] != 0;
    }
    EXPECT_EQ(wrong, 0);
    // Without this, a shape that leaves both renderings empty would pass.
    EXPECT_GT(filled, 0);
}

void expect_like_cairo(Canvas& canvas, const Points& outline) {
    expect_like_cairo(canvas, [&](cairo_t* cr) {
        // Without a current point cairo_line_to only moves there, so the first corner needs no
        // call of its own.
        for (const FloatPoint& p : outline) cairo_line_to(cr, p.x, p.y);
        cairo_close_path(cr);
    });
}

// The result has steps of a hundredth: a roll of 731 becomes 7.31.
float between(s32 low, s32 high) { return float(roll(low * 100, high * 100)) / 100; }

// Every tenth is 3,000 pixels wide; every second is anti-aliased.
void for_canvases(const std::function<void(Canvas&)>& check) {
    // The loop stops at the first failing round, whose number the trace adds to the message.
    for (s32 round = 0; round < 100 && !testing::Test::HasFailure(); ++round) {
        SCOPED_TRACE(round);
        // Rounds 0 and 1 of each twenty are wide, one even and one odd, so wide canvases come both
        // with and without anti-aliasing.
        Canvas canvas(round % 20 < 2 ? 3000 : 64, 48);
        canvas.s->alpha_blend_mode = BLEND_COMPOSITE;
        canvas.s->anti_alias_mode = round % 2;
        check(canvas);
    }
}

TEST(BesideCairo, ConvexPolygons) {
    for_canvases([](Canvas& c) {
        // The vertical radius takes either sign for both windings. One polygon in four has 60
        // corners, the others 3 to 8.
        const Points points =
            ellipse({c.width / 2 + between(-9, 9), between(15, 35)}, between(c.width / 3, c.width * 2 / 3),
                    between(9, 35) * (roll(0, 1) ? 1 : -1), roll(0, 3) ? roll(3, 8) : 60, between(0, 6));
        draw(c.s, PRIMITIVE_POLYGON, points);
        // This ends the current round only; the polygon has been drawn but is not compared.
        if (points.size() > 28 && c.s->anti_alias_mode) return;  // its pieces meet in seams
        expect_like_cairo(c, points);
    });
}

TEST(BesideCairo, WideLines) {
    for_canvases([](Canvas& c) {
        const FloatPoint a = {between(-20, 20), between(0, 48)},
                         b = {c.width + between(-20, 20), between(-20, 70)};
        // k turns the line's direction into half the width: for a length of 60 and a width of 6 it
        // is 0.05, so the normal (nx, ny) is 3 long. The ends are at least 24 apart across, so the
        // length cannot be 0.
        const float width = c.s->line_width.width = between(2, 20),
                    k = width / 2 / std::hypot(b.x - a.x, b.y - a.y);
        const float nx = (a.y - b.y) * k, ny = (b.x - a.x) * k;
        draw(c.s, PRIMITIVE_LINES, Points{a, b});
        // The corners go round the rectangle, with ends cut square at a and b.
        expect_like_cairo(
            c, {{a.x - nx, a.y - ny}, {a.x + nx, a.y + ny}, {b.x + nx, b.y + ny}, {b.x - nx, b.y - ny}});
    });
}

TEST(BesideCairo, Circles) {
    for_canvases([](Canvas& c) {
        const s32 r = roll(c.width / 8, c.width / 2);
        // The centre's range lets even the highest circle reach five rows into the canvas.
        const Point centre = {c.width / 2 + roll(-9, 9), roll(-r + 5, r + 40)};
        const double middle = c.s->anti_alias_mode ? 0.25 : 0.5;  // of the pixel or half pixel at the centre
        GR_fillCircle(c.s, centre, r, Colour::WHITE);
        expect_like_cairo(c, [&](cairo_t* cr) {
            // Without anti-aliasing a radius of 10 is compared with a circle of 10.25 about the
            // middle of the centre pixel, with it with one of 10.125 about a point a quarter into
            // that pixel.
            cairo_arc(cr, centre.x + middle, centre.y + middle, r + middle / 2, 0, 2 * M_PI);
        });
    });
}

}  // namespace
}  // namespace mv
