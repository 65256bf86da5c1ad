// The drawing operations, taking turns with pixman on the same pixels. The time is ours; `of_pixman` is our
// speed where pixman's is 1, from the best turn of each.
#include <benchmark/benchmark.h>
#include <pixman.h>

#include <chrono>
#include <cmath>
#include <random>
#include <vector>

#include "libvisout/src/oxu/graphics_routines.h"
#include "libvisout/src/oxu/raster/blit.h"
#include "libvisout/src/oxu/raster/rects.h"
#include "libvisout/src/oxu/raster/vertices.h"

namespace mv {
namespace {

constexpr s32 WIDTH = 1920, HEIGHT = 1080;
// The low byte is the alpha, here 0x50 = 80, so a fill with it has to blend unless the mode is
// BLEND_REPLACE.
constexpr Colour TRANSLUCENT{0x3060c050};
// Shared by all benchmarks of this file, so each one sets the modes that it depends on.
GraphicsState state;

// Alphas and coverages are noise, so neither side can skip pixels.
struct Scene {
    Scene() {
        // The default seed gives the same noise in every run, which keeps runs comparable.
        std::minstd_rand random;
        // The low byte is cleared and becomes an alpha of 1 to 127, so no pixel is fully
        // transparent.
        for (u32& pixel : picture) pixel = (u32(random()) & ~255u) | u32(1 + random() % 127);
        for (u8& coverage : mask) coverage = u8(1 + random() % 127);
        GR_setRenderTarget(&state, {{0, 0}, WIDTH, HEIGHT, WIDTH, target.data()});
        GR_setTextureFilterMode(&state, FILTER_BILINEAR);
    }
    static pixman_image_t* image(pixman_format_code_t format, s32 w, s32 h, void* pixels, s32 pixel_bytes) {
        // pixman wants the line length in bytes. It is that of the full width even for a smaller
        // image, which is then the top left part of the same pixels.
        return pixman_image_create_bits(format, w, h, static_cast<u32*>(pixels), WIDTH * pixel_bytes);
    }
    // Takes the top left r.w x r.h of the source; only the size of r counts here, its place is for
    // the target.
    void bind(s32 kind, const Rect& r) {
        void* const pixels = kind == BITMAP_MASK ? static_cast<void*>(mask.data()) : picture.data();
        GR_setBitmap(&state, kind, {r.w, r.h, WIDTH, pixels}, kind == BITMAP_MASK ? TRANSLUCENT : Colour(0),
                     A_MAX);
    }
    void blit(s32 kind, const Rect& r) {
        bind(kind, r);
        GR_blit(&state, {r.x, r.y});
    }
    void composite(pixman_op_t op, pixman_image_t* from, pixman_image_t* through, const Rect& r) {
        // Source and mask start at 0,0 as in bind, so both sides read the same pixels.
        pixman_image_composite32(op, from, through, target_image, 0, 0, 0, 0, r.x, r.y, r.w, r.h);
    }

