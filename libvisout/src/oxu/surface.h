// A picture in memory: what is drawn into, a bitmap, a glyph. It owns nothing. Pixels are Colour words, or
// one byte of coverage each in a mask. The pitch counts bytes, except where a function says that it takes
// pixels.
#pragma once
#include "lib/util/geometry/rect.h"
#include "libvisout/src/oxu/colour.h"

namespace mv {

struct Point {
    s32 x, y;
    bool operator==(const Point&) const = default;
};

// Stops at the ends of the range: objects from outside may lie anywhere.
constexpr Point moved(Point p, s64 dx, s64 dy) {
    return {to_integer<s32>(p.x + dx), to_integer<s32>(p.y + dy)};
}

struct Size {
    s32 w, h;
    bool operator==(const Size&) const = default;
};

// A rectangle worked out from others, whose sums need not fit 32 bits.
struct Area {
    s64 x, y, w, h;

    constexpr Area(s64 x, s64 y, s64 w, s64 h) : x(x), y(y), w(w), h(h) {}
    constexpr Area(const Rect& r) : Area(r.x, r.y, r.w, r.h) {}
};

struct surface_t {
    s32 width, height, pitch;
    void* pixels;
};

}  // namespace mv
