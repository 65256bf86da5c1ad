/*
 * Decides whether a picture shows an input by probing it instead of comparing every pixel. Probes
 * turns a rectangle and a part of the input into probe places in the picture and, for each, three
 * places in the input per direction. The test card is rendered at just those input places, and a
 * probe passes if its colour lies within the range of its nine card pixels or if the card's moving
 * part is near. The pixel counts serve to find fault pixels first, and can be used alone.
 */
#include "tests/support/video/shown_input.h"

#include <algorithm>
#include <cstring>

namespace mv {
namespace {

using board::Picture;
using board::Rgb;

// A grid of probes is laid over the rectangle. Each must lie within the colours of the card around its place.
constexpr int PROBES = 29, AROUND = 3;  // in each direction
constexpr int TOLERANCE = 2;            // levels

struct Probes {
    Probes(int first, int size, double part_first, double part_size, double slack, int input_size) {
        // The slack is widened by the share of the input that one shown pixel covers. With the
        // whole of a 1920 wide input shown 640 wide and a slack of 0.01, that is 0.01 + 1/640, or
        // 22 input pixels.
        const double reach = slack + part_size / size;
        for (int probe = 0; probe < PROBES; ++probe) {
            // The middle of one of 29 equal strips, so n stays below size. For size 640 the first
            // probe is at 11; in an input 1920 wide its places are 12, 34 and 56.
            const int n = (2 * probe + 1) * size / (2 * PROBES);
            shown.push_back(first + n);
            const double place = part_first + (n + 0.5) / size * part_size;
            for (const double near : {place - reach, place, place + reach})
                input.push_back(std::clamp(int(near * input_size), 0, std::max(input_size - 1, 0)));
        }
    }
    std::vector<int> shown, input;
};

// The card here is the sampled one, with three columns and three lines for each probe; left and
// top are the probe's first column and line in it.
bool is_among(Rgb pixel, const Picture& card, int left, int top) {
    for (const auto channel : {&Rgb::r, &Rgb::g, &Rgb::b}) {
        int low = 255, high = 0;
        for (int n = 0; n < AROUND * AROUND; ++n) {
            const int level = card.at(left + n % AROUND, top + n / AROUND).*channel;
            low = std::min(low, level);
            high = std::max(high, level);
        }
        if (pixel.*channel < low - TOLERANCE || pixel.*channel > high + TOLERANCE) return false;
    }
    return true;
}

// The ring is narrow, so it may pass between the places around a probe.
bool moves_near(const board::InputFrame& frame, const int* columns, const int* lines) {
    // Looks at 5 x 5 places from the first to the last of the probe's three: for 12 and 56 these
    // are 12, 23, 34, 45 and 56.
    constexpr int STEPS = 4;
    const auto between = [](const int* p, int n) { return p[0] + (p[AROUND - 1] - p[0]) * n / STEPS; };
    for (int y = 0; y <= STEPS; ++y)
        for (int x = 0; x <= STEPS; ++x)
            if (board::test_card_moves_at(frame, between(columns, x), between(lines, y))) return true;
    return false;
}

Rect whole(const Picture& picture) { return {0, 0, s32(picture.width), s32(picture.height)}; }

}  // namespace

testing::AssertionResult shows_input(const Picture& picture, const Rect& where, unsigned input,
                                     const InputPart& part) {
    if (where.w <= 0 || where.h <= 0 || !rect_contains(where, whole(picture)))
        return testing::AssertionFailure() << "the picture has " << picture.width << " x " << picture.height;
    if (const unsigned faults = count_pixels(picture, where, board::FAULT_COLOUR))
        return testing::AssertionFailure() << faults << " pixels are magenta";

    const board::InputFrame frame{input, board::input_signal(input).format};
    const Probes across(where.x, where.w, part.left, part.width, part.slack, frame.width());
    const Probes down(where.y, where.h, part.top, part.height, part.slack, frame.height());
    const Picture card = board::test_card(frame, across.input, down.input);
    int wrong = 0;
    for (int y = 0; y < PROBES; ++y)
        for (int x = 0; x < PROBES; ++x)
            wrong += !is_among(picture.at(across.shown[x], down.shown[y]), card, x * AROUND, y * AROUND) &&
                     !moves_near(frame, &across.input[x * AROUND], &down.input[y * AROUND]);
    // Of the 841 probes up to 8 may be wrong.
    if (wrong <= PROBES * PROBES / 100) return testing::AssertionSuccess();
    return testing::AssertionFailure()
           << wrong << " of " << PROBES * PROBES << " probes differ from input " << input;
}

testing::AssertionResult shows_input(const Picture& picture, unsigned input, const InputPart& part) {
    return shows_input(picture, whole(picture), input, part);
}

// Tests are not optimised, so the library passes over the lines that lack the colour.
unsigned count_pixels(const Picture& picture, const Rect& where, Rgb colour) {
    unsigned count = 0;
    for (int y = where.y; y < where.y + where.h; ++y) {
        const auto* const line = &picture.at(where.x, y);
        // A match may begin in the middle of a pixel, so it only tells that the line is worth
        // counting.
        if (!memmem(line, where.w * sizeof(Rgb), &colour, sizeof colour)) continue;
        count += std::count(line, line + where.w, colour);
    }
    return count;
}

unsigned count_pixels(const Picture& picture, Rgb colour) {
    // An empty picture has no first pixel whose address could be taken.
    return picture.empty() ? 0 : count_pixels(picture, whole(picture), colour);
}

std::string pnm(const Picture& p) {
    // Takes three bytes per pixel straight from memory, which holds only while Rgb is three bytes
    // without padding.
    return "P6\n" + std::to_string(p.width) + " " + std::to_string(p.height) + "\n255\n" +
           std::string(reinterpret_cast<const char*>(p.pixels.data()), p.pixels.size() * 3);
}

}  // namespace mv
