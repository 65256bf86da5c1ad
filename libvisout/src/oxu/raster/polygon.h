// The geometry of polygons in float pixels of the target, before they are filled. A polygon holds
// MAX_POLYGON_VERTICES; vertices that clipping would add beyond those are dropped.
#pragma once
#include <span>

#include "libvisout/src/oxu/graphics_state.h"

namespace mv {

template <class V>
struct PolygonOf {
    s32 count = 0;
    V vertices[MAX_POLYGON_VERTICES];

    void add(const V& v) {
        if (count < MAX_POLYGON_VERTICES) vertices[count++] = v;
    }
    const V& before(s32 i) const { return vertices[(i ? i : count) - 1]; }
    const V& after(s32 i) const { return vertices[i + 1 < count ? i + 1 : 0]; }
    V* begin() { return vertices; }
    V* end() { return vertices + count; }
    const V* begin() const { return vertices; }
    const V* end() const { return vertices + count; }
};
using Polygon = PolygonOf<Vertex>;

enum : s32 { BEYOND_LEFT = 1, BEYOND_TOP = 2, BEYOND_RIGHT = 4, BEYOND_BOTTOM = 8 };
s32 GR_vertexOutcode(const Rect& clip, const Vertex& v);
bool GR_polygonOutside(const Polygon& p);  // by its outcodes: all lie beyond one side

double GR_polygonArea(const Polygon& p);  // signed
// With y upwards. On the screen the edges of such a polygon go down on its left.
inline bool GR_polygonIsClockwise(const Polygon& p) { return GR_polygonArea(p) < 0; }
void GR_polygonReverse(Polygon& p);  // the first vertex stays
void GR_polygonTranslate(std::span<float[3]> vertices, FloatPoint by);

void GR_clipPolygon(const Rect& clip, Polygon& p);  // leaves the outcodes stale

}  // namespace mv
