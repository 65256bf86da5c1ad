// Time as the displays see it: the step from one pass to the next, and a colour that moves with those steps.
#pragma once
#include "lib/util/geometry/anim_curve.h"
#include "libvisout/src/oxu/colour.h"

namespace mv {

// A step is capped, so that animations do not jump after a stall.
class FrameTimer {
  public:
    constexpr explicit FrameTimer(u32 maxDeltaMs) : _maxDeltaMs(maxDeltaMs) {}
    void init(u32 maxDeltaMs) { *this = FrameTimer(maxDeltaMs); }
    void start() {
        _now = timebase_ms();
        _deltaMs = 0;
    }
    void tick() {
        const u64 previous = _now;
        _now = timebase_ms();
        _deltaMs = min(u32(_now - previous), _maxDeltaMs);
    }
    u32 deltaMs() const { return _deltaMs; }
    float seconds() const { return float(_deltaMs) * 0.001f; }

  private:
    u32 _maxDeltaMs;
    u64 _now = 0;
    u32 _deltaMs = 0;
};

class ColourAnim {
  public:
    void init() {
        anim_curve_reset(&_curve);
        setColours(Colour::BLACK, Colour::WHITE);
    }
    void setColours(Colour from, Colour to) {
        _from = from;
        _to = to;
    }
    void setMode(s32 mode) { _curve.mode = mode; }  // of AnimCurve
    void setPeriod(double seconds) { anim_curve_set_period(&_curve, float(seconds)); }
    void advance(float seconds) { anim_curve_advance(&_curve, seconds); }
    // `from` at the start of the curve.
    Colour current() const { return Colour::lerp(_to, _from, anim_curve_value(&_curve)); }

  private:
    AnimCurve _curve;
    Colour _from, _to;
};

}  // namespace mv
