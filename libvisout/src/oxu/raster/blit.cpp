/*
 * Draws the state's bitmap at whole pixels and reads the target back. The destination is first cut
 * by visiblePart; hiddenBefore then tells how many columns and rows were lost, and these shift the
 * place where reading begins, so that clipping doesn't move the picture. Row functions do the
 * pixels, chosen by the bitmap's kind, key colour, alpha and blend mode. GR_setBitmap has to come
 * before the drawing calls, which take their source from the state.
 */
#include "libvisout/src/oxu/raster/blit.h"

#include "libvisout/src/oxu/raster/rects.h"
#include "libvisout/src/oxu/raster/spans.h"
#include "libvisout/src/oxu/raster/stretch.h"

namespace mv {

static bool isSet(const Bitmap& b) { return b.pixels && b.width > 0 && b.height > 0; }
static bool hasColours(const Bitmap& b) { return b.kind == BITMAP_OPAQUE || b.kind == BITMAP_ALPHA; }

template <class Pixel = u32>
static const Pixel* pixelAt(const Bitmap& b, s32 x, s32 y) {
    // The pitch counts elements of Pixel, so a mask must be read as u8. The row number is widened
    // before the product, which could overflow 32 bits in a large bitmap.
    return static_cast<const Pixel*>(b.pixels) + (std::ptrdiff_t(y) * b.pitch + x);
}

void GR_setBitmap(GraphicsState* s, s32 kind, const surface_t& surface, Colour colour, s32 global_alpha) {
    const auto [width, height, pitch, pixels] = surface;
    s->bitmap = {kind, width, height, pitch, colour, global_alpha, pixels};
    // A size of 0 counts as 1 here, so that its mask is 0 and not -1.
    s->texture = {kind, width, height, pitch, max(width, 1) - 1, max(height, 1) - 1, pixels};
}

static void blitColours(GraphicsState* s, const Rect& shown, Point from) {
    const Bitmap& b = s->bitmap;
    const auto rows = [&](auto span, auto... more) {
        for (s32 y = 0; y < shown.h; ++y)
            span(s->render_target.at(shown.x, shown.y + y), pixelAt(b, from.x, from.y + y), shown.w, more...);
    };
    // The first match wins: a key colour shuts out the constant alpha, and that in turn the blend
    // mode. Seen as unsigned, a negative alpha is huge and counts as none.
    if (b.key_colour.word)
        rows(GR_copySpanKeyed, b.key_colour);
    else if (u32(b.global_alpha) < A_MAX)
        rows(GR_blendSpanConstAlpha, u32(b.global_alpha));
    else
        rows(byBlendMode(s, b.kind == BITMAP_OPAQUE, GR_copySpan, GR_blendSpanSrcAlpha,
                         GR_compositeSpanSrcAlpha));
}

static void blitMask(GraphicsState* s, const Rect& shown, Point from, Point step) {
    const auto span =
        byBlendMode(s, false, GR_setSpanCoverage, GR_blendSpanCoverage, GR_compositeSpanCoverage);
    // The target is filled forwards in any case. A step of -1 walks the mask backwards from
    // `from`, which blitPart has then set to the far end.
    for (s32 y = 0; y < shown.h; ++y)
        span(s->render_target.at(shown.x, shown.y + y), pixelAt<u8>(s->bitmap, from.x, from.y + y * step.y),
             step.x, shown.w, s->bitmap.key_colour);
}

static void blitPart(GraphicsState* s, s64 x, s64 y, const Rect& wanted) {
    const Bitmap& b = s->bitmap;
    Rect part = wanted;
    // This cuts `part` to the bitmap, while `wanted` keeps the request: their difference places
    // the rest below.
    if (!b.pixels || part.w > b.width || part.h > b.height ||
        !rect_intersect(part, {0, 0, b.width, b.height}))
        return;
    const s32 transform = b.kind == BITMAP_MASK ? s->bitmap_transform : 0;
    const bool mirror = transform & BITMAP_MIRROR, flip = transform & BITMAP_FLIP;

    const Point cut = {part.x - wanted.x, part.y - wanted.y};
    // What was cut on the left is missing on the right once mirrored. If 6 columns from -2 are
    // wanted, part.w is 4 and cut.x 2: plain drawing starts at x + 2, mirrored at x + 6 - 4 - 2 =
    // x.
    const Area to = {x + (mirror ? wanted.w - part.w - cut.x : cut.x),
                     y + (flip ? wanted.h - part.h - cut.y : cut.y), part.w, part.h};
    const Rect shown = s->visiblePart(to);
    if (!shown.w) return;
    const Point hidden = s->hiddenBefore(to, shown);
    // Mirrored, the first pixel shown comes from the right end of the part. With 4 columns from 0
    // and 1 hidden, reading starts at column 2 and goes down to 0.
    const Point from = {part.x + (mirror ? part.w - 1 - hidden.x : hidden.x),
                        part.y + (flip ? part.h - 1 - hidden.y : hidden.y)};
    if (hasColours(b)) blitColours(s, shown, from);
    if (b.kind == BITMAP_MASK) blitMask(s, shown, from, {mirror ? -1 : 1, flip ? -1 : 1});
}

void GR_blitBitmap(GraphicsState* s, Point to, const Rect& part) { blitPart(s, to.x, to.y, part); }
void GR_blit(GraphicsState* s, Point to) { GR_blitBitmap(s, to, {0, 0, s->bitmap.width, s->bitmap.height}); }

void GR_repeatBlit(GraphicsState* s, const Rect& r) {
    const Bitmap& b = s->bitmap;
    const Rect shown = s->visiblePart(r);
    if (!isSet(b) || !hasColours(b) || !shown.w) return;
    const Point hidden = s->hiddenBefore(r, shown);
    for (s32 y = 0; y < shown.h; ++y) {
        u32* const to = s->render_target.at(shown.x, shown.y + y);
        // The tiles are anchored at the corner of r, not of the clip. With 19 columns hidden, a
        // bitmap 8 wide begins at its column 3. isSet has ruled out a division by zero.
        const u32* const row = pixelAt(b, 0, (hidden.y + y) % b.height);
        if (b.key_colour.word)
            GR_copySpanRepeatKeyed(to, shown.w, row, b.width, hidden.x % b.width, b.key_colour);
        else
            GR_copySpanRepeat(to, shown.w, row, b.width, hidden.x % b.width);
    }
}

void GR_layoutBlit(GraphicsState* s, const Rect& r, Point split) {
    const Bitmap& b = s->bitmap;
    const auto [cx, cy] = split;
    // Beyond this test at least one column lies right of the split and one row below it. cx and cy
    // may be 0; then that side has no corners.
    if (!isSet(b) || !hasColours(b) || cx < 0 || cy < 0 || cx >= b.width - 1 || cy >= b.height - 1) return;
    // The split column and row belong to no corner. A width of 9 with cx 4 makes right 4, and an
    // r.w of 20 leaves 12 for the middle.
    const s32 right = b.width - cx - 1, bottom = b.height - cy - 1;
    const Area middle = {s64(r.x) + cx, s64(r.y) + cy, s64(r.w) - cx - right, s64(r.h) - cy - bottom};
    const s64 right_x = middle.x + middle.w, bottom_y = middle.y + middle.h;
    blitPart(s, r.x, r.y, {0, 0, cx, cy});
    blitPart(s, right_x, r.y, {cx + 1, 0, right, cy});
    blitPart(s, r.x, bottom_y, {0, cy + 1, cx, bottom});
    blitPart(s, right_x, bottom_y, {cx + 1, cy + 1, right, bottom});

    const auto colour = [&](s32 x, s32 y) { return Colour(*pixelAt(b, x, y)); };
    // Each row above the split gives its pixel in the split column, drawn out across the middle.
    // The next three loops do the same for the bottom, left and right borders.
    for (s32 k = 0; k < cy; ++k) GR_horzLine(s, middle.x, s64(r.y) + k, middle.w, colour(cx, k));
    for (s32 k = 0; k < bottom; ++k) GR_horzLine(s, middle.x, bottom_y + k, middle.w, colour(cx, cy + 1 + k));
    for (s32 k = 0; k < cx; ++k) GR_vertLine(s, s64(r.x) + k, middle.y, middle.h, colour(k, cy));
    for (s32 k = 0; k < right; ++k) GR_vertLine(s, right_x + k, middle.y, middle.h, colour(cx + 1 + k, cy));
    GR_fillRectClipped(s, middle, colour(cx, cy));
}

void GR_stretchBlit(GraphicsState* s, const Rect& r) {
    const Bitmap& b = s->bitmap;
    const Rect shown = s->visiblePart(r);
    if (!isSet(b) || !shown.w) return;
    const Point hidden = s->hiddenBefore(r, shown);
    // Steps in 16.16; r.w and r.h are above 0, or nothing would be shown. 5 columns over 8 pixels
    // make a step of 0.5, so the last pixel reads at 3.5, short of the last column, 4.
    const s64 du = (s64(b.width - 1) << 16) / r.w, dv = (s64(b.height - 1) << 16) / r.h;
    const Stretch block = {.to = s->render_target.at(shown.x, shown.y),
                           .pitch = s->render_target.pitch,
                           .width = shown.w,
                           .height = shown.h,
                           .u = hidden.x * du,
                           .v = hidden.y * dv,
                           .du = du,
                           .dv = dv,
                           .filter = b.kind == BITMAP_MASK ? FILTER_BILINEAR : s->texture_filter_mode};
    if (b.kind == BITMAP_OPAQUE)
        texSampleOpaque(block, b);
    else if (b.kind == BITMAP_ALPHA)
        byBlendMode(s, false, texSampleCopy, texSampleBlend, texSampleBlendKeep)(block, b);
    else if (b.kind == BITMAP_MASK)
        byBlendMode(s, false, maskSampleBlend, maskSampleBlend, maskSampleBlendKeep)(block, b);
}

void GR_readRenderTarget(GraphicsState* s, const surface_t& to, const Rect& r) {
    const Rect shown = s->visiblePart(r);
    if (!to.pixels || !shown.w) return;
    const Point hidden = s->hiddenBefore(r, shown);
    // Pitches become bytes here. If the clip hides 3 columns on the left, writing starts at column
    // 3 of the surface, so each pixel keeps its place within r.
    GR_vecCopy(s->render_target.pixels, 4 * s->render_target.pitch, shown.x, shown.y,
               static_cast<u32*>(to.pixels), 4 * to.pitch, hidden.x, hidden.y, shown.w, shown.h);
}

}  // namespace mv
