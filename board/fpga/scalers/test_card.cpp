// Places count from the middle of a card that is 1080 high, whatever its number of lines. Nothing on it is
// thin and its curves have soft edges, because the scalers take the nearest pixel.
#include "board/fpga/scalers/test_card.h"

#include <algorithm>
#include <cmath>
#include <numbers>
#include <numeric>

#include "board/fpga/scalers/digit_shapes.h"

namespace board {
namespace {

constexpr float TURN = 2 * std::numbers::pi_v<float>;
// Lengths are in units of the card, not in pixels of the frame, so shapes keep their proportions
// in every format.
constexpr float HEIGHT = 1080, TILE = 120, SOFT_EDGE = 5;
constexpr float DISC = 400, RING = 364, RING_HALF_WIDTH = 13;  // radii
constexpr float NUMBER_SCALE = 2, DIGIT_PITCH = 132, HALF_STROKE = 12.5f;
constexpr float CHIPS_HALF_HEIGHT = TILE / 2;
constexpr unsigned SECONDS_A_TURN = 6;

bool is_standard_definition(const SignalFormat& format) { return format.rate_code == 0; }

// With a height of 1080 these widths make the card 4:3 or 16:9.
float card_width(const InputFrame& frame) { return is_standard_definition(*frame.format) ? 1440 : 1920; }
// Takes the middle of the pixel: with 1920 columns, column 0 is at -959.5 and column 1919 at
// 959.5.
float x_of(const InputFrame& frame, int column) {
    return ((column + 0.5f) / frame.width() - 0.5f) * card_width(frame);
}
float y_of(const InputFrame& frame, int line) { return ((line + 0.5f) / frame.height() - 0.5f) * HEIGHT; }

// ---- Colours

struct Colour {
    float r, g, b;  // 0 to 255
};

Colour mix(Colour a, Colour b, float part) {
    return {a.r + (b.r - a.r) * part, a.g + (b.g - a.g) * part, a.b + (b.b - a.b) * part};
}

// Colours of one lightness look equally light (Oklab). The hue is in degrees.
Colour shade(float lightness, float chroma, float hue) {
    // Hue and chroma are turned into the two colour axes, then into cone responses, whose cubes
    // are mixed into linear red, green and blue. With a chroma of 0 the result is a grey.
    const float a = chroma * std::cos(hue * TURN / 360), b = chroma * std::sin(hue * TURN / 360);
    const float l = std::pow(lightness + 0.3963f * a + 0.2158f * b, 3.f);
    const float m = std::pow(lightness - 0.1056f * a - 0.0639f * b, 3.f);
    const float s = std::pow(lightness - 0.0895f * a - 1.2915f * b, 3.f);
    // Strong colours can fall outside the range of RGB. They are clamped before the power, which
    // has no real result for a negative number.
    const auto coded = [](float linear) { return 255 * std::pow(std::clamp(linear, 0.f, 1.f), 1 / 2.2f); };
    return {coded(4.0767f * l - 3.3077f * m + 0.2310f * s), coded(-1.2684f * l + 2.6098f * m - 0.3413f * s),
            coded(-0.0042f * l - 0.7034f * m + 1.7076f * s)};
}

// From red over green to violet, which keeps clear of magenta. Neighbouring inputs lie far apart.
float hue_of(unsigned input) {
    // The stride spreads neighbouring inputs over the range. Inputs get different hues as long as
    // 13 and INPUT_SIGNALS have no common factor.
    constexpr float FIRST = 15, LAST = 295;
    constexpr unsigned BLUE = 30, STRIDE = 13;
    return std::lerp(FIRST, LAST, float((BLUE + input * STRIDE) % INPUT_SIGNALS) / (INPUT_SIGNALS - 1));
}

// How much of a pixel a shape covers whose edge is that far away; inside, distances are negative.
float cover(float distance) { return std::clamp(0.5f - distance / SOFT_EDGE, 0.f, 1.f); }

// ---- The card

class Painter {
  public:
    // What depends only on the column is worked out once here and used again for each line. The
    // frame must have a format, which the members below and x_of dereference.
    Painter(const InputFrame& frame, std::span<const int> columns)
        : _frame(frame), _hue(hue_of(frame.input)) {
        _columns.reserve(columns.size());
        for (const int column : columns) {
            const float x = x_of(frame, column), across = x / card_width(frame) + 0.5f;
            _columns.push_back({x, across, odd_tile(x), chip(x)});
        }
    }

