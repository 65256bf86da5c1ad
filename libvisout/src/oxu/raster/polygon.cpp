/*
 * Tests, measures, turns, moves and clips polygons in floats, before they become fixed point. The
 * outcodes allow a quick rejection; GR_clipPolygon does the exact cutting, one side of the
 * rectangle after another.
 */
#include "libvisout/src/oxu/raster/polygon.h"

#include <algorithm>

namespace mv {

// A vertex right on an edge counts as inside, as it does in clipSide.
s32 GR_vertexOutcode(const Rect& clip, const Vertex& v) {
    return (v.x < float(clip.x) ? BEYOND_LEFT : 0) | (v.x > float(clip.x + clip.w) ? BEYOND_RIGHT : 0) |
           (v.y < float(clip.y) ? BEYOND_TOP : 0) | (v.y > float(clip.y + clip.h) ? BEYOND_BOTTOM : 0);
}

bool GR_polygonOutside(const Polygon& p) {
    // A bit survives only if all vertices lie beyond the same side. Without vertices all bits
    // survive, so an empty polygon is outside.
    s32 shared = ~0;
    for (const Vertex& v : p) shared &= v.outcode;
    return shared;
}

// In floats a small polygon far from the origin would get any sign.
double GR_polygonArea(const Polygon& p) {
    double sum = 0;
    for (s32 i = 0; i < p.count; ++i)
        sum += double(p.before(i).x) * p.vertices[i].y - double(p.vertices[i].x) * p.before(i).y;
    return sum / 2;
}

void GR_polygonReverse(Polygon& p) {
    // The first vertex keeps its place; only the order of the others turns.
    if (p.count) std::reverse(p.begin() + 1, p.end());
}

void GR_polygonTranslate(std::span<float[3]> vertices, FloatPoint by) {
    for (auto& v : vertices) {
        v[0] += by.x;
        v[1] += by.y;
    }
}

static Vertex crossing(const Vertex& a, const Vertex& b, float Vertex::*axis, float edge) {
    // The ends lie on different sides of the edge, so the divisor isn't 0. From x 2 to 10 with the
    // edge at 4, t is 0.25.
    const float t = (edge - a.*axis) / (b.*axis - a.*axis);
    const auto between = [t](float from, float to) { return from * (1 - t) + to * t; };
    Vertex v = {between(a.x, b.x), between(a.y, b.y), between(a.u, b.u), between(a.v, b.v), {}, a.outcode};
    for (int i = 0; i < 4; ++i) v.colour[i] = between(a.colour[i], b.colour[i]);
    // Sets the edge exactly, as the interpolation may round to a value just beside it.
    v.*axis = edge;
    return v;
}

// Keeps what lies on the edge or on its greater (1) or lesser (-1) side.
static void clipSide(const Polygon& in, Polygon& out, float Vertex::*axis, s32 edge, float side) {
    const auto inside = [&](const Vertex& v) { return v.*axis * side >= float(edge) * side; };
    out.count = 0;
    for (s32 i = 0; i < in.count; ++i) {
        const Vertex &previous = in.before(i), &current = in.vertices[i];
        // The previous vertex goes out before the crossing, which keeps the order around the
        // polygon.
        if (inside(previous)) out.add(previous);
        if (inside(previous) != inside(current)) out.add(crossing(previous, current, axis, float(edge)));
    }
}

void GR_clipPolygon(const Rect& clip, Polygon& p) {
    // Each pass reads one polygon and writes the other; after an even number of passes the result
    // is back in p.
    Polygon other;
    clipSide(p, other, &Vertex::x, clip.x, 1);
    clipSide(other, p, &Vertex::y, clip.y, 1);
    clipSide(p, other, &Vertex::x, clip.x + clip.w, -1);
    clipSide(other, p, &Vertex::y, clip.y + clip.h, -1);
}

}  // namespace mv
