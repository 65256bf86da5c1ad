/*
 * Draws an analog clock, on a picture of a face if there is one and otherwise on a dial of lines
 * and numerals. setTime turns the time into angles, and a hand that moved has just the area it
 * left and the area it enters drawn again. A change of theme or of the numerals' font redraws the
 * whole clock. Drawing and invalidating build a hand from the same outline and length, and have to
 * stay in step, or traces of old hands remain on the screen.
 */
#include "layout/objects/analog_clock.h"

#include <cmath>
#include <numbers>
#include <utility>

#include "layout/objects/drawing.h"
#include "libvisout/src/text/text.h"
#include "zyk/kprintf.h"

namespace mv {

namespace {

constexpr float FRINGE = 1.5f;  // in pixels, of lines and hands
constexpr u16 NUMERAL_FONT = 0;

// Lengths count in radii of the square.
constexpr struct {
    Colour colour;
    float tailWidth, tipWidth, length;
} HANDS[AnalogClock::NUM_HANDS] = {
    {{56, 80, 56, A_MAX}, 0.084f, 0.048f, 0.6f},
    {{32, 32, 64, A_MAX}, 0.042f, 0.024f, 0.72f},
    {{255, 0, 0, A_MAX}, 0.028f, 0.016f, 0.9f},
};
// On a picture this replaces the last length in HANDS, by the kind of face.
constexpr float SECOND_HAND_ON_FACE[NUM_CLOCK_FACES] = {0.92f, 0.8f};

// Clockwise from 12 o'clock, with y down.
FloatPoint onDial(float radius, s32 degrees) {
    const float angle = float(degrees) * std::numbers::pi_v<float> / 180;
    return {radius * std::sin(angle), -radius * std::cos(angle)};
}

// Of a hand at 12 o'clock, with y up: a half circle below the centre, and one that ends at the tip.
using Outline = std::array<FloatPoint, 10>;
// The ten points run once round the hand, as a polygon needs. With half widths t and s they go
// from (-t, 0) through (0, -t) to (t, 0), then from (s, length - s) through (0, length) to (-s,
// length - s). The rounding of the tip is taken off the straight part, so an hour hand of 0.6 ends
// at exactly 0.6.
Outline outline(u32 hand, float length) {
    const float tail = HANDS[hand].tailWidth / 2, tip = HANDS[hand].tipWidth / 2;
    Outline points;
    for (s32 k = 0; k < 5; ++k) {
        const FloatPoint p = onDial(1, 90 + 45 * k);
        points[k] = {-tail * p.x, -tail * p.y};
        points[5 + k] = {tip * p.x, tip * p.y + length - tip};
    }
    return points;
}

void drawNumerals(const Rect& square) {
    const FontRef font = {NUMERAL_FONT, Text::fontSizeIndex(square.w / 8)};
    for (u32 hour = 1; hour <= 12; ++hour) {
        const u32 digits[] = {'1', '0' + hour % 10}, count = hour < 10 ? 1 : 2;
        // Text is taken from the end of the array: 7 uses only its last digit, while 12 uses both,
        // '1' and 12 % 10.
        const u32* const text = std::end(digits) - count;
        const FloatPoint p = onDial(0.6f * (float(square.w) * 0.5f), s32(hour) * 30);
        Size size;
        Text::measure(font, false, count, text, &size);
        // Centres the numeral on its point. In a square 96 wide the numerals lie 28.8 from the
        // centre, so the middle of the 3 comes 48 + 29 pixels from the left edge.
        const Point at = moved({square.x, square.y}, square.w / 2 + s32(p.x + 0.5f) - size.w / 2,
                               square.h / 2 + s32(p.y + 0.5f) - size.h / 2);
        Text::queueDraw(font, at, {64, 64, 64, A_MAX}, false, count, text);
    }
}

void drawVectorDial(const Rect& square) {
    FloatPoint ticks[2 * 60];
    for (s32 i = 0; i < 60; ++i) {
        ticks[2 * i] = onDial(0.95f, 6 * i);
        // Each fifth tick reaches further in, which marks the hours.
        ticks[2 * i + 1] = onDial(i % 5 ? 0.9f : 0.8f, 6 * i);
    }
    // With y down, as onDial counts; draw turns it over afterwards for the hands.
    Graphics::setCoordSpace(-1, 1, -1, 1);
    Graphics::setLineWidth(float(square.w) * 0.006f, FRINGE);
    Graphics::fillCircle2D({0, 0}, Colour::WHITE, 0.98f);
    Graphics::setColour(Colour::BLACK);
    Graphics::vertexData(VERTEX_PLAIN, std::size(ticks), ticks);
    Graphics::draw(PRIMITIVE_LINES, 0, std::size(ticks));
    drawNumerals(square);
}

void drawHand(const Outline& points, float angle, Colour colour) {
    Graphics::pushTransform();
    // Angles grow clockwise but the outline has y up, hence the minus. inPixels has to turn the
    // same way.
    Graphics::rotate(-angle);
    Graphics::setColour(colour);
    Graphics::vertexData(VERTEX_PLAIN, u32(points.size()), points.data());
    Graphics::draw(PRIMITIVE_POLYGON, 0, s32(points.size()));
    Graphics::popTransform();
}

// Where drawHand puts it.
Outline inPixels(Outline points, float angle, const Rect& square) {
    const float radius = float(square.w) / 2;
    Matrix3x2 turn;
    Matrix3x2_rotate(&turn, -angle);
    for (FloatPoint& p : points) {
        p = Matrix3x2_apply(turn, p);
        // Moves the centre to the middle of the square and turns y over. With a width of 96, the
        // tip of an upright hour hand at (0, 0.6) comes 48 across and 48 * 0.4 = 19.2 down.
        p = {float(square.x) + radius * (1 + p.x), float(square.y) + radius * (1 - p.y)};
    }
    return points;
}

}  // namespace

void drawFace(const ClockFace& face, u32 kind, const Rect& square) {
    kind < NUM_CLOCK_FACES ? drawImage(face.pictures[kind], square) : void(puts("face type not supported  "));
}

// ---- Settings

void AnalogClock::reset() {
    constexpr u32 SIZE_96 = 2;
    setFixedSize(SIZE_96);
    clearClockTheme();
    clearData();
    _clockFace = CLOCK_FACE_1;
    // The first setTime that finds the clock visible and its face available redraws all of it.
    _redrawPending = true;
}

void AnalogClock::setFixedSize(u32 sizeIndex) {
    if (sizeIndex < std::size(CLOCK_FACE_SIZES))
        setSize(CLOCK_FACE_SIZES[sizeIndex], CLOCK_FACE_SIZES[sizeIndex]);
    else
        kprintf("AnalogClkDisplay::setFixedSize: illegal size %u. leaving clock unchanged\n", sizeIndex);
}

NodeInfo* AnalogClock::getProperties() {
    fillInfo(&_info);
    _info.styles = ownStyles();
    return &_info;
}

// ---- Each pass

float AnalogClock::handLength(u32 hand) const {
    return hand == SECOND && faceAvailable() ? SECOND_HAND_ON_FACE[_clockFace] : HANDS[hand].length;
}

// Only the box round the hand's old and new place is drawn again.
void AnalogClock::turnHand(u32 hand, float angle) {
    const float before = std::exchange(_angles[hand], angle);
    // An exact comparison is enough, as the same time gives the same angle. A hand that stands
    // still costs no drawing.
    if (before == angle) return;
    const Outline points = outline(hand, handLength(hand));
    FloatBounds box;
    points_bounds(&box, inPixels(points, angle, square()).data(), points.size());
    points_bounds_extend(&box, inPixels(points, before, square()).data(), points.size());
    // Rounds outwards after adding the soft edge, so no faded pixel is left behind. From 10.2 to
    // 20.4 the box starts at floor(8.7) = 8 and ends at ceil(21.9) = 22, which makes it 14 long.
    const auto start = [](float low) { return std::floor(low - FRINGE); };
    const auto length = [&](float low, float high) { return std::ceil(high + FRINGE) - start(low); };
    invalidateRect({to_integer<s32>(start(box.min_x)), to_integer<s32>(start(box.min_y)),
                    to_integer<s32>(length(box.min_x, box.max_x)),
                    to_integer<s32>(length(box.min_y, box.max_y))});
}

void AnalogClock::setTime(s32 hours, s32 minutes, s32 seconds) {
    // The hour hand creeps on with the minutes: 15:30 gives 3 * 30 + 15 = 105 degrees. The other
    // two move in whole steps of 6.
    turnHand(HOUR, float(hours % 12) * 30 + float(minutes) * 0.5f);
    turnHand(MINUTE, float(minutes) * 6);
    turnHand(SECOND, float(seconds) * 6);
    // The exchange stands last so that the mark is used up only when both other conditions hold;
    // until then it waits for a later call.
    if (visible && faceAvailable() && std::exchange(_redrawPending, false)) invalidate();
}

void AnalogClock::onEvent(const LayoutEvent& event) {
    // Text appears only in the numerals, so other fonts do not matter here.
    if (event.kind == LayoutEvent::FONT && event.slot == NUMERAL_FONT) invalidate();
}

void AnalogClock::update(u32, float) {
    if (!takeThemeChange(output)) return;
    _clockFace = composeStyle(getLayoutTheme(output)->analogClock).clockFace;
    // The whole clock, since another face can also change the length of the second hand, which
    // turnHand would not notice while the angle stays the same.
    invalidate();
}

void AnalogClock::draw(const Rect&) {
    const Rect dial = square();
    if (dial.w <= 0) return;
    const DrawScope scope(dial);
    // The pops at the end mirror these pushes in reverse order. A return in between would leave
    // this clock's viewport and coordinates to whatever is drawn next.
    Graphics::pushState();
    Graphics::pushViewport();
    Graphics::pushCoordSpace();
    Graphics::setAlphaBlendMode(BLEND_COMPOSITE);  // it may lie over video
    Graphics::setViewport(dial);
    Graphics::setAntiAliasMode(ANTI_ALIAS_FADE);
    Graphics::setPolygonFadeWidth(FRINGE);

    faceAvailable() ? drawFace(pickFace(rect.w, rect.h), _clockFace, dial) : drawVectorDial(dial);
    // Set for either kind of dial, because the outlines have y up.
    Graphics::setCoordSpace(-1, 1, 1, -1);
    // In the order of HANDS, so the last one lies on top.
    for (u32 hand = 0; hand < NUM_HANDS; ++hand)
        drawHand(outline(hand, handLength(hand)), _angles[hand], HANDS[hand].colour);
    Graphics::popCoordSpace();
    Graphics::popViewport();
    Graphics::popState();
}

}  // namespace mv
