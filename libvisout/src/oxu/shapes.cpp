/*
 * Computes the points of circles, arcs, pies, stars and turned gradients, and records them as
 * vertex arrays with draws through Graphics. Arc spreads the angles and polar turns them into
 * points, which recordCircle and recordArc collect and recordPoints records once for one or more
 * passes. The gradients go through recordTurned, which sets up a space of its own and restores the
 * caller's. GR_drawRingSegment draws straight into a GraphicsState instead.
 */
#include "libvisout/src/oxu/shapes.h"

#include <cmath>
#include <initializer_list>

#include "libvisout/src/oxu/graphics.h"
#include "libvisout/src/oxu/raster/vertices.h"

namespace mv {
namespace {

constexpr s32 MAX_SEGMENTS = 64;
constexpr float RADIANS_PER_DEGREE = 0.017453292f;

FloatPoint polar(FloatPoint centre, float radius, float degrees) {
    const float a = degrees * RADIANS_PER_DEGREE;
    return {centre.x + radius * std::cos(a), centre.y + radius * std::sin(a)};
}

// The angles of a round shape's points, of which an arc has one more than segments.
struct Arc {
    Arc(s32 n, float start, float end) : segments(clamp(n, 0, MAX_SEGMENTS)), start(start), end(end) {}
    float angle(s32 i) const {
        // The last point takes `end` itself, free of rounding, and so nothing is divided when
        // there are no segments. Four segments from 0 to 90 give 0, 22.5, 45, 67.5 and 90.
        return i == segments ? end : start + float(i) * (end - start) / float(segments);
    }

