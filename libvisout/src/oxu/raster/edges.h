// Polygons in fixed point, and their edges walked into the state's tables: those that go down give the left
// ends of the rows, those that go up the right ends. Nothing is checked: the polygon lies within the target.
#pragma once
#include "libvisout/src/oxu/raster/coverage.h"
#include "libvisout/src/oxu/raster/polygon.h"

namespace mv {

struct FixedVertex {
    s32 x, y;       // 28.4
    s32 first_row;  // at or below y
    s32 colour[4];  // 8.16
    s32 u, v;       // 16.16
};
using FixedPolygon = PolygonOf<FixedVertex>;

// What one of them doesn't convert is 0.
void vertexToFixed(const Vertex& v, FixedVertex* out);
void vertexToFixedColour(const Vertex& v, FixedVertex* out);  // an opaque alpha becomes 127.996
void vertexToFixedTexture(const Vertex& v, FixedVertex* out);

void GR_fixedPolygonTranslate(FixedPolygon& p, Point by);

struct RowRange {
    s32 first, end;
};
RowRange GR_polygonScanRange(const FixedPolygon& p);

// A value that goes from one number to another over `length` units, looked at every 2^shift units from
// `prestep` on.
struct Ramp {
    s64 step, value;

    Ramp() = default;
    Ramp(s64 from, s64 to, s32 length, s32 prestep, int shift = 4)
        : step(((to - from) << shift) / length), value(from + (step * prestep >> shift)) {}
    s64 next() { return (value += step) - step; }
};

// One edge into a span table: x and the first COLOURS channels, and u and v. The rest becomes 0.
template <int COLOURS, bool TEXELS>
void walkEdgeWith(SpanRow* table, const FixedVertex& a, const FixedVertex& b);
inline constexpr auto walkEdge = walkEdgeWith<0, false>;
inline constexpr auto walkEdgeColour = walkEdgeWith<3, false>;
inline constexpr auto walkEdgeColourAlpha = walkEdgeWith<4, false>;
inline constexpr auto walkEdgeFull = walkEdgeWith<4, true>;

template <auto WALK>
void buildEdgesWith(SpanRow* table, const FixedPolygon& p) {
    for (s32 i = 0; i < p.count; ++i) WALK(table, p.before(i), p.vertices[i]);
}
inline constexpr auto buildEdges = buildEdgesWith<walkEdge>;
inline constexpr auto buildEdgesColour = buildEdgesWith<walkEdgeColour>;
inline constexpr auto buildEdgesColourAlpha = buildEdgesWith<walkEdgeColourAlpha>;
inline constexpr auto buildEdgesFull = buildEdgesWith<walkEdgeFull>;

// All edges into an edge table, by half rows and to the nearest half pixel.
HalfPixelBounds GR_aaEdges(EdgeRow* table, const FixedPolygon& p);

// What the clip shows of one row of the span table, at least one pixel.
struct Span {
    u32* pixels;
    s32 count;
    const SpanRow& row;
    s32 hidden = 0;  // pixels of the row before these

    Ramp ramp(s32 left, s32 right) const {
        Ramp whole(left, right, row.right_x - row.left_x, -row.left_x & 15);
        whole.value += whole.step * hidden;
        return whole;
    }
};

template <class F>
void forEachSpan(GraphicsState* s, const FixedPolygon& p, F draw) {
    const Rect& clip = s->clip_rect;
    const RowRange rows = GR_polygonScanRange(p);
    for (s32 y = max(rows.first, clip.y); y < min(rows.end, clip.y + clip.h); ++y) {
        const SpanRow& row = s->span_table[y];
        const s32 start = (row.left_x + 15) >> 4;
        const s32 first = max(start, clip.x), end = min((row.right_x + 15) >> 4, clip.x + clip.w);
        if (first < end) draw(Span{s->render_target.at(first, y), end - first, row, first - start});
    }
}

}  // namespace mv
