#include "layout/objects/meters/sur_sound_obj.h"

#include <cmath>
#include <numbers>
#include <utility>

#include "layout/drivers/driver_settings.h"
#include "layout/objects/drawing.h"
#include "lib/util/metadata/dolby_text.h"
#include "libvisout/scene/box.h"
#include "libvisout/src/text/text.h"
#include "zyk/kprintf.h"

namespace mv {

// ---- Configurations

namespace {

constexpr u32 POSITIONS = SurSoundObj::NUM_POSITIONS;
constexpr u32 CONFIRMATIONS = 3;
constexpr u16 FONT_SLOT = 0;

struct Arrangement {
    u32 lastConfig;  // it holds from the row before up to this one
    u32 speakers, bars;
    u8 channelAt[POSITIONS];
};
constexpr Arrangement ARRANGEMENTS[] = {
    {1, 5, 2, {2, 1, 5, 4, 0, 3, 6, 7}},    // 5.1 and two more
    {10, 0, 8, {0, 1, 2, 3, 4, 5, 6, 7}},   // eight channels in several programmes
    {11, 5, 0, {2, 1, 5, 4, 0, 3, 6, 7}},   // 5.1
    {17, 0, 6, {0, 1, 2, 3, 4, 5, 6, 7}},   // six
    {21, 0, 4, {0, 1, 2, 3, 4, 5, 6, 7}},   // four
    {23, 7, 0, {2, 1, 5, 7, 6, 4, 0, 3}},   // 7.1
    {~0u, 0, 0, {0, 1, 2, 3, 4, 5, 6, 7}},  // not shown
};

}  // namespace

void SurSoundObj::clearData() {
    applyConfig(CONFIG_5_1);
    std::ranges::fill(_values, MeterValues());
}

void SurSoundObj::applyConfig(u32 config) {
    _config = _pendingConfig = config;
    const Arrangement* row = ARRANGEMENTS;
    while (row->lastConfig < config) ++row;
    _speakers = row->speakers;
    _bars = row->bars;
    for (u32 p = 0; p < POSITIONS; ++p)
        _labels[p].setBytes(dolby_channel_label_short(config, row->channelAt[p]));
    invalidate();
}

void SurSoundObj::setProgramConfig(u32 config, bool force) {
    if (std::exchange(_pendingConfig, config) != config && !force)
        _countdown = CONFIRMATIONS;
    else if (config != _config && (force || --_countdown == 0))
        applyConfig(config);
}

void SurSoundObj::setChannelValues(u32 position, float level, float peak, float warn, float err) {
    const MeterValues values = {limitedFraction(level), limitedFraction(peak), limitedFraction(warn),
                                limitedFraction(err)};
    if (position < POSITIONS && std::exchange(_values[position], values) != values) invalidate();
}

void SurSoundObj::setLabel(u32 position, const char* text) {
    if (position < POSITIONS && _labels[position].setBytes(text)) invalidate();
}

// ---- Each pass

void SurSoundObj::update(u32, float) {
    if (!takeThemeChange(output)) return;
    _look = composeStyle(getLayoutTheme(output)->surSound);
    invalidate();
}

void SurSoundObj::onEvent(const LayoutEvent& event) {
    if (event.kind == LayoutEvent::FONT && event.slot == FONT_SLOT) invalidate();
}

bool SurSoundObj::isOpaque(const Rect& area) const {
    const bool covers = _look.winShape == BOX_SQUARE ||
                        (_look.winShape == BOX_ROUNDED && boxCovers(rect, _look.bdrWidth, area));
    return covers && _look.bgColour.isOpaque();
}

// ---- The circle, in coordinates that have full scale at 1 from its centre, and y upwards

namespace {

FloatPoint directionOf(u32 speaker, u32 speakers) {
    const float angle = 2 * std::numbers::pi_v<float> * float(speaker) / float(speakers);
    return {std::sin(angle), std::cos(angle)};
}

class Circle {
  public:
    Circle(u32 speakers, const MeterValues* values, const Style& look)
        : _count(speakers), _values(values), _look(look) {
        for (u32 i = 0; i < _count; ++i) _directions[i] = directionOf(i, _count);
    }

