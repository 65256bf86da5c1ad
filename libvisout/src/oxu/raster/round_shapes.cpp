#include "libvisout/src/oxu/raster/round_shapes.h"

#include <cmath>
#include <initializer_list>

#include "libvisout/src/oxu/raster/coverage.h"
#include "libvisout/src/oxu/raster/rects.h"

namespace mv {
namespace {

constexpr s64 MAX_RADIUS = s64(1) << 31;  // its square fits with room to spare
// One colour blended again and again: the alpha settles within 128 times, then the channels within 255.
constexpr s64 BLENDS_THAT_COUNT = 128 + 256;

s64 rootRoundedUp(s64 v) {
    if (v <= 0) return 0;
    s64 root = s64(std::sqrt(double(v)));
    while (root * root < v) ++root;
    return root;
}

// The columns that a circle covers beside its centre in the row at this distance, to the nearest.
s64 covered(s64 radius, s64 distance) {
    if (distance >= radius) return 0;
    const s64 square = radius * radius - distance * distance, root = rootRoundedUp(square);
    return root * root - root < square ? root : root - 1;
}

// The midpoint walk along an eighth of a circle, from (radius, 0) with y growing until it has reached x. Any
// step is known without the ones before it.
class Octant {
  public:
    explicit Octant(s64 radius) : _radius(radius), _steps(s64(double(radius) * M_SQRT1_2)) {
        while (2 * _steps * _steps + _steps < radius * radius) ++_steps;
    }
    s64 steps() const { return _steps; }
    s64 x(s64 y) const { return max(covered(_radius, y), y - 1); }
    // The steps at this x. There are none, first > last, at an x that the walk doesn't reach.
    s64 first(s64 at) const { return rootRoundedUp(_radius * _radius - at * at - at); }
    s64 last(s64 at) const {
        const s64 end = x(_steps);
        return at < end ? -1 : at == end ? _steps : first(at - 1) - 1;
    }

