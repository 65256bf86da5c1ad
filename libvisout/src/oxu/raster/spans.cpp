/*
 * Paints runs, columns and blocks of pixels. Most functions pair a source of paint, such as one
 * colour, a gradient, a bitmap or a mask, with an operation, and leave the loop and its tail to
 * quad::run, which does nothing for a count of 0 or less. Nothing is clipped here: callers pass
 * pixels that lie in the target. BLEND leaves the target's alpha opaque, whereas COMPOSITE works
 * out a new one from both.
 */
#include "libvisout/src/oxu/raster/spans.h"

#include "libvisout/src/oxu/raster/quad.h"

namespace mv {

using namespace quad;

// ---- One colour

static auto solid(Colour c) {
    return [paint = paintOf(all(c.word))](s32, s32) { return paint; };
}

// The first and the last store overlap their neighbours, so that all others are aligned.
void spanFill(u32* p, s32 n, Colour c) {
    if (n < 4) return run(p, n, COPY, solid(c));
    const Quad q = all(c.word);
    u32* const last = p + n - 4;
    store(p, 4, q);
    // Goes to the next multiple of 16 bytes, or a whole 4 pixels on if p is at one. With p one
    // pixel past a multiple and n = 10, the stores begin at pixels 0, 3 and 6.
    p += 4 - reinterpret_cast<std::uintptr_t>(p) / sizeof *p % 4;
    for (; last - p > 12; p += 16) {
        store(p, 4, q);
        store(p + 4, 4, q);
        store(p + 8, 4, q);
        store(p + 12, 4, q);
    }
    for (; p < last; p += 4) store(p, 4, q);
    store(last, 4, q);
}
void spanBlend(u32* p, s32 n, Colour c) {
    // A transparent colour has to be skipped: BLEND would keep the colours below but still make
    // their alpha opaque.
    if (c.getAlpha()) run(p, n, BLEND, solid(c));
}
void spanBlendKeep(u32* p, s32 n, Colour c) {
    if (c.getAlpha()) run(p, n, COMPOSITE, solid(c));
}
void GR_zeroSpan(u32* p, s32 n) { spanFill(p, n, Colour::TRANSPARENT); }
void GR_invertSpan(u32* p, s32 n) {
    const auto invert = [](const Paint&, Quad under) { return ~under; };
    run(p, n, invert, solid(Colour::TRANSPARENT));
}

template <class Operation>
static void column(GraphicsState* s, s32 x, s32 y, s32 n, Operation operation, Colour c) {
    const RenderTarget target = s->render_target;
    for (s32 i = 0; i < n; ++i) run(target.at(x, y + i), 1, operation, solid(c));
}

void GR_fillVertSpan(GraphicsState* s, s32 x, s32 y, s32 n, Colour c) { column(s, x, y, n, COPY, c); }
void GR_blendVertSpan(GraphicsState* s, s32 x, s32 y, s32 n, Colour c) {
    if (c.getAlpha()) column(s, x, y, n, BLEND, c);
}
void GR_compositeVertSpan(GraphicsState* s, s32 x, s32 y, s32 n, Colour c) {
    if (c.getAlpha()) column(s, x, y, n, COMPOSITE, c);
}

// ---- Gradients

static auto shaded(const Gradient& g) {
    return [g](s32 i, s32) {
        const auto channel = [&](int c) {
            const u32 step = u32(g.step[c]);
            // Unsigned sums wrap, so falling channels work too: from 16 with a step of -1 the four
            // pixels get 16, 15, 14 and 13. The mask leaves the whole part.
            return (Quad{0, step, 2 * step, 3 * step} + (u32(g.value[c]) + u32(i) * step)) & 0xff0000;
        };
        return paintOf(channel(0) << 8 | channel(1) | channel(2) >> 8 | channel(3) >> 16);
    };
}

void gradSpanCopy(u32* p, s32 n, const Gradient& g) { run(p, n, COPY_OPAQUE, shaded(g)); }
void gradSpanBlend(u32* p, s32 n, const Gradient& g) { run(p, n, BLEND, shaded(g)); }
void gradSpanBlendKeep(u32* p, s32 n, const Gradient& g) { run(p, n, COMPOSITE, shaded(g)); }

// ---- Bitmaps

static auto pixelsOf(const u32* src) {
    return [src](s32 i, s32 count) { return paintOf(load(src + i, count)); };
}

void GR_copySpan(u32* p, const u32* src, s32 n) {
    // A negative count would turn into a huge size. The two runs may overlap.
    if (n > 0) std::memmove(p, src, std::size_t(n) * sizeof *p);
}
void GR_copySpanKeyed(u32* p, const u32* src, s32 n, Colour key) {
    const auto unless_key = [key](const Paint& paint, Quad under) {
        return paint.colour == key.word ? under : paint.colour;
    };
    run(p, n, unless_key, pixelsOf(src));
}

template <class Copy>
static void tile(u32* p, s32 n, const u32* row, s32 w, s32 start, Copy copy) {
    // With w = 5, start = 3 and n = 9 the pieces are 2, 5 and 2 pixels long. A start at or past w
    // draws nothing; a negative one would read before the row.
    for (; n > 0 && start < w; start = 0) {
        const s32 piece = min(n, w - start);
        copy(p, row + start, piece);
        p += piece;
        n -= piece;
    }
}

void GR_copySpanRepeat(u32* p, s32 n, const u32* row, s32 w, s32 start) {
    tile(p, n, row, w, start, GR_copySpan);
}
void GR_copySpanRepeatKeyed(u32* p, s32 n, const u32* row, s32 w, s32 start, Colour key) {
    tile(p, n, row, w, start,
         [key](u32* to, const u32* from, s32 piece) { GR_copySpanKeyed(to, from, piece, key); });
}

void GR_blendSpanConstAlpha(u32* p, const u32* src, s32 n, u32 alpha) {
    const Lanes weight = spread(all(min(alpha, A_MAX)));
    run(p, n, BLEND, [=](s32 i, s32 count) { return Paint{load(src + i, count), weight}; });
}
// Under a transparent source pixel the alpha still becomes opaque; COMPOSITE_VISIBLE, used next,
// leaves such a pixel as it is.
void GR_blendSpanSrcAlpha(u32* p, const u32* src, s32 n) { run(p, n, BLEND, pixelsOf(src)); }
void GR_compositeSpanSrcAlpha(u32* p, const u32* src, s32 n) { run(p, n, COMPOSITE_VISIBLE, pixelsOf(src)); }
// Works in whole fours: with n = 10 the last two pixels stay as they are.
void GR_vecBlendRow(u32* dst, const u32* src, s32 n) { run(dst, n & ~3, MIX, pixelsOf(src)); }

// ---- Masks

static Lanes coverage(const u8* cov, s32 step, s32 count) {
    if (step != 1 || count < 4) return spread(gather(count, [=](s32 i) -> u32 { return cov[i * step]; }));
    using Bytes = u8 __attribute__((vector_size(16)));
    u32 four;
    std::memcpy(&four, cov, sizeof four);
    const Bytes bytes = Bytes(Quad{four});
    // Bytes 10, 20, 30, 40 become 10, 10, 20, 20 and so on: two equal bytes in a lane, so byte
    // order doesn't matter. Doubling the lanes and shifting by 8 then leaves each number in both
    // lanes of its pixel.
    const Lanes twice =
        Lanes(__builtin_shuffle(bytes, Bytes{0, 0, 1, 1, 2, 2, 3, 3, 4, 4, 5, 5, 6, 6, 7, 7}));
    return __builtin_shuffle(twice, Lanes{0, 0, 1, 1, 2, 2, 3, 3}) >> 8;
}

static auto masked(const u8* cov, s32 step, Colour ink) {
    return [=, full = paintOf(all(ink.word))](s32 i, s32 count) {
        // Both factors are at most A_MAX, so the product fits a lane. Coverage 64 with an ink
        // alpha of 64 gives 4096 >> 7 = 32; full coverage gives the ink's own alpha.
        return Paint{full.colour, limited(coverage(cov + i * step, step, count)) * full.alpha >> 7};
    };
}

void GR_setSpanCoverage(u32* p, const u8* cov, s32 step, s32 n, Colour ink) {
    // Replaces what was there: a pixel without coverage gets the ink's colour with alpha 0.
    const auto set = [](const Paint& paint, Quad) { return withAlpha(paint.colour, paint.alpha); };
    run(p, n, set, masked(cov, step, ink));
}
void GR_blendSpanCoverage(u32* p, const u8* cov, s32 step, s32 n, Colour ink) {
    run(p, n, BLEND, masked(cov, step, ink));
}
void GR_compositeSpanCoverage(u32* p, const u8* cov, s32 step, s32 n, Colour ink) {
    run(p, n, COMPOSITE_VISIBLE, masked(cov, step, ink));
}

// ---- Blocks

template <class Pixel>
static Pixel* at(Pixel* pixels, s32 pitch, s32 x, s32 y) {
    return pixels + (std::ptrdiff_t(y) * (pitch / 4) + x);
}

[[gnu::flatten]] void GR_vecFill(u32* pixels, s32 pitch, s32 x, s32 y, s32 w, s32 h, Colour c) {
    for (s32 row = 0; row < h; ++row) spanFill(at(pixels, pitch, x, y + row), w, c);
}
void GR_vecBlend(u32* pixels, s32 pitch, s32 x, s32 y, s32 w, s32 h, Colour c) {
    const auto tint = [](const Paint& paint, Quad under) {
        // Unlike BLEND, this puts the target's own alpha back.
        return withAlpha(MIX(paint, under), Lanes(under));
    };
    for (s32 row = 0; row < h; ++row) run(at(pixels, pitch, x, y + row), w, tint, solid(c));
}
void GR_vecComposite(u32* pixels, s32 pitch, s32 x, s32 y, s32 w, s32 h, Colour c) {
    for (s32 row = 0; row < h; ++row) run(at(pixels, pitch, x, y + row), w, COMPOSITE, solid(c));
}
void GR_vecCopy(const u32* src, s32 src_pitch, s32 sx, s32 sy, u32* dst, s32 dst_pitch, s32 dx, s32 dy, s32 w,
                s32 h) {
    // Rows are copied from the top down, so within one buffer a block may move up or sideways;
    // moved down onto itself, it would read rows already overwritten.
    for (s32 row = 0; row < h; ++row)
        GR_copySpan(at(dst, dst_pitch, dx, dy + row), at(src, src_pitch, sx, sy + row), w);
}

}  // namespace mv
