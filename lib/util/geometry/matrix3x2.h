// Affine transforms of the plane, and bounding boxes of points.
#pragma once
#include "lib/util/geometry/rect.h"

namespace mv {

struct FloatPoint {
    float x, y;
};

// (x, y) becomes (m0 x + m1 y + m2, m3 x + m4 y + m5).
struct Matrix3x2 {
    float m0, m1, m2;
    float m3, m4, m5;
};

constexpr Matrix3x2 Matrix3x2_identity = {1, 0, 0, 0, 1, 0};

void Matrix3x2_multiply(Matrix3x2* out, const Matrix3x2& a, const Matrix3x2& b);  // b applies first
FloatPoint Matrix3x2_apply(const Matrix3x2& m, FloatPoint p);
void Matrix3x2_scale(Matrix3x2* out, float s);
void Matrix3x2_translate(Matrix3x2* out, float tx, float ty);
void Matrix3x2_rotate(Matrix3x2* out, float degrees);
void Matrix3x2_from_rect(Matrix3x2* out, const Rect& r);  // the unit square onto r
// x0..x1 and y0..y1 onto 0..1; neither may be empty.
void Matrix3x2_map_range(Matrix3x2* out, float x0, float x1, float y0, float y1);
void Matrix3x2_print(const Matrix3x2& m);

struct FloatBounds {
    float min_x, max_x, min_y, max_y;
};

void points_bounds(FloatBounds* box, const FloatPoint* points, int count);
void points_bounds_extend(FloatBounds* box, const FloatPoint* points, int count);

}  // namespace mv
