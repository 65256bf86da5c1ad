/*
 * Fills, outlines, shades and inverts upright rectangles and lines. Areas are first reduced to the
 * part that shows, because the kernels write wherever they are told; a kernel is then run over
 * rows, a column or a block, chosen by blend mode and opacity where blending applies. Outlines are
 * split into bands that come back as fills.
 */
#include "libvisout/src/oxu/raster/rects.h"

#include "libvisout/src/oxu/raster/spans.h"

namespace mv {

using BlockKernel = void(u32* pixels, s32 pitch, s32 x, s32 y, s32 w, s32 h, Colour c);

// The target counts its pitch in pixels, the kernels in bytes.
static void paintBlock(GraphicsState* s, const Rect& shown, BlockKernel* kernel, Colour c) {
    kernel(s->render_target.pixels, 4 * s->render_target.pitch, shown.x, shown.y, shown.w, shown.h, c);
}

template <class F>
static void forEachRow(GraphicsState* s, const Rect& shown, F span) {
    // Rows go from the top down, which the downward gradient relies on for its steps.
    for (s32 y = shown.y; y < shown.y + shown.h; ++y) span(s->render_target.at(shown.x, y), shown.w);
}

// The four bands of an outline don't overlap.
template <class F>
static void forEachBand(const Area& r, s64 t, F band) {
    if (t <= 0) return;
    // An outline this thick has no hole, so the whole is painted once. Otherwise, with t = 2, a 10
    // by 8 rectangle gets two bands of 10 by 2 and two of 2 by 4. An overlap would be blended
    // twice, or with XOR turned back.
    if (2 * t >= r.w || 2 * t >= r.h) return band(r);
    band({r.x, r.y, r.w, t});
    band({r.x, r.y + r.h - t, r.w, t});
    band({r.x, r.y + t, t, r.h - 2 * t});
    band({r.x + r.w - t, r.y + t, t, r.h - 2 * t});
}

void GR_horzLine(GraphicsState* s, s64 x, s64 y, s64 length, Colour c) {
    const auto span = byBlendMode(s, c.isOpaque(), spanFill, spanBlend, spanBlendKeep);
    forEachRow(s, s->visiblePart({x, y, length, 1}), [&](u32* p, s32 n) { span(p, n, c); });
}

void GR_vertLine(GraphicsState* s, s64 x, s64 y, s64 length, Colour c) {
    const Rect shown = s->visiblePart({x, y, 1, length});
    const auto span = byBlendMode(s, c.isOpaque(), GR_fillVertSpan, GR_blendVertSpan, GR_compositeVertSpan);
    span(s, shown.x, shown.y, shown.h, c);
}

void GR_fillRectClipped(GraphicsState* s, const Area& r, Colour c) {
    const Rect shown = s->visiblePart(r);
    // Plain blending goes by rows: GR_vecBlend would keep the target's alpha, while spanBlend
    // makes it opaque.
    if (const auto kernel = byBlendMode<BlockKernel*>(s, c.isOpaque(), GR_vecFill, nullptr, GR_vecComposite))
        paintBlock(s, shown, kernel, c);
    else
        forEachRow(s, shown, [c](u32* p, s32 n) { spanBlend(p, n, c); });
}

void GR_frameRect(GraphicsState* s, const Rect& r, s32 thickness, Colour c) {
    forEachBand(r, thickness, [&](const Area& band) { GR_fillRectClipped(s, band, c); });
}

// From one colour towards another in `length` steps, of which `skipped` are done.
static Gradient gradientBetween(Colour from, Colour to, s32 length, s64 skipped) {
    Gradient g;
    for (int i = 0; i < 4; ++i) {
        const s32 first = from.word >> (24 - 8 * i) & 255, last = to.word >> (24 - 8 * i) & 255;
        // In 16.16 fixed point. From 0 to 255 in 100 steps, a step is 16711680 / 100 = 167116;
        // with 50 skipped the value is 8355800, which shows as 127. Rounding towards zero keeps a
        // channel from passing its last value. The length must not be 0.
        g.step[i] = (last - first) * 65536 / length;
        g.value[i] = s32(first * 65536 + g.step[i] * skipped);
    }
    return g;
}

void GR_gradRect(GraphicsState* s, const Rect& r, s32 direction, Colour from, Colour to) {
    const Rect shown = s->visiblePart(r);
    if (!shown.w) return;
    // Starting part of the way in gives a clipped gradient the colours it would have there
    // unclipped.
    const Point skipped = s->hiddenBefore(r, shown);
    const bool opaque = from.isOpaque() && to.isOpaque();
    if (direction == GRADIENT_RIGHTWARDS) {
        const Gradient g = gradientBetween(from, to, r.w, skipped.x);
        const auto span = byBlendMode(s, opaque, gradSpanCopy, gradSpanBlend, gradSpanBlendKeep);
        return forEachRow(s, shown, [&](u32* p, s32 n) { span(p, n, g); });
    }
    Gradient g = gradientBetween(from, to, r.h, skipped.y);
    const auto span = byBlendMode(s, opaque, spanFill, spanBlend, spanBlendKeep);
    forEachRow(s, shown, [&](u32* p, s32 n) {
        Colour c;
        // spanFill stores alpha as it is, so it gets full alpha here, as gradSpanCopy writes for
        // the other direction.
        c.setRGBA(g.value[0] >> 16, g.value[1] >> 16, g.value[2] >> 16,
                  span == spanFill ? A_MAX : g.value[3] >> 16);
        span(p, n, c);
        for (int i = 0; i < 4; ++i) g.value[i] += g.step[i];
    });
}

void GR_storeRect(GraphicsState* s, const Area& r, Colour c) {
    paintBlock(s, s->visiblePart(r), GR_vecFill, c);
}
void GR_zeroRect(GraphicsState* s, const Rect& r) { GR_storeRect(s, r, Colour::TRANSPARENT); }
// All bits are inverted, alpha included, so a second call on the same pixels restores them.
void GR_fillRectXOR(GraphicsState* s, const Area& r) { forEachRow(s, s->visiblePart(r), GR_invertSpan); }

void GR_drawRectXOR(GraphicsState* s, const Rect& r, s32 thickness) {
    forEachBand(r, thickness, [s](const Area& band) { GR_fillRectXOR(s, band); });
}

void GR_putPixelClipped(GraphicsState* s, s32 x, s32 y, Colour c) {
    if (rect_contains({x, y, 1, 1}, s->clip_rect)) GR_putPixel(s, x, y, c);
}

}  // namespace mv
