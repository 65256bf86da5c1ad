/*
 * Answers how far a point is from a digit's stroke. stroke() turns the digit's pieces into a chain
 * of points, Distances measures a grid of points against each line of that chain, and
 * digit_distance interpolates between the four grid points around the place asked for. A digit's
 * grid is built when it is first needed and then kept.
 */
#include "board/fpga/scalers/digit_shapes.h"

#include <algorithm>
#include <cmath>
#include <complex>
#include <numbers>
#include <vector>

namespace board {
namespace {

using Point = std::complex<float>;

// A point, or an arc round it between two angles, which count degrees clockwise from three o'clock.
struct Piece {
    // With radius 0 and equal angles a piece is a single point. Lines join one piece to the next,
    // so the last point of the 0 closes its left side.
    float x, y, radius = 0, from = 0, to = 0;
};

// The pen stays down from a digit's first piece to its last.
std::vector<Point> stroke(unsigned digit) {
    // clang-format off
    const std::vector<Piece> digits[] = {
        {{45, 45, 45, 180, 360}, {45, 115, 45, 0, 180}, {0, 45}},
        {{16, 30}, {56, 0}, {56, 160}},
        {{45, 42, 42, 195, 400}, {3, 160}, {88, 160}},
        {{44, 37, 37, 205, 450}, {36, 74}, {45, 117, 43, 270, 518}},
        {{70, 160}, {70, 0}, {66, 0}, {0, 116}, {90, 116}},
        {{80, 0}, {18, 0}, {42, 112, 48, 230, 505}},
        {{60, 0}, {45, 115, 45, 211, -149}},
        {{2, 0}, {88, 0}, {28, 160}},
        {{45, 37, 37, 90, 450}, {45, 117, 43, 270, 630}},
        {{30, 160}, {45, 45, 45, 31, -329}},
    };
    // clang-format on
    constexpr float DEGREE = std::numbers::pi_v<float> / 180, CHORD_DEGREES = 8;
    std::vector<Point> points;
    for (const Piece& piece : digits[digit]) {
        // An arc of 180 degrees gets 22 chords and thus 23 points; a plain point gets no chord and
        // one pass of the loop.
        const int chords = int(std::abs(piece.to - piece.from) / CHORD_DEGREES);
        for (int n = 0; n <= chords; ++n) {
            // The steps are spread over the whole arc, so both of its ends are met. The max keeps
            // a plain point from dividing 0 by 0.
            const float angle = std::lerp(piece.from, piece.to, float(n) / std::max(chords, 1));
            points.push_back(Point(piece.x, piece.y) + std::polar(piece.radius, angle * DEGREE));
        }
    }
    return points;
}

// Distances are worked out once for the points of a grid; between those they are nearly linear.
constexpr float GRID = 2.5;
// The box and its margins give 130 / 2.5 + 1 = 53 columns and 200 / 2.5 + 1 = 81 rows.
constexpr int COLUMNS = (DIGIT_WIDTH + 2 * DIGIT_MARGIN) / GRID + 1;
constexpr int ROWS = (DIGIT_HEIGHT + 2 * DIGIT_MARGIN) / GRID + 1;

struct Distances {
    explicit Distances(unsigned digit) {
        // Starting at the margin caps the distances, as add_line can only lower them.
        std::fill_n(at, ROWS * COLUMNS, DIGIT_MARGIN);
        const std::vector<Point> points = stroke(digit);
        for (size_t n = 1; n < points.size(); ++n) add_line(points[n - 1], points[n]);
    }

    void add_line(Point a, Point b) {
        const float ax = a.real(), ay = a.imag(), dx = b.real() - ax, dy = b.imag() - ay;
        // Only grid points within the margin of the line's bounding box are visited, since farther
        // ones could not fall below the cap. Grid coordinates start a margin before the box, which
        // cancels the margin here and doubles it in `last`: an upright line at x = 45 covers
        // columns 18 to 34, or x from 25 to 65.
        const auto first = [](float p, float d) { return int(std::max(std::min(p, p + d), 0.f) / GRID); };
        const auto last = [](float p, float d) {
            return int((std::max(p, p + d) + 2 * DIGIT_MARGIN) / GRID);
        };
        for (int row = first(ay, dy); row <= std::min(last(ay, dy), ROWS - 1); ++row) {
            for (int column = first(ax, dx); column <= std::min(last(ax, dx), COLUMNS - 1); ++column) {
                const float x = column * GRID - DIGIT_MARGIN - ax, y = row * GRID - DIGIT_MARGIN - ay;
                // The clamp makes the nearest end count for points past the line. The small addend
                // avoids 0 / 0 when both ends are the same point.
                const float along = std::clamp((x * dx + y * dy) / (dx * dx + dy * dy + 1e-6f), 0.f, 1.f);
                float& nearest = at[row * COLUMNS + column];
                nearest = std::min(nearest, std::hypot(x - along * dx, y - along * dy));
            }
        }
    }

    float at[ROWS * COLUMNS];
};

}  // namespace

float digit_distance(unsigned digit, float x, float y) {
    const float u = (x + DIGIT_MARGIN) / GRID, v = (y + DIGIT_MARGIN) / GRID;
    // The last row and column are excluded because the interpolation also reads the next ones.
    if (u < 0 || v < 0 || u >= COLUMNS - 1 || v >= ROWS - 1) return DIGIT_MARGIN;
    static const Distances* known[10];
    if (!known[digit]) known[digit] = new Distances(digit);

    // For x = 1, u is 8.4: column 8, with four tenths of the way to column 9.
    const int column = int(u), row = int(v);
    const float* const corner = known[digit]->at + row * COLUMNS + column;
    const auto across = [part = u - column](const float* left) {
        return left[0] + (left[1] - left[0]) * part;
    };
    const float above = across(corner), below = across(corner + COLUMNS);
    return above + (below - above) * (v - row);
}

}  // namespace board
