/*
 * Turns float vertices into rows of painted pixels. A polygon is copied, wound one way, cut to the
 * target and converted to fixed point; without a texture, its edges then go into a table of the
 * state, from which spans are painted by a kernel that suits the blend mode. The next polygon
 * overwrites that table, so one must be finished before another is begun. Lines and soft edges are
 * built from small polygons that come back through the same functions.
 */
#include "libvisout/src/oxu/raster/polygon_fill.h"

#include <algorithm>
#include <cmath>

#include "libvisout/src/oxu/raster/spans.h"
#include "libvisout/src/oxu/raster/textures.h"

namespace mv {

// Areas in square pixels below which nothing is drawn.
constexpr double LEAST_FLAT = 0.001, LEAST_GOURAUD = 0.01, LEAST_TEXTURED = 0.1;
// Moves, in sixteenths, that put the samples on whole numbers.
constexpr Point TO_PIXEL_CENTRES = {-8, -8}, TO_HALF_PIXEL_CENTRES = {-4, -4};

static bool antiAliased(const GraphicsState* s, s32 mode) {
    return s->anti_alias_mode == mode && s->alpha_blend_mode != BLEND_REPLACE;
}

// Empty if it can't be drawn.
static Polygon copyOf(const Vertex* vertices, s32 n) {
    Polygon p;
    for (s32 i = 0; i < n; ++i) p.add(vertices[i]);
    const auto finite = [](const Vertex& v) { return std::isfinite(v.x) && std::isfinite(v.y); };
    // A count of 0 makes the loops of GR_drawPolygonFade do nothing and fails the last test in
    // prepare, so callers needn't look.
    if (n <= 2 || !std::all_of(p.begin(), p.end(), finite)) p.count = 0;
    return p;
}

// Winds it and cuts it to the target; false if too little is left, or none in the clip. The clip only cuts
// its spans: new corners there would round differently, and a part that is drawn again would not match the
// rest.
static bool prepare(const GraphicsState* s, Polygon& p, double least_area) {
    // The test that follows needs fresh outcodes and must come before the cut, which leaves them
    // stale.
    for (Vertex& v : p) v.outcode = GR_vertexOutcode(s->clip_rect, v);
    if (GR_polygonOutside(p)) return false;
    const Rect target = s->render_target.drawable();
    if (!GR_polygonIsClockwise(p)) GR_polygonReverse(p);
    GR_clipPolygon(target, p);
    for (Vertex& v : p) {  // rounding may have left it outside
        v.x = clamp(v.x, 0.0f, float(target.w));
        v.y = clamp(v.y, 0.0f, float(target.h));
    }
    return p.count > 2 && abs(GR_polygonArea(p)) >= least_area;
}

static FixedPolygon toFixed(const Polygon& p, void (*convert)(const Vertex&, FixedVertex*), Point move) {
    FixedPolygon fixed;
    for (const Vertex& v : p) convert(v, &fixed.vertices[fixed.count++]);
    // A move of -8 takes the centre of pixel 3 from 3.5, or 56 sixteenths, to 48, which is 3 * 16.
    GR_fixedPolygonTranslate(fixed, move);
    return fixed;
}

static void drawTexturedPolygon(GraphicsState* s, const Vertex* vertices, s32 n) {
    // Repeating takes sides that are powers of two; with others nothing is drawn, not even in the
    // vertices' colours.
    if (s->texture_wrap_mode == WRAP_REPEAT &&
        !(isPowerOfTwo(s->texture.width) && isPowerOfTwo(s->texture.height)))
        return;
    Polygon p = copyOf(vertices, n);
    if (prepare(s, p, LEAST_TEXTURED))
        GR_rasterTextured(s, toFixed(p, vertexToFixedTexture, TO_PIXEL_CENTRES));
}

void GR_drawPolygon(GraphicsState* s, const Vertex* vertices, s32 n) {
    if (n <= 2) return;
    const auto like_first = [&](const Vertex& v) { return equalFloat4(v.colour, vertices->colour); };
    if (s->texturing && s->texture.pixels)
        drawTexturedPolygon(s, vertices, n);
    else if (std::all_of(vertices, vertices + n, like_first))
        GR_drawFlatPolygon(s, vertices, n);
    else
        GR_drawGouraudPolygon(s, vertices, n, true);
}

void GR_drawFlatPolygon(GraphicsState* s, const Vertex* vertices, s32 n) {
    Polygon p = copyOf(vertices, n);
    if (antiAliased(s, ANTI_ALIAS_FADE)) GR_drawPolygonFade(s, p);
    if (!prepare(s, p, LEAST_FLAT)) return;
    // Taken from the caller's array, since winding and cutting may have changed the vertices of p.
    const Colour c = Colour::fromFloat4(vertices->colour);
    if (antiAliased(s, ANTI_ALIAS_COVERAGE)) {
        const HalfPixelBounds bounds =
            GR_aaEdges(s->edge_table, toFixed(p, vertexToFixed, TO_HALF_PIXEL_CENTRES));
        return (s->alpha_blend_mode == BLEND_OVER ? aaSpansBlend : aaSpansBlendKeep)(s, bounds, c);
    }
    const FixedPolygon fixed = toFixed(p, vertexToFixed, TO_PIXEL_CENTRES);
    const auto kernel = byBlendMode(s, vertices->colour[3] >= 0.999f, spanFill, spanBlend, spanBlendKeep);
    buildEdges(s->span_table, fixed);
    forEachSpan(s, fixed, [&](const Span& span) { kernel(span.pixels, span.count, c); });
}

void GR_drawGouraudPolygon(GraphicsState* s, const Vertex* vertices, s32 n, bool fade) {
    Polygon p = copyOf(vertices, n);
    if (!prepare(s, p, LEAST_GOURAUD)) return;
    const FixedPolygon fixed = toFixed(p, vertexToFixedColour, TO_PIXEL_CENTRES);
    // Alpha may differ between vertices, so the polygon isn't passed as opaque. gradSpanCopy
    // writes full alpha whatever the gradient holds, so its edges are built without one.
    const auto kernel = byBlendMode(s, false, gradSpanCopy, gradSpanBlend, gradSpanBlendKeep);
    (kernel == gradSpanCopy ? buildEdgesColour : buildEdgesColourAlpha)(s->span_table, fixed);
    forEachSpan(s, fixed, [&](const Span& span) {
        Gradient g;
        for (int i = 0; i < 4; ++i) {
            const Ramp channel = span.ramp(span.row.left_colour[i], span.row.right_colour[i]);
            g.value[i] = s32(channel.value);
            g.step[i] = s32(channel.step);
        }
        kernel(span.pixels, span.count, g);
    });
    // This has to wait for the loop above, as the bands are polygons that refill the span table.
    // By now p is wound so that they lie outside.
    if (fade && antiAliased(s, ANTI_ALIAS_FADE)) GR_drawPolygonFade(s, p);
}

// ---- Bands beside an edge

static FloatPoint normalOf(const Vertex& a, const Vertex& b) {
    // For an edge straight down, from (0, 0) to (0, 10), this is (-1, 0): left on the screen, so
    // outside a clockwise polygon. Equal points give no direction instead of a division by zero.
    const float dx = b.x - a.x, dy = b.y - a.y, length = std::sqrt(dx * dx + dy * dy);
    return length > 0 ? FloatPoint{-dy / length, dx / length} : FloatPoint{0, 0};
}

static Vertex moved(Vertex v, FloatPoint direction, float distance) {
    v.x += direction.x * distance;
    v.y += direction.y * distance;
    return v;
}

static Vertex faded(Vertex v, FloatPoint direction, float distance) {
    // The colour stays and just the alpha falls, so a band doesn't darken on its way out.
    v.colour[3] = 0;
    return moved(v, direction, distance);
}

static void shade(GraphicsState* s, std::initializer_list<Vertex> corners) {
    GR_drawGouraudPolygon(s, corners.begin(), s32(corners.size()), false);
}

void GR_drawPolygonFade(GraphicsState* s, const Polygon& p) {
    const auto beside = [&](const Vertex& v, const Vertex& from, const Vertex& to) {
        return faded(v, normalOf(from, to), s->polygon_fade_width);
    };
    for (s32 i = 0; i < p.count; ++i) {
        const Vertex &v = p.vertices[i], &next = p.after(i);
        shade(s, {v, beside(v, v, next), beside(next, v, next), next});
    }
    // Neighbouring bands end along different normals, which leaves a wedge open at the corner
    // between them; a triangle fills it.
    for (s32 i = 0; i < p.count; ++i) {
        const Vertex& v = p.vertices[i];
        shade(s, {v, beside(v, v, p.after(i)), beside(v, p.before(i), v)});
    }
}

void GR_drawLine(GraphicsState* s, const Vertex& a, const Vertex& b) {
    const auto [width, fade] = s->line_width;
    const bool fades = antiAliased(s, ANTI_ALIAS_FADE);
    const bool covers = s->anti_alias_mode == ANTI_ALIAS_COVERAGE && s->alpha_blend_mode == BLEND_OVER;
    const bool thin = !fades && !covers && width == 1;  // one pixel along the minor axis
    const bool level = abs(b.x - a.x) > abs(b.y - a.y);
    // A thin line is widened along its minor axis, so that each column of a level line gets a
    // height of 1 and thus one pixel. The true normal would make a line near 45 degrees about 1.41
    // high, and some columns would get two.
    const FloatPoint n = !thin ? normalOf(a, b) : level ? FloatPoint{0, 1} : FloatPoint{-1, 0};
    const Vertex q[4] = {moved(a, n, -width / 2), moved(a, n, width / 2), moved(b, n, width / 2),
                         moved(b, n, -width / 2)};

    if (fades) {
        if (width > 0) GR_drawGouraudPolygon(s, q, 4, false);
        // The bands follow the two long sides; the ends at a and b stay hard.
        shade(s, {faded(q[0], n, -fade), q[0], q[3], faded(q[3], n, -fade)});
        shade(s, {q[1], faded(q[1], n, fade), faded(q[2], n, fade), q[2]});
    } else if (covers || (!thin && equalFloat4(a.colour, b.colour))) {
        GR_drawFlatPolygon(s, q, 4);
    } else {
        // A thin line comes here even in one colour: the flat path might anti-alias it by
        // coverage, and it would no longer be one pixel wide.
        GR_drawGouraudPolygon(s, q, 4, false);
    }
}

}  // namespace mv
