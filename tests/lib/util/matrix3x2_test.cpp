/*
 * Checks how 3x2 matrices are combined and applied to points, and how the bounds of points are
 * gathered. Expected points are compared with a small tolerance because rotation works on rounded
 * floats.
 */
#include "lib/util/geometry/matrix3x2.h"

#include <gtest/gtest.h>

namespace mv {
namespace {

void expect_maps(const Matrix3x2& m, FloatPoint from, FloatPoint to) {
    const FloatPoint p = Matrix3x2_apply(m, from);
    EXPECT_NEAR(p.x, to.x, 1e-5);
    EXPECT_NEAR(p.y, to.y, 1e-5);
}

TEST(Matrix3x2, ProductsApplyTheSecondFactorFirst) {
    Matrix3x2 m, step;
    Matrix3x2_translate(&m, 10, 20);
    Matrix3x2_rotate(&step, 90);
    Matrix3x2_multiply(&m, m, step);
    Matrix3x2_scale(&step, 2);
    Matrix3x2_multiply(&m, m, step);
    // From the last factor back: scaling makes (6, 2), the rotation (-2, 6) and the translation
    // (8, 26).
    expect_maps(m, {3, 1}, {8, 26});
}

TEST(Matrix3x2, ARangeMapsOntoARectangle) {
    Matrix3x2 m, range;
    Matrix3x2_from_rect(&m, {100, 50, 200, 80});
    // The range maps to the unit square, which from_rect stretches over x, y, width and height:
    // (0, 1) becomes (0.5, 0.75), then (100 + 100, 50 + 60).
    Matrix3x2_map_range(&range, -1, 1, 4, 0);  // its y axis points up
    Matrix3x2_multiply(&m, m, range);
    expect_maps(m, {-1, 4}, {100, 50});
    expect_maps(m, {0, 1}, {200, 110});
}

TEST(Matrix3x2, BoundsOfPoints) {
    const FloatPoint points[] = {{1, 2}, {-1, 5}, {0, -3}};
    FloatBounds box = {7, 7, 7, 7};
    // No points leave the box as it was; the next call replaces its 7s, while extend keeps what is
    // there.
    points_bounds(&box, points, 0);
    EXPECT_EQ(box.max_y, 7);
    points_bounds(&box, points, 2);
    points_bounds_extend(&box, points + 2, 1);
    EXPECT_EQ(box.min_x, -1);
    EXPECT_EQ(box.max_x, 1);
    EXPECT_EQ(box.min_y, -3);
    EXPECT_EQ(box.max_y, 5);
}

}  // namespace
}  // namespace mv