    void draw(const Rect& square) const {
        constexpr float EDGE = 1.35f;  // the margin is for the labels
        Graphics::pushState();
        Graphics::pushViewport();
        Graphics::pushCoordSpace();
        Graphics::setViewport(square);
        Graphics::setCoordSpace(-EDGE, EDGE, EDGE, -EDGE);
        drawZones();
        drawLevels();
        Graphics::setAntiAliasMode(ANTI_ALIAS_FADE);
        drawLowFrequencyRing();
        drawSpokes();
        Graphics::popCoordSpace();
        Graphics::popViewport();
        Graphics::popState();
    }

  private:
    // Speaker `_count` is the first again. `aside` is at a right angle to its spoke.
    FloatPoint at(u32 speaker, float radius, float aside = 0) const {
        const auto [x, y] = _directions[speaker % _count];
        return {x * radius - y * aside, y * radius + x * aside};
    }
    const MeterValues& valuesOf(u32 speaker) const { return _values[speaker % _count]; }

    template <class PointOf>
    static void drawPoints(s32 primitive, Colour colour, u32 count, PointOf pointOf) {
        FloatPoint points[2 * POSITIONS];
        for (u32 i = 0; i < count; ++i) points[i] = pointOf(i);
        Graphics::setColour(colour);
        Graphics::vertexData(VERTEX_PLAIN, count, points);
        Graphics::draw(primitive, 0, count);
    }

    void drawZones() const {
        drawPoints(PRIMITIVE_POLYGON, _look.okBg, _count, [&](u32 i) { return at(i, valuesOf(i).warn); });
        drawPoints(PRIMITIVE_QUAD_STRIP, _look.warnBg, 2 * (_count + 1),
                   [&](u32 i) { return at(i / 2, i % 2 ? valuesOf(i / 2).err : valuesOf(i / 2).warn); });
        drawPoints(PRIMITIVE_QUAD_STRIP, _look.errBg, 2 * (_count + 1),
                   [&](u32 i) { return at(i / 2, i % 2 ? 1 : valuesOf(i / 2).err); });
    }

    Colour colourOf(float level) const {
        return level < 0.5f ? Colour::lerp(_look.warnFg, _look.okFg, 2 * level)
                            : Colour::lerp(_look.errFg, _look.warnFg, 2 * level - 1);
    }

    void drawLevels() const {
        ColouredVertex fan[1 + POSITIONS] = {{{0, 0}, _look.okFg}};
        for (u32 i = 0; i <= _count; ++i)
            fan[1 + i] = {at(i, valuesOf(i).level), colourOf(valuesOf(i).level)};
        Graphics::vertexData(VERTEX_COLOURED, _count + 2, fan);
        Graphics::draw(PRIMITIVE_TRIANGLE_FAN, 0, _count + 2);
    }

    void drawLowFrequencyRing() const {
        Graphics::setLineWidth(0.3f, 1);
        drawPoints(PRIMITIVE_LINE_LOOP, _look.subWufColour, _count,
                   [&](u32 i) { return at(i, _values[_count].level); });
    }

    // Each has a tick at both thresholds and at full scale.
    void drawSpokes() const {
        Graphics::setLineWidth(0.5f, 1);
        drawPoints(PRIMITIVE_LINES, _look.scaleColour, 2 * _count, [&](u32 i) { return at(i / 2, i % 2); });
        for (u32 speaker = 0; speaker < _count; ++speaker) {
            const struct {
                float radius, halfLength;
            } ticks[] = {{_values[speaker].warn, 0.05f}, {_values[speaker].err, 0.06f}, {1, 0.07f}};
            drawPoints(PRIMITIVE_LINES, _look.scaleColour, 2 * std::size(ticks), [&](u32 i) {
                const auto [radius, halfLength] = ticks[i / 2];
                return at(speaker, radius, i % 2 ? halfLength : -halfLength);
            });
        }
    }