  private:
    s64 _radius, _steps;
};

// Calls row(y, distance) for the visible ones of the rows `nearest` to `farthest` from a centre, on one side
// of it.
enum Side : s64 { ABOVE = -1, BELOW = 1 };
template <class F>
void forEachRow(const GraphicsState* s, s64 centre, Side side, s64 nearest, s64 farthest, F row) {
    const s64 top = s64(s->clip_rect.y) - s->offset.y, bottom = top + s->clip_rect.h - 1;
    const s64 from = side == BELOW ? top - centre : centre - bottom, to = from + s->clip_rect.h - 1;
    for (s64 distance = max(nearest, from); distance <= min(farthest, to); ++distance)
        row(centre + side * distance, distance);
}

s32 fittingRadius(const Rect& r, s32 radius) { return max(0, min(radius, min(r.w, r.h) / 2)); }

}  // namespace

void GR_fillRoundRect(GraphicsState* s, const Rect& rect, s32 radius, s32 sections, Colour c) {
    const Area a = rect;
    const s64 r = fittingRadius(rect, radius);
    const Octant walk(r);
    const auto row = [&](s64 y, s64 distance) {
        const s64 x = covered(r, distance), inset = r - (x > distance ? x : walk.first(distance));
        GR_horzLine(s, a.x + inset, y, a.w - 2 * inset, c);
    };
    if (sections & ROUND_TOP) forEachRow(s, a.y + r, ABOVE, 1, r, row);
    if (sections & ROUND_BOTTOM) forEachRow(s, a.y + a.h - 1 - r, BELOW, 1, r, row);
    if (sections & ROUND_MIDDLE) GR_fillRectClipped(s, {a.x, a.y + r, a.w, a.h - 2 * r}, c);
}

void GR_drawRoundRect(GraphicsState* s, const Rect& rect, s32 radius, s32 thickness, Colour c) {
    if (thickness <= 0) return;
    const s32 size = fittingRadius(rect, radius);
    const s64 r = size, t = thickness;
    if (2 * t >= min(rect.w, rect.h)) return GR_fillRoundRect(s, rect, size, ROUND_ALL, c);
    const auto [x, y, w, h] = Area(rect);
    GR_fillRoundCorner(s, x, y, size, thickness, CORNER_TOP_LEFT, c);
    GR_fillRoundCorner(s, x + w - r, y, size, thickness, CORNER_TOP_RIGHT, c);
    GR_fillRoundCorner(s, x, y + h - r, size, thickness, CORNER_BOTTOM_LEFT, c);
    GR_fillRoundCorner(s, x + w - r, y + h - r, size, thickness, CORNER_BOTTOM_RIGHT, c);
    GR_fillRectClipped(s, {x, y + r, t, h - 2 * r}, c);
    GR_fillRectClipped(s, {x + w - t, y + r, t, h - 2 * r}, c);
    const auto bands = [&](s64 inset, s64 from, s64 to) {  // at the top and the bottom
        GR_fillRectClipped(s, {x + inset, y + from, w - 2 * inset, to - from}, c);
        GR_fillRectClipped(s, {x + inset, y + h - to, w - 2 * inset, to - from}, c);
    };
    bands(r, 0, min(r, t));
    bands(t, r, t);  // between the sides, which begin below the corners
}

void GR_fillRoundCorner(GraphicsState* s, s64 x, s64 y, s32 size, s32 thickness, s32 quadrant, Colour c) {
    if (thickness <= 0) return;
    const bool left = quadrant == CORNER_TOP_LEFT || quadrant == CORNER_BOTTOM_LEFT;
    const bool top = quadrant == CORNER_TOP_LEFT || quadrant == CORNER_TOP_RIGHT;
    forEachRow(s, top ? y + size : y - 1, top ? ABOVE : BELOW, 1, size, [&](s64 row, s64 distance) {
        const s64 outer = covered(size, distance), inner = covered(s64(size) - thickness, distance);
        GR_horzLine(s, left ? x + size - outer : x + inner, row, outer - inner, c);
    });
}

void GR_drawCircle(GraphicsState* s, Point centre, s32 radius, Colour c) {
    if (radius < 0) return;
    const Octant walk(radius);
    const auto row = [&](s64 y, s64 distance) {
        const auto plot = [&](s64 from, s64 to) {
            GR_storeRect(s, {centre.x + from, y, to - from + 1, 1}, c);
            GR_storeRect(s, {centre.x - to, y, to - from + 1, 1}, c);
        };
        if (distance <= walk.steps()) plot(walk.x(distance), walk.x(distance));
        plot(walk.first(distance), walk.last(distance));
    };
    for (const Side side : {ABOVE, BELOW}) forEachRow(s, centre.y, side, 0, radius, row);
}

void GR_fillCircle(GraphicsState* s, Point centre, s32 radius, Colour c) {
    if (radius < 0) return;
    if (s->anti_alias_mode != ANTI_ALIAS_NONE)
        return GR_fillCircleAA(s, 2 * (s64(centre.x) + s->offset.x), 2 * (s64(centre.y) + s->offset.y),
                               2 * s64(radius), c);
    const auto span = [&](s64 y, s64 half) { GR_horzLine(s, centre.x - half, y, 2 * half + 1, c); };
    const Octant walk(radius);
    const auto row = [&](s64 y, s64 distance) {
        if (distance > 0 && distance <= walk.steps()) span(y, walk.x(distance));
        const s64 last = walk.last(distance), first = max(walk.first(distance), last - BLENDS_THAT_COUNT);
        for (s64 step = max<s64>(first, 1); step <= last; ++step) span(y, step);
    };
    span(centre.y, radius);
    for (const Side side : {ABOVE, BELOW}) forEachRow(s, centre.y, side, 0, radius, row);
}

void GR_fillCircleAA(GraphicsState* s, s64 cx, s64 cy, s64 radius, Colour c) {
    const s64 r = min(radius, MAX_RADIUS);
    const Rect& clip = s->clip_rect;
    const s64 left = 2 * s64(clip.x), right = left + 2 * s64(clip.w);
    const s64 top = 2 * s64(clip.y), bottom = top + 2 * s64(clip.h);
    const s64 x_min = max(cx - r, left), x_max = min(cx + r, right - 1);
    const s64 y_min = max(cy - r, top), y_max = min(cy + r, bottom - 1);
    if (x_min > x_max || y_min > y_max) return;

    const Octant walk(r);
    for (s64 y = y_min; y <= y_max; ++y) {
        const s64 distance = abs(y - cy);
        const s64 half = distance <= walk.steps() ? walk.x(distance) : walk.last(distance);
        // It is half a pixel shorter, unless the walk ends on it.
        const bool centre_row = distance == 0 && r != 1;
        s->edge_table[y] = {s32(clamp(cx - half, left, right)),
                            s32(clamp(cx + half + !centre_row, left, right))};
    }
    const auto fill = s->alpha_blend_mode == BLEND_COMPOSITE ? aaSpansBlendKeep : aaSpansBlend;
    fill(s, {s32(x_min), s32(x_max), s32(y_min), s32(y_max)}, c);
}

}  // namespace mv
