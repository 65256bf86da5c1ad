/*
 * Turns arrays of vertices into lines and polygons, and draws rectangles and circles given in
 * float coordinates. GR_draw and GR_drawIndexed run through drawElements, which reads each
 * element, updates the current colour or texture place from it and submits its position.
 * GR_submitVertex transforms the position and collects vertices in the state until GROUPINGS says
 * that a primitive is complete. The arrays, the current vertex and the matrix must be set before
 * the draw.
 */
#include "libvisout/src/oxu/raster/vertices.h"

#include <cmath>
#include <cstring>
#include <utility>

#include "libvisout/src/oxu/raster/polygon_fill.h"
#include "libvisout/src/oxu/raster/rects.h"
#include "libvisout/src/oxu/raster/round_shapes.h"

namespace mv {

constexpr s32 POLYGON_PIECE = MAX_POLYGON_VERTICES - 4;  // clipping adds up to four to a convex one

void GR_setColour(GraphicsState* s, Colour c) {
    s->colour = c;
    Colour::toFloat4(c, s->current_vertex.colour);
    clampFloat4(s->current_vertex.colour);
}

// The size of the texture is multiplied in at once, so the texture must be set first; a later
// change does not rescale the current vertex.
void GR_texCoord(GraphicsState* s, float across, float down) {
    s->current_vertex.u = across * float(s->texture.width);
    s->current_vertex.v = down * float(s->texture.height);
}

// The pointer alone is stored, so the array must outlive the draws that read it.
void GR_vertexData(GraphicsState* s, s32 type, const void* vertices) { s->vertex_array = {type, vertices}; }
void GR_indexData(GraphicsState* s, s32 type, const void* indices) { s->index_array = {type, indices}; }

// ---- Building primitives

namespace {

// When `needed` vertices are there, the primitive is drawn. The next one starts with the `first_kept` first
// and the `last_kept` last of them.
struct Grouping {
    s32 needed, first_kept, last_kept;
};
// The primitive type is the index, so the rows must keep the order of the PRIMITIVE_ constants.
constexpr Grouping GROUPINGS[] = {
    {2, 0, 0},              // lines
    {2, 0, 1},              // line strip
    {2, 1, 1},              // line loop
    {3, 0, 0},              // triangles
    {3, 1, 1},              // triangle fan
    {4, 0, 0},              // quads
    {4, 0, 2},              // quad strip
    {POLYGON_PIECE, 1, 1},  // polygon
};

}  // namespace

void GR_submitVertex(GraphicsState* s, FloatPoint position) {
    const s32 type = s->primitive_type;
    if (u32(type) >= std::size(GROUPINGS)) return;
    Vertex* const held = s->vertices;
    // The copy brings the current colour and texture place along; the position is filled in below.
    Vertex& v = held[s->num_vertices++] = s->current_vertex;
    const FloatPoint p = Matrix3x2_apply(s->combined, position);
    v.x = p.x;
    v.y = p.y;

    const auto [needed, first_kept, last_kept] = GROUPINGS[type];
    const s32 n = s->num_vertices;
    if (n < needed) return;
    // A strip's vertices come in pairs, a b and then c d. Swapped to b a c d, they run around the
    // quad; c and d are then kept for the next one.
    if (type == PRIMITIVE_QUAD_STRIP) std::swap(held[0], held[1]);
    if (needed == 2)
        GR_drawLine(s, held[n - 2], held[n - 1]);
    else
        GR_drawPolygon(s, held, n);
    // A fan keeps its hub and the newest vertex. A line loop also holds two, so its third vertex
    // makes n 3 and the line runs from held[1] to held[2], while held[0] waits for the closing
    // line. A polygon of POLYGON_PIECE + 5 vertices leaves 2 + 5 for its second piece.
    for (s32 i = 0; i < last_kept; ++i) held[first_kept + i] = held[n - last_kept + i];
    s->num_vertices = first_kept + last_kept;
}

template <class T>
static T element(const DataArray& array, s64 index) {
    T value;
    // Copying bytes lets the array lie at any alignment.
    std::memcpy(&value, static_cast<const u8*>(array.data) + index * s64(sizeof value), sizeof value);
    return value;
}

static void submitElement(GraphicsState* s, s64 index) {
    const DataArray& array = s->vertex_array;
    if (array.type == VERTEX_PLAIN) {
        GR_submitVertex(s, element<FloatPoint>(array, index));
    } else if (array.type == VERTEX_COLOURED) {
        // The colour stays in the state after the draw, so plain vertices drawn next take that of
        // the last coloured one.
        const auto v = element<ColouredVertex>(array, index);
        GR_setColour(s, v.colour);
        GR_submitVertex(s, v.position);
    } else if (array.type == VERTEX_TEXTURED) {
        const auto v = element<TexturedVertex>(array, index);
        GR_texCoord(s, v.s, v.t);
        GR_submitVertex(s, v.position);
    }
}

template <class F>
static void drawElements(GraphicsState* s, s32 primitive, s64 first, s32 count, F index) {
    s->primitive_type = primitive;
    s->num_vertices = 0;
    if (!s->vertex_array.data) return;
    for (s32 i = 0; i < count; ++i) submitElement(s, index(first + i));
    // Two held vertices are the first and the last of the loop; a loop of one vertex holds one and
    // draws nothing.
    if (primitive == PRIMITIVE_LINE_LOOP && s->num_vertices == 2)
        GR_drawLine(s, s->vertices[1], s->vertices[0]);
    if (primitive == PRIMITIVE_POLYGON) GR_drawPolygon(s, s->vertices, s->num_vertices);
}

void GR_draw(GraphicsState* s, s32 primitive, s32 first, s32 count) {
    drawElements(s, primitive, first, count, [](s64 i) { return i; });
}

void GR_drawIndexed(GraphicsState* s, s32 primitive, s32 first, s32 count) {
    const DataArray& indices = s->index_array;
    if (!indices.data || (indices.type != INDEX_8 && indices.type != INDEX_16)) return;
    if (s->vertex_array.type == VERTEX_TEXTURED) return;
    drawElements(s, primitive, first, count, [&](s64 i) -> s64 {
        return indices.type == INDEX_8 ? element<u8>(indices, i) : element<u16>(indices, i);
    });
}

// ---- Shapes that need no vertices

static bool isFinite(FloatPoint p) { return std::isfinite(p.x) && std::isfinite(p.y); }
// The wide result keeps the differences in GR_fillRect2D from overflowing.
static s64 rounded(float v) { return to_integer<s32>(v + 0.5f); }

void GR_fillRect2D(GraphicsState* s, float x0, float x1, float y0, float y1, Colour c) {
    const FloatPoint a = Matrix3x2_apply(s->combined, {x0, y0}), b = Matrix3x2_apply(s->combined, {x1, y1});
    if (!isFinite(a) || !isFinite(b)) return;
    // Both edges are rounded before the width is taken, so rectangles with a common edge meet
    // without a gap: 0.4 to 2.6 becomes 0 to 3. With just two corners transformed, the result
    // stays upright under a rotation.
    const s64 x = rounded(a.x), y = rounded(a.y);  // the matrix has added the offset already
    GR_fillRectClipped(s, {x - s->offset.x, y - s->offset.y, rounded(b.x) - x, rounded(b.y) - y}, c);
}

void GR_fillCircleTransformed(GraphicsState* s, FloatPoint centre, Colour c, float radius) {
    const FloatPoint p = Matrix3x2_apply(s->combined, centre);
    const float r = radius * s->viewport_scale.y * s->coord_space_scale.y;
    if (!isFinite(p) || !std::isfinite(r)) return;
    // Centre and radius are passed in half pixels. A centre at 10.5 gives 20.5, rounded to 21, and
    // a radius of 3.2 gives 6.
    GR_fillCircleAA(s, rounded((p.x - 0.25f) * 2), rounded((p.y - 0.25f) * 2), rounded(r * 2), c);
}

}  // namespace mv