    // Writes one pixel for each column given to the constructor, so the caller must have room for
    // that many.
    void paint(int line, Rgb* pixel) const {
        const float y = y_of(_frame, line), down = y / HEIGHT + 0.5f;
        const Colour left = mix(_top_left, _bottom_left, down), right = mix(_top_right, _bottom_right, down);
        // The shift by half a tile centres a row of tiles on y = 0, so it spans -60 to 60, just
        // like the band of chips.
        const bool odd_row = odd_tile(y + TILE / 2), chips = std::abs(y) < CHIPS_HALF_HEIGHT;
        // Columns farther out than this cannot touch the disc and skip its costlier work. On lines
        // above or below the disc the maximum keeps the root at 0.
        const float half_chord = std::sqrt(std::max((DISC + SOFT_EDGE) * (DISC + SOFT_EDGE) - y * y, 0.f));
        const unsigned count = _frame.number % TEST_CARD_COUNTED_FRAMES;
        // Replaces the lowest bit of a colour by one bit of the frame count, so each pixel tells
        // which frame it is from. A count of 5 makes red and blue odd and green even.
        const auto counting = [count](float level, unsigned bit) {
            return uint8_t((int(level) & 0xFE) | (count >> bit & 1));
        };
        for (const Column& column : _columns) {
            Colour colour = mix(left, right, column.across);
            if (column.odd_tile != odd_row) colour = mix(colour, _light, 0.055f);
            if (chips) colour = mix(colour, column.chip, 0.85f);
            if (std::abs(column.x) < half_chord) colour = with_disc(colour, column.x, y);
            *pixel++ = {counting(colour.r, 0), counting(colour.g, 1), counting(colour.b, 2)};
        }
    }

  private:
    struct Column {
        float x, across;
        bool odd_tile;
        Colour chip;
    };

    // Rounding down matters left of and above the middle: -1 / 120 becomes -1, an odd tile,
    // whereas plain truncation would give 0 and join two tiles into one.
    static bool odd_tile(float place) { return int(std::floor(place / TILE)) & 1; }

    // A band behind the disc: colour bars to the left of it, steps of grey to the right.
    Colour chip(float x) const {
        static const Colour bars[] = {shade(.86f, .13f, 95), shade(.78f, .10f, 205), shade(.72f, .14f, 148),
                                      shade(.62f, .16f, 28), shade(.42f, .15f, 265)};
        static const Colour greys[] = {shade(.92f, 0, 0), shade(.76f, 0, 0), shade(.60f, 0, 0),
                                       shade(.44f, 0, 0), shade(.28f, 0, 0)};
        constexpr int CHIPS = 5;
        constexpr float INNER_END = 3 * TILE;
        // Runs from 0 at 360 from the middle to 1 at the card's edge. On a wide card x = 900 gives
        // 0.9, so n = 4 and the darkest grey; x = -900 gives the first bar. Places nearer the
        // middle are clamped to chip 0, and there the disc covers them.
        const float outwards = (std::abs(x) - INNER_END) / (card_width(_frame) / 2 - INNER_END);
        const int n = std::clamp(int(outwards * CHIPS), 0, CHIPS - 1);
        return x < 0 ? bars[CHIPS - 1 - n] : greys[n];
    }

    Colour with_disc(Colour behind, float x, float y) const {
        // Negative inside the ring, which reaches from radius 351 to 377.
        const float radius = std::sqrt(x * x + y * y), off_ring = std::abs(radius - RING) - RING_HALF_WIDTH;
        const Colour colour =
            mix(behind, mix(_disc_top, _disc_bottom, y / HEIGHT + 0.5f), cover(radius - DISC));
        // The number is not drawn in this zone, so it has to stay inside the ring. The ring's
        // cover is already 0 at its border, which leaves no seam.
        if (off_ring < SOFT_EDGE) return mix(colour, _light, cover(off_ring) * glow(x, y));
        return mix(colour, {250, 250, 250}, cover(off_number(x, y)));
    }

    // The light has a round head, and a tail that fades over most of the ring.
    float glow(float x, float y) const {
        constexpr float UNLIT = 0.14f;
        // Angles run clockwise from the top, in turns. Just behind the light ahead is near 1 and
        // just before it near 0. A quarter turn behind it is 0.75, whose cube of 0.42 gives a glow
        // of about 0.50.
        const float turns = _head - std::atan2(x, -y) / TURN, ahead = std::ceil(turns) - turns;
        const float head = cover(std::hypot(x - _head_x, y - _head_y) - RING_HALF_WIDTH);
        return UNLIT + (1 - UNLIT) * std::max(ahead * ahead * ahead, head);
    }

