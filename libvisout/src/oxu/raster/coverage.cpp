/*
 * Fills the shape in the edge table with smoothed borders. fillCovered cuts the bounds to the clip
 * and pairs the two half rows of each pixel row; fillRow then splits that row into a solid middle
 * and blended ends. The table must have been filled for the rows in the bounds beforehand.
 */
#include "libvisout/src/oxu/raster/coverage.h"

#include "libvisout/src/oxu/raster/quad.h"
#include "libvisout/src/oxu/raster/spans.h"

namespace mv {

using namespace quad;

// Pixel x owns the half columns 2x and 2x + 1, so a half row gives 0 to 2 samples. A span from 3
// to 8 gives pixel 1 one sample.
static u32 samplesWithin(EdgeRow span, s32 x) {
    return u32(max(0, min(span.right, 2 * x + 2) - max(span.left, 2 * x)));
}

template <class Operation>
static void fillRow(u32* row, EdgeRow upper, EdgeRow lower, Operation operation, Colour c) {
    const auto blend = [&](s32 from, s32 to) {
        run(row + from, to - from, operation, [&](s32 i, s32 count) {
            const Quad samples = gather(count, [&, x = from + i](s32 k) {
                return samplesWithin(upper, x + k) + samplesWithin(lower, x + k);
            });
            return Paint{all(c.word), spread(samples * (A_MAX / 4))};
        });
    };
    // Outer limits round outwards, full ones inwards. Spans of 3 to 10 and 4 to 9 touch pixels 1
    // to 4; 2 and 3 are full, 1 and 4 are blended.
    const s32 start = min(upper.left, lower.left) >> 1, end = (max(upper.right, lower.right) + 1) >> 1;
    const s32 full_start = (max(upper.left, lower.left) + 1) >> 1,
              full_end = min(upper.right, lower.right) >> 1;
    if (full_start >= full_end) return blend(start, end);
    blend(start, full_start);
    spanFill(row + full_start, full_end - full_start, c);
    blend(full_end, end);
}

template <class Operation>
static void fillCovered(GraphicsState* s, const HalfPixelBounds& b, Operation operation, Colour c) {
    const Rect& clip = s->clip_rect;
    Rect shown = {b.x_min >> 1, b.y_min >> 1, (b.x_max >> 1) - (b.x_min >> 1) + 1,
                  (b.y_max >> 1) - (b.y_min >> 1) + 1};
    if (b.y_min > b.y_max || !rect_intersect(shown, clip)) return;
    const auto span = [&](s32 half_row) {
        const auto within = [&](s32 x) { return clamp(x, 2 * clip.x, 2 * (clip.x + clip.w)); };
        // The clamp keeps the read inside the filled rows: with y_min 5, pixel row 2 also asks for
        // half row 4.
        const EdgeRow row = s->edge_table[clamp(half_row, b.y_min, b.y_max)];
        // An empty half row gets no width, but at its partner's left end. Placed elsewhere, it
        // would stretch the range that fillRow blends.
        const bool empty = half_row < b.y_min || half_row > b.y_max;  // then it lies where its partner begins
        return EdgeRow{within(row.left), within(empty ? row.left : row.right)};
    };
    for (s32 y = shown.y; y < shown.y + shown.h; ++y)
        fillRow(s->render_target.at(0, y), span(2 * y), span(2 * y + 1), operation, c);
}

void aaSpansBlend(GraphicsState* s, const HalfPixelBounds& bounds, Colour c) {
    fillCovered(s, bounds, BLEND, c);
}
void aaSpansBlendKeep(GraphicsState* s, const HalfPixelBounds& bounds, Colour c) {
    fillCovered(s, bounds, COMPOSITE_VISIBLE, c);
}

}  // namespace mv
