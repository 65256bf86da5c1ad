#include "lib/util/geometry/matrix3x2.h"

#include <cmath>

#include "lib/util/number.h"
#include "zyk/kprintf.h"

namespace mv {

void Matrix3x2_multiply(Matrix3x2* out, const Matrix3x2& a, const Matrix3x2& b) {
    *out = {a.m0 * b.m0 + a.m1 * b.m3, a.m0 * b.m1 + a.m1 * b.m4, a.m0 * b.m2 + a.m1 * b.m5 + a.m2,
            a.m3 * b.m0 + a.m4 * b.m3, a.m3 * b.m1 + a.m4 * b.m4, a.m3 * b.m2 + a.m4 * b.m5 + a.m5};
}

FloatPoint Matrix3x2_apply(const Matrix3x2& m, FloatPoint p) {
    return {m.m0 * p.x + m.m1 * p.y + m.m2, m.m3 * p.x + m.m4 * p.y + m.m5};
}

void Matrix3x2_scale(Matrix3x2* out, float s) { *out = {s, 0, 0, 0, s, 0}; }

void Matrix3x2_translate(Matrix3x2* out, float tx, float ty) { *out = {1, 0, tx, 0, 1, ty}; }

void Matrix3x2_rotate(Matrix3x2* out, float degrees) {
    const double a = degrees * 0.017453292f;
    const float c = float(cos(a)), s = float(sin(a));
    *out = {c, -s, 0, s, c, 0};
}

void Matrix3x2_from_rect(Matrix3x2* out, const Rect& r) {
    *out = {float(r.w), 0, float(r.x), 0, float(r.h), float(r.y)};
}

void Matrix3x2_map_range(Matrix3x2* out, float x0, float x1, float y0, float y1) {
    const float w = x1 - x0, h = y1 - y0;
    *out = {1 / w, 0, -x0 / w, 0, 1 / h, -y0 / h};
}

void Matrix3x2_print(const Matrix3x2& m) {
    kprintf("Matrix3x2 [%.3f %.3f %.3f][%.3f %.3f %.3f]\n", m.m0, m.m1, m.m2, m.m3, m.m4, m.m5);
}

void points_bounds(FloatBounds* box, const FloatPoint* points, int count) {
    if (count <= 0) return;
    *box = {points->x, points->x, points->y, points->y};
    points_bounds_extend(box, points + 1, count - 1);
}

void points_bounds_extend(FloatBounds* box, const FloatPoint* points, int count) {
    for (const FloatPoint* p = points; p < points + count; ++p) {
        box->min_x = min(box->min_x, p->x);
        box->max_x = max(box->max_x, p->x);
        box->min_y = min(box->min_y, p->y);
        box->max_y = max(box->max_y, p->y);
    }
}

}  // namespace mv