    float off_number(float x, float y) const {
        // Input 11 shows as 12, with the 1 left of the middle and the 2 right of it. There is room
        // for two digits, so numbers must stay below 100.
        const unsigned number = _frame.input + 1, digit = number > 9 && x < 0 ? number / 10 : number % 10;
        const float middle = number > 9 ? std::copysign(DIGIT_PITCH / 2, x) : 0;
        // The digit is measured in its own units, half the size of those on the card, from its top
        // left corner. The distance is scaled back below so that cover gets card units.
        const float u = x / NUMBER_SCALE - middle + DIGIT_WIDTH / 2, v = y / NUMBER_SCALE + DIGIT_HEIGHT / 2;
        return (digit_distance(digit, u, v) - HALF_STROKE) * NUMBER_SCALE;
    }

    // The order of these members matters, because each initialiser uses earlier ones: the colours
    // need _hue and _lift, and the light needs _frames_a_turn and then _head.
    const InputFrame _frame;
    const float _hue;
    // Greatest at a hue of 95, half at 65 or 125, and 0 from 35 down and from 155 up.
    const float _lift = 0.08f * std::max(1 - std::abs(_hue - 95) / 60, 0.f);  // a dark yellow would be mud
    const Colour _top_left = shade(.64f + _lift, .105f + _lift / 3, _hue + 10);
    const Colour _top_right = shade(.54f + _lift, .105f + _lift / 4, _hue);
    const Colour _bottom_left = shade(.46f + _lift, .09f + _lift / 4, _hue);
    const Colour _bottom_right = shade(.34f + _lift, .07f + _lift / 4, _hue - 10);
    const Colour _disc_top = shade(.33f, .06f, _hue), _disc_bottom = shade(.22f, .04f, _hue);
    const Colour _light = shade(.90f, .08f, _hue);
    // At 60 fields a second a turn takes 360 frames, so frame 90 has the light at a quarter turn,
    // on the right.
    const unsigned _frames_a_turn = SECONDS_A_TURN * _frame.format->field_rate;
    const float _head = float(_frame.number % _frames_a_turn) / _frames_a_turn;  // in turns from the top
    const float _head_x = RING * std::sin(_head * TURN), _head_y = -RING * std::cos(_head * TURN);
    std::vector<Column> _columns;
};

}  // namespace

unsigned InputFrame::width() const {
    if (!format) return 0;
    // Standard definition sends brightness and colour in turn on one stream, two words to a pixel:
    // 1440 words make 720 pixels.
    return is_standard_definition(*format) ? format->active_words / 2 : format->active_words;
}

// 525 lines have two more in a field's picture than a receiver counts as active.
unsigned InputFrame::height() const {
    return format ? format->active_lines + (format->total_lines == 525 ? 2 : 0) : 0;
}

// The lists name the card's column and line for each pixel of the result. They may skip or repeat
// places, which is how a scaled picture is made without painting the whole card.
Picture test_card(const InputFrame& frame, std::span<const int> columns, std::span<const int> lines) {
    Picture picture(columns.size(), lines.size());
    // Has to come before the painter, which needs a format.
    if (!frame.format || picture.empty()) return picture;
    const Painter painter(frame, columns);
    for (unsigned y = 0; y < picture.height; ++y) {
        // A line repeated by enlargement is copied from the row above instead of being painted
        // again.
        if (y && lines[y] == lines[y - 1])
            std::copy_n(&picture.at(0, y - 1), picture.width, &picture.at(0, y));
        else
            painter.paint(lines[y], &picture.at(0, y));
    }
    return picture;
}

Picture test_card(const InputFrame& frame) {
    // One list of ascending numbers, long enough for the longer side, serves both directions.
    std::vector<int> all(std::max(frame.width(), frame.height()));
    std::iota(all.begin(), all.end(), 0);
    return test_card(frame, std::span(all).first(frame.width()), std::span(all).first(frame.height()));
}

// Tells whether a place lies in the zone that with_disc treats as ring, where the light goes
// round. The counting bits are left out of account, although they change everywhere.
bool test_card_moves_at(const InputFrame& frame, int column, int line) {
    return frame.format &&
           std::abs(std::hypot(x_of(frame, column), y_of(frame, line)) - RING) < RING_HALF_WIDTH + SOFT_EDGE;
}

}  // namespace board
