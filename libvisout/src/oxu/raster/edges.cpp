/*
 * Turns float vertices into fixed point and walks polygon edges into the span table or the edge
 * table. An edge's direction decides which end of the rows it writes, so the order of the vertices
 * matters. Rows run from the first at or below the upper vertex to just before the one for the
 * lower, so edges that meet don't both claim a row.
 */
#include "libvisout/src/oxu/raster/edges.h"

namespace mv {

// Rounds up from sixteenths: 16 gives row 1, 17 gives row 2.
static s32 rowAtOrBelow(s32 y) { return (y + 15) >> 4; }
static s32 halfAtOrAfter(s32 v) { return (v + 7) >> 3; }

void vertexToFixed(const Vertex& v, FixedVertex* out) {
    *out = {};
    out->x = to_integer<s32>(v.x * 16);
    out->y = to_integer<s32>(v.y * 16);
    out->first_row = rowAtOrBelow(out->y);
}

void vertexToFixedColour(const Vertex& v, FixedVertex* out) {
    vertexToFixed(v, out);
    for (int i = 0; i < 3; ++i) out->colour[i] = to_integer<u16>(v.colour[i] * 65535.9f) << 8;
    out->colour[3] = clamp(to_integer<s32>(v.colour[3] * 32767.9f), 0, 32767) << 8;
}

void vertexToFixedTexture(const Vertex& v, FixedVertex* out) {
    const auto fixed = [](float texels) {
        // The clamp to 24 bits leaves room for the shift by 8, which makes 16.16 of it.
        return clamp(to_integer<s32>(texels * 256), -0x800000, 0x7fffff) << 8;
    };
    vertexToFixed(v, out);
    out->u = fixed(v.u);
    out->v = fixed(v.v);
}

void GR_fixedPolygonTranslate(FixedPolygon& p, Point by) {
    for (FixedVertex& v : p) {
        v.x += by.x;
        v.y += by.y;
        // Has to follow each change of y, as the edge walkers take their rows from it.
        v.first_row = rowAtOrBelow(v.y);
    }
}

RowRange GR_polygonScanRange(const FixedPolygon& p) {
    // Without vertices first stays above end, so a loop over the rows does nothing.
    RowRange rows = {INT32_MAX, INT32_MIN};
    for (const FixedVertex& v : p) rows = {min(rows.first, v.first_row), max(rows.end, v.first_row)};
    return rows;
}

template <int COLOURS, bool TEXELS>
void walkEdgeWith(SpanRow* table, const FixedVertex& a, const FixedVertex& b) {
    // Such an edge crosses no row. Past this test the two y differ, so Ramp doesn't divide by 0.
    if (a.first_row == b.first_row) return;
    const bool left = a.first_row < b.first_row;
    const FixedVertex &top = left ? a : b, &bottom = left ? b : a;
    const auto ramp = [&](s64 from, s64 to) {
        return Ramp(from, to, bottom.y - top.y, top.first_row * 16 - top.y);
    };

    // Shifting by 12 turns 28.4 into 16.16. From (1, 0.5) to (3, 2.5) the step is 1 and the
    // prestep 8 sixteenths, so rows 1 and 2 get x 1.5 and 2.5. The empty braces matter: unused
    // ramps must yield 0.
    Ramp x = ramp(s64(top.x) << 12, s64(bottom.x) << 12), colour[4] = {}, u = {}, v = {};
    for (int i = 0; i < COLOURS; ++i) colour[i] = ramp(top.colour[i], bottom.colour[i]);
    if (TEXELS) {
        u = ramp(top.u, bottom.u);
        v = ramp(top.v, bottom.v);
    }
    for (SpanRow& row : std::span(table + top.first_row, table + bottom.first_row)) {
        (left ? row.left_x : row.right_x) = s32(x.next() >> 12);
        for (int i = 0; i < 4; ++i) (left ? row.left_colour : row.right_colour)[i] = s32(colour[i].next());
        (left ? row.left_u : row.right_u) = s32(u.next());
        (left ? row.left_v : row.right_v) = s32(v.next());
    }
}
template void walkEdgeWith<0, false>(SpanRow*, const FixedVertex&, const FixedVertex&);
template void walkEdgeWith<3, false>(SpanRow*, const FixedVertex&, const FixedVertex&);
template void walkEdgeWith<4, false>(SpanRow*, const FixedVertex&, const FixedVertex&);
template void walkEdgeWith<4, true>(SpanRow*, const FixedVertex&, const FixedVertex&);

HalfPixelBounds GR_aaEdges(EdgeRow* table, const FixedPolygon& p) {
    HalfPixelBounds bounds = {INT32_MAX, INT32_MIN, INT32_MAX, INT32_MIN};
    for (s32 i = 0; i < p.count; ++i) {
        const FixedVertex &a = p.before(i), &b = p.vertices[i];
        const s32 column = halfAtOrAfter(b.x), row = halfAtOrAfter(b.y);
        // Rows end before the lower vertex, hence row - 1. A polygon too flat to reach a half row
        // gets y_min above y_max, which fillCovered takes as nothing to draw.
        bounds = {min(bounds.x_min, column), max(bounds.x_max, column), min(bounds.y_min, row),
                  max(bounds.y_max, row - 1)};
        const bool left = a.y < b.y;
        const FixedVertex &top = left ? a : b, &bottom = left ? b : a;
        const s32 first = halfAtOrAfter(top.y), end = halfAtOrAfter(bottom.y);
        if (first == end) continue;
        // A shift of 3 steps by 8 sixteenths, one half row.
        Ramp x(s64(top.x) << 12, s64(bottom.x) << 12, bottom.y - top.y, first * 8 - top.y, 3);
        // Adding 16384 rounds to the nearest half pixel: x 1.75 is 3.5 halves and becomes 4.
        for (s32 y = first; y < end; ++y)
            (left ? table[y].left : table[y].right) = s32((x.next() + 16384) >> 15);
    }
    return bounds;
}

}  // namespace mv
