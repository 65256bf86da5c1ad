#include "sw/sdi/reference/soft_pll.h"

#include "lib/util/number.h"

namespace mv {

void SoftPll::setMode(u32 mode) {
    _mode = mode;
    reset();
}

void SoftPll::reset() {
    _control = MID_SCALE;
    _sequence = 0;
    _local = _reference = {};
    _outlier = false;
    _first = true;
    filterReset();
}

// The base wraps, so the shorter way round is the error.
static s64 difference(pll_time a, pll_time b) {
    constexpr s64 ROUND = s64(300) << 32;
    s64 error = s64(a.base) * 300 + a.extension - (s64(b.base) * 300 + b.extension);
    if (error >= ROUND / 2) error -= ROUND;
    if (error < -ROUND / 2) error += ROUND;
    return error;
}

bool SoftPll::update() {
    constexpr s64 IN_RANGE = 135'000;  // 5 ms
    captureOn();
    if (!sample()) return false;
    captureOff();
    const pll_time reference = referenceTime(), local = localTime();
    const u32 number = sequence(), step = number - _sequence;
    captureOn();
    const bool is_new = local != _local && reference != _reference && step;
    _sequence = number;
    _local = local;
    _reference = reference;
    if (!is_new) return false;

    const s64 error = difference(local, reference);
    trace(step, local, reference, error);
    const bool outlier = abs(error) > IN_RANGE;
    if (holdover() || _first || (outlier && _outlier)) {
        resync(local, reference);
        _outlier = _first = false;
        filterReset();
        return true;
    }
    _outlier = outlier;
    filterStep(error);
    applyOutput();
    return false;
}

// ---- The filter, in fixed point

constexpr s64 SMOOTHING = 0x83, GAIN = 0x26666666, SUM_GAIN = 0x5E5F3;  // the highest

void SoftPll::filterReset() {
    _smoothed = _sum = _output = 0;
    _smoothing = _gain = _sum_gain = 0;
    _boost = 0x8000;
}

static s64 within(s64 v, s64 limit) { return clamp(v, -limit, limit); }

void SoftPll::filterStep(s64 error) {
    _smoothed += (error * 0x10000 - _smoothed) * _smoothing >> 16;
    _sum += error;
    // An outlier of seconds would overflow and steer the wrong way.
    constexpr s64 MAX = std::numeric_limits<s64>::max();
    _output = within(_smoothed, MAX / GAIN) * _gain / 0x10000 + within(_sum, MAX / 2 / SUM_GAIN) * _sum_gain;

    constexpr s64 STEP = 1 << 30;
    const s64 steps = (_output + STEP / 2) >> 30, bounded = within(steps, 32767);
    if (steps != bounded) _output = bounded * STEP;
    _control = u32(bounded + MID_SCALE);

    _boost -= _boost >> 11;
    const s64 scale = _boost + 0x8000;
    _smoothing = scale * SMOOTHING >> 16;
    _gain = scale * GAIN >> 16;
    _sum_gain = scale * scale * SUM_GAIN >> 32;
}

}  // namespace mv