    s32 segments;
    float start, end;
};

struct Pass {
    Colour colour;
    s32 primitive;
};

void recordPoints(const FloatPoint* points, s32 count, std::initializer_list<Pass> passes) {
    for (const Pass& pass : passes) {
        Graphics::setColour(pass.colour);
        // The passes share one array, so it is set with the first; a later pass is drawn over the
        // earlier ones.
        if (&pass == passes.begin()) Graphics::vertexData(VERTEX_PLAIN, u32(count), points);
        Graphics::draw(pass.primitive, 0, count);
    }
}

void recordCircle(FloatPoint centre, s32 n, float radius, std::initializer_list<Pass> passes) {
    const Arc arc(n, 0, 360);
    if (!arc.segments) return;
    FloatPoint points[MAX_SEGMENTS];
    // The point at 360 is left out, being the one at 0; the primitives close the shape themselves.
    for (s32 i = 0; i < arc.segments; ++i) {
        const FloatPoint p = polar({0, 0}, radius, arc.angle(i));
        // With x and y exchanged, four segments give (0, r), (r, 0), (0, -r) and (-r, 0) around
        // the centre.
        points[i] = {centre.x + p.y, centre.y + p.x};  // circles go from y towards x
    }
    recordPoints(points, arc.segments, passes);
}

void recordArc(FloatPoint centre, const Arc& arc, float radius, bool from_centre, Pass pass) {
    if (!arc.segments) return;
    // Room for the centre and for the one point that an arc has beyond its segments.
    FloatPoint points[MAX_SEGMENTS + 2];
    s32 count = 0;
    if (from_centre) points[count++] = centre;
    for (s32 i = 0; i <= arc.segments; ++i) points[count++] = polar(centre, radius, arc.angle(i));
    recordPoints(points, count, {pass});
}

// Half the side of a square that still covers the square -1..1 when it is turned.
float coveringSize(float angle) {
    // This equals cos + sin of the wrapped angle: 1 at 0, 1.414 at 45 and 1 again at 90. Wrapping
    // to a quarter turn is enough, as a square looks the same after each.
    return 1.4142135f * std::cos((45 - wrapFloat(angle, 0, 90)) * RADIANS_PER_DEGREE);
}

void recordTurned(const Rect& r, float angle, s32 primitive, std::initializer_list<ColouredVertex> vertices) {
    Graphics::pushViewport();
    Graphics::pushCoordSpace();
    Graphics::pushTransform();
    // The turned square overhangs the rectangle, at 45 degrees with corners 2 from the middle, so
    // the clip has to cut it back. Each push here needs its pop below.
    Graphics::pushChildClipRect(r);
    Graphics::setViewport(r);
    Graphics::setCoordSpace(-1, 1, -1, 1);
    Graphics::rotate(angle);
    Graphics::vertexData(VERTEX_COLOURED, u32(vertices.size()), vertices.begin());
    Graphics::draw(primitive, 0, s32(vertices.size()));
    Graphics::popTransform();
    Graphics::popCoordSpace();
    Graphics::popViewport();
    Graphics::popClipRect();
}

}  // namespace

// Needs low < high. In 0..360, 370 becomes 10 and 720 becomes 360, since whole multiples from
// above end on `high`. A value below is mirrored, wrapped and mirrored back: -10 becomes 350, and
// -360 ends on `low`. The mirrored value is above its range, so the call nests once.
float wrapFloat(float value, float low, float high) {
    if (value < low) return -wrapFloat(-value, -high, -low);
    if (value <= high) return value;
    const float rest = std::fmod(value - high, high - low);
    return rest == 0 ? high : low + rest;
}

void gradientQuad(const Rect& r, Colour first, Colour last, float angle) {
    const float k = coveringSize(angle);
    recordTurned(r, angle, PRIMITIVE_QUADS,
                 {{{k, k}, first}, {{k, -k}, first}, {{-k, -k}, last}, {{-k, k}, last}});
}

void gradientQuad3(const Rect& r, Colour first, Colour middle, Colour last, float angle) {
    const float k = coveringSize(angle);
    // Each pair shares one x, and the middle pair at x = 0 belongs to both quads, so the colours
    // meet there without a seam.
    recordTurned(r, angle, PRIMITIVE_QUAD_STRIP,
                 {{{k, -k}, first},
                  {{k, k}, first},
                  {{0, -k}, middle},
                  {{0, k}, middle},
                  {{-k, -k}, last},
                  {{-k, k}, last}});
}

void circleOutline(FloatPoint centre, s32 n, Colour c, float radius) {
    recordCircle(centre, n, radius, {{c, PRIMITIVE_LINE_LOOP}});
}
void circleFill(FloatPoint centre, s32 n, Colour c, float radius) {
    recordCircle(centre, n, radius, {{c, PRIMITIVE_POLYGON}});
}
void circleFillOutline(FloatPoint centre, s32 n, Colour fill, Colour outline, float radius) {
    // The outline comes second so that the fill does not cover its inner half.
    recordCircle(centre, n, radius, {{fill, PRIMITIVE_POLYGON}, {outline, PRIMITIVE_LINE_LOOP}});
}

void arcLine(FloatPoint centre, s32 n, Colour c, float radius, float start, float end) {
    recordArc(centre, {n, start, end}, radius, false, {c, PRIMITIVE_LINE_STRIP});
}
void pieOutline(FloatPoint centre, s32 n, Colour c, float radius, float start, float end) {
    recordArc(centre, {n, start, end}, radius, true, {c, PRIMITIVE_LINE_LOOP});
}
void pieFill(FloatPoint centre, s32 n, Colour c, float radius, float start, float end) {
    // A fan around the centre also fills pies of more than half a turn, which are not convex.
    recordArc(centre, {n, start, end}, radius, true, {c, PRIMITIVE_TRIANGLE_FAN});
}

void pieSweep(FloatPoint centre, s32 n, Colour at_end, Colour at_start, float radius, float start,
              float end) {
    const Arc arc(n, start, end);
    if (!arc.segments) return;
    const auto rim = [&](s32 i) {
        return ColouredVertex{polar(centre, radius, arc.angle(i)),
                              Colour::lerp(at_end, at_start, float(i) / float(arc.segments))};
    };
    // Separate triangles let the centre have a different colour in each, that of the segment's
    // first rim point. With a shared centre, one colour would run into the whole pie. Neighbours
    // compute their common rim point alike, so the rim has no steps.
    ColouredVertex vertices[3 * MAX_SEGMENTS];
    for (s32 i = 0; i < arc.segments; ++i) {
        vertices[3 * i + 1] = rim(i);
        vertices[3 * i + 2] = rim(i + 1);
        vertices[3 * i] = {centre, vertices[3 * i + 1].colour};
    }
    Graphics::vertexData(VERTEX_COLOURED, u32(3 * arc.segments), vertices);
    Graphics::draw(PRIMITIVE_TRIANGLES, 0, 3 * arc.segments);
}

void starFill(const void*, s32 n, Colour c, float notch_radius, float tip_radius) {
    const s32 tips = min(n, MAX_SEGMENTS);
    if (tips < 1) return;
    const auto angle = [tips](s32 k) { return float(k) * 180 / float(tips) - 90; };
    // Tips take the indices from 0 and notches those from `tips`. Adding `tips` before the
    // remainder lets i = -1 reach the last notch; the highest index is 127, which fits a byte.
    const auto notch = [tips](s32 i) { return u8(tips + (i + tips) % tips); };
    FloatPoint points[2 * MAX_SEGMENTS];
    u8 indices[4 * MAX_SEGMENTS];
    // With five tips, tip 0 is at -90 degrees and notch 0 at -54. The first triangle is 9, 5, 0:
    // the notches on both sides, then the tip. Entries 15 to 19 list the notches 5 to 9 again, as
    // the polygon that fills the middle.
    for (s32 i = 0; i < tips; ++i) {
        points[i] = polar({0, 0}, tip_radius, angle(2 * i));
        points[notch(i)] = polar({0, 0}, notch_radius, angle(2 * i + 1));
        indices[3 * i] = notch(i - 1);
        indices[3 * i + 1] = indices[3 * tips + i] = notch(i);
        indices[3 * i + 2] = u8(i);
    }
    Graphics::setColour(c);
    Graphics::vertexData(VERTEX_PLAIN, u32(2 * tips), points);
    Graphics::indexData(INDEX_8, u32(4 * tips), indices);
    Graphics::drawIndexed(PRIMITIVE_TRIANGLES, 0, 3 * tips);
    Graphics::drawIndexed(PRIMITIVE_POLYGON, 3 * tips, tips);
}

void GR_drawRingSegment(GraphicsState* s, FloatPoint centre, s32 n, Colour c, float radius1, float radius2,
                        float start, float end) {
    const Arc arc(n, start, end);
    if (!arc.segments) return;
    FloatPoint points[2 * MAX_SEGMENTS + 2];
    // Inner and outer points alternate at the same angle, as a quad strip wants them: two segments
    // make three pairs and two quads.
    for (s32 i = 0; i <= arc.segments; ++i) {
        points[2 * i] = polar(centre, radius1, arc.angle(i));
        points[2 * i + 1] = polar(centre, radius2, arc.angle(i));
    }
    GR_setColour(s, c);
    GR_vertexData(s, VERTEX_PLAIN, points);
    GR_draw(s, PRIMITIVE_QUAD_STRIP, 0, 2 * arc.segments + 2);
    // The state holds a pointer to `points`, which ends with this call, so it must not stay there.
    GR_vertexData(s, VERTEX_PLAIN, nullptr);
}

}  // namespace mv