    const u32 _count;
    const MeterValues* const _values;
    const Style& _look;
    FloatPoint _directions[POSITIONS];
};

}  // namespace

// ---- Drawing, from the object's corner

// A label lies just outside its speaker, as far as the object has room.
void SurSoundObj::drawSpeakerLabels(const Rect& square, FontRef font) const {
    constexpr float DISTANCE = 0.84f;  // of half the square
    const auto place = [&](s32 start, float direction, s32 size, s32 room) {
        const float at = start + square.w / 2.0f * (1 + DISTANCE * direction) + size / 2.0f * (direction - 1);
        return max(min(to_integer<s32>(at), room - size), 0);
    };
    for (u32 p = 0; p < _speakers; ++p) {
        const auto& [length, codes] = _labels[p];
        const FloatPoint direction = directionOf(p, _speakers);
        Size size;
        Text::measure(font, false, length, codes, &size);
        const Point at = {place(square.x, direction.x, size.w, rect.w),
                          place(square.y, -direction.y, size.h, rect.h)};
        Text::queueDraw(font, at, _look.textColour, false, length, codes);
    }
}

void SurSoundObj::drawBars(const Rect& area, FontRef font) const {
    const s32 textHeight = Text::lineExtent(font), height = max(area.h - textHeight, 0);
    const MeterBar all = {{area.x, area.y, area.w, height}, BAR_NORTH};
    Share names[POSITIONS];
    for (u32 i = 0; i < _bars; ++i) {
        const u32 position = firstBar() + i;
        const MeterBar bar = all.lane(_bars, i);
        const MeterMarks marks =
            marksOf(_values[position], [=](double fraction) { return s32(fraction * height + 0.5); });
        bar.drawContiguous(marks, _look);
        bar.drawPeakLine(marks.peak);
        Size size;
        Text::measure(font, false, _labels[position].length, _labels[position].codes, &size);
        names[i] = {Text::aligned(bar.rect.x, bar.rect.w, size.w, ALIGN_CENTRE), size.w};
    }
    const u32 step = arrangeNames({names, _bars}, {area.x, area.w}, LETTER_MARGIN, textHeight / 4);
    for (u32 i = 0; i < _bars; i += step) {
        const auto& [length, codes] = _labels[firstBar() + i];
        Text::queueDraw(font, {names[i].start, area.y + height}, _look.textColour, false, length, codes);
    }
}

void SurSoundObj::draw(const Rect&) {
    constexpr s32 ROOM_FOR_A_BAR = 4, NARROWEST_BAR = 2;  // with its gap
    const Rect whole = {0, 0, rect.w, rect.h}, inner = inset(whole, _look.bdrWidth, _look.bdrWidth);
    const s32 bars = _bars, size = _speakers ? max(min(inner.w - ROOM_FOR_A_BAR * bars, inner.h), 0) : 0;
    const Rect square = {inner.x, inner.y, size, size};
    const Rect beside = {inner.x + size, inner.y, inner.w - size, _speakers ? size : inner.h};
    const FontRef font = {FONT_SLOT, Text::fontSizeIndex(size / 10)};

    const DrawScope scope(rect);
    Graphics::setAlphaBlendMode(BLEND_COMPOSITE);
    Graphics::pushOffset(getPosition());
    drawBox(whole, _look.bgColour, _look.bdrWidth, _look.bevel(), _look.winShape);
    queueBevelIfDeep(whole, _look.bdrColour, _look.bdrWidth, _look.bevel(), _look.winShape);
    if (size > 0) {
        Circle(_speakers, _values, _look).draw(square);
        drawSpeakerLabels(square, font);
    }
    if (beside.w >= NARROWEST_BAR * bars) drawBars(beside, font);
    Graphics::popOffset();
}

// ---- Reports

NodeInfo* SurSoundObj::getProperties() {
    fillInfo(&_info);
    _info.styles = ownStyles();
    return &_info;
}

void SurSoundObj::dump() const {
    GraphicsNode::dump();
    kprintf("program: %u %s\n", _config, _config < NUM_SS_MODES ? ssModeName(_config) : "unknown");
}

}  // namespace mv