    // Members are initialised in the order they stand in: the pixels must come before the images
    // that point to them, and colour before solid. The constructor fills the pixels afterwards in
    // place, so the images see the noise.
    std::vector<u32> target = std::vector<u32>(WIDTH * HEIGHT), picture = target;
    std::vector<u8> mask = std::vector<u8>(WIDTH * HEIGHT);
    pixman_color_t colour = {0x1000, 0x2000, 0x4000, 0xa000};
    pixman_image_t* solid = pixman_image_create_solid_fill(&colour);
    pixman_image_t* target_image = image(PIXMAN_a8r8g8b8, WIDTH, HEIGHT, target.data(), 4);
    pixman_image_t* picture_image = image(PIXMAN_a8r8g8b8, WIDTH, HEIGHT, picture.data(), 4);
    pixman_image_t* small_image = image(PIXMAN_a8r8g8b8, 1280, 720, picture.data(), 4);
    pixman_image_t* mask_image = image(PIXMAN_a8, WIDTH, HEIGHT, mask.data(), 1);
};

Scene& scene() {
    static Scene one;
    return one;
}

using Draw = void (*)(Scene&, const Rect&);

void beside_pixman(benchmark::State& bench, s32 mode, Draw ours, Draw theirs) {
    // A turn covers about 200,000 pixels so that small sizes take long enough to time: 200 x 40 is
    // drawn 25 times, 14 x 18 793 times, and the full size, where the division gives 0, once.
    const s32 w = s32(bench.range(0)), h = s32(bench.range(1)), repeats = max(1, 200'000 / (w * h));
    // The full size has to start at 0,0 to fit the target; smaller ones lie inside it.
    const Rect r = {w < WIDTH ? 101 : 0, h < HEIGHT ? 50 : 0, w, h};
    Scene& c = scene();
    GR_setAlphaBlendMode(&state, mode);
    // Returns the seconds for one draw, but keeps the best for a whole turn. Both sides have the
    // same repeats, so the quotient is not affected.
    const auto turn = [&](Draw draw, double& best) {
        const auto start = std::chrono::steady_clock::now();
        for (s32 i = 0; i < repeats; ++i) draw(c, r);
        const double seconds =
            std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count();
        best = min(best, seconds);
        return seconds / repeats;
    };
    double our_best = HUGE_VAL, their_best = HUGE_VAL;
    for (auto _ : bench) {
        // Only our turn is reported as time. Theirs follows at once, so both meet the same state
        // of the host.
        bench.SetIterationTime(turn(ours, our_best));
        turn(theirs, their_best);
    }
    // 2 ms for pixman against 1 ms for us gives 2.
    bench.counters["of_pixman"] = their_best / our_best;
}

void fill(Scene&, const Rect& r) { GR_fillRectClipped(&state, r, TRANSLUCENT); }
void copy(Scene& c, const Rect& r) { c.blit(BITMAP_OPAQUE, r); }
void picture(Scene& c, const Rect& r) { c.blit(BITMAP_ALPHA, r); }
void mask(Scene& c, const Rect& r) { c.blit(BITMAP_MASK, r); }
void stretch(Scene& c, const Rect& r) {
    // The source keeps this size whatever r is: it is enlarged to 1920 x 1080 and shrunk to the
    // smaller sizes.
    c.bind(BITMAP_OPAQUE, {0, 0, 1280, 720});
    GR_stretchBlit(&state, r);
}

void their_fill(Scene& c, const Rect& r) {
    // Here the line length is in words of 32 bits, unlike in image(). The word is stored as it is,
    // without blending.
    pixman_fill(c.target.data(), WIDTH, 32, r.x, r.y, r.w, r.h, TRANSLUCENT.word);
}
void their_copy(Scene& c, const Rect& r) { c.composite(PIXMAN_OP_SRC, c.picture_image, nullptr, r); }
void their_colour(Scene& c, const Rect& r) { c.composite(PIXMAN_OP_OVER, c.solid, nullptr, r); }
void their_picture(Scene& c, const Rect& r) { c.composite(PIXMAN_OP_OVER, c.picture_image, nullptr, r); }
// The mask scales the solid colour pixel by pixel, as the coverage does in our mask blit.
void their_mask(Scene& c, const Rect& r) { c.composite(PIXMAN_OP_OVER, c.solid, c.mask_image, r); }
void their_stretch(Scene& c, const Rect& r) {
    pixman_transform_t scale;
    // The transform leads from target to source, so the scale is source over target: for a width
    // of 1920, 1279 / 1920 is about 0.666 in 16.16 fixed point.
    pixman_transform_init_scale(&scale, pixman_int_to_fixed(1279) / r.w, pixman_int_to_fixed(719) / r.h);
    pixman_image_set_transform(c.small_image, &scale);
    pixman_image_set_filter(c.small_image, PIXMAN_FILTER_BILINEAR, nullptr, 0);
    // Repeats the edge pixels where the filter reaches past the source; otherwise transparent ones
    // would be mixed in.
    pixman_image_set_repeat(c.small_image, PIXMAN_REPEAT_PAD);
    c.composite(PIXMAN_OP_SRC, c.small_image, nullptr, r);
}

void sizes(benchmark::internal::Benchmark* b) {
    // Manual time is needed, since beside_pixman sets the time of each iteration itself.
    b->Args({WIDTH, HEIGHT})->Args({200, 40})->Args({14, 18})->UseManualTime()->Iterations(300);
    b->Unit(benchmark::kMicrosecond);
}
BENCHMARK_CAPTURE(beside_pixman, fill, BLEND_REPLACE, fill, their_fill)->Apply(sizes);
BENCHMARK_CAPTURE(beside_pixman, copy, BLEND_OVER, copy, their_copy)->Apply(sizes);
// The same fill as in the first benchmark; the mode alone turns it into a blend.
BENCHMARK_CAPTURE(beside_pixman, blend_colour, BLEND_OVER, fill, their_colour)->Apply(sizes);
BENCHMARK_CAPTURE(beside_pixman, blend_picture, BLEND_OVER, picture, their_picture)->Apply(sizes);
BENCHMARK_CAPTURE(beside_pixman, blend_mask, BLEND_OVER, mask, their_mask)->Apply(sizes);
// The three with BLEND_COMPOSITE stand beside the same pixman operations as those with BLEND_OVER.
BENCHMARK_CAPTURE(beside_pixman, composite_colour, BLEND_COMPOSITE, fill, their_colour)->Apply(sizes);
BENCHMARK_CAPTURE(beside_pixman, composite_picture, BLEND_COMPOSITE, picture, their_picture)->Apply(sizes);
BENCHMARK_CAPTURE(beside_pixman, composite_mask, BLEND_COMPOSITE, mask, their_mask)->Apply(sizes);
BENCHMARK_CAPTURE(beside_pixman, stretch, BLEND_OVER, stretch, their_stretch)->Apply(sizes);

// A disc, sixty faded ticks and three faded hands.
void clock_dial(benchmark::State& bench) {
    const s32 size = s32(bench.range(0));
    // Two points for each tick, from 0.95 inwards to 0.9, or to 0.8 for every fifth one. Tick 0
    // runs from (0, 0.95) to (0, 0.8), tick 15 lies along the x axis.
    std::vector<FloatPoint> ticks;
    for (s32 i = 0; i < 60; ++i)
        for (const float r : {0.95f, i % 5 ? 0.9f : 0.8f})
            ticks.push_back({r * float(std::sin(i * M_PI / 30)), r * float(std::cos(i * M_PI / 30))});
    const FloatPoint hand[] = {{-0.03f, 0},   {-0.02f, 0.8f}, {0, 0.82f},
                               {0.02f, 0.8f}, {0.03f, 0},     {0, -0.03f}};
    // Called for its effect: the first call gives the state its render target, which is missing if
    // this benchmark runs alone.
    scene();
    GR_setAlphaBlendMode(&state, BLEND_OVER);
    GR_setViewport(&state, {0, 0, size, size});
    // From here on coordinates run from -1 to 1 over the square, so the same points serve every
    // size.
    GR_setCoordSpace(&state, -1, 1, -1, 1);
    GR_setAntiAliasMode(&state, ANTI_ALIAS_FADE);
    GR_setLineWidth(&state, float(size) * 0.006f, 1.5f);
    GR_setColour(&state, Colour::BLACK);
    for (auto _ : bench) {
        GR_fillCircleTransformed(&state, {0, 0}, Colour::WHITE, 0.98f);
        GR_vertexData(&state, VERTEX_PLAIN, ticks.data());
        // The count is of points, not lines: 120 for 60 ticks.
        GR_draw(&state, PRIMITIVE_LINES, 0, s32(ticks.size()));
        GR_vertexData(&state, VERTEX_PLAIN, hand);
        Matrix3x2 third;
        Matrix3x2_rotate(&third, 120);
        for (s32 i = 0; i < 3; ++i) {
            // The turns add up: three of 120 degrees make a full one, so the next iteration starts
            // from the same transform, but for rounding.
            GR_multTransform(&state, third);
            GR_draw(&state, PRIMITIVE_POLYGON, 0, std::size(hand));
        }
    }
}
BENCHMARK(clock_dial)->Arg(128)->Arg(512)->Unit(benchmark::kMicrosecond);

}  // namespace
}  // namespace mv
