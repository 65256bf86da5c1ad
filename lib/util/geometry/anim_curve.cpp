#include "lib/util/geometry/anim_curve.h"

#include <cmath>

#include "bsp/board_support.h"
#include "zyk/timebase.h"

namespace mv {

void anim_curve_reset(AnimCurve* curve) { *curve = {AnimCurve::STEP, 0, 0, 1, 1, 1, 1}; }

void anim_curve_set_period(AnimCurve* curve, float period) {
    curve->period = period;
    curve->inversePeriod = period > 0 ? 1 / period : 0;
}

float anim_curve_value(const AnimCurve* curve) {
    const float fraction = curve->phase * curve->inversePeriod;
    const float from = curve->start, way = curve->end - curve->start;
    switch (curve->mode) {
        case AnimCurve::STEP:
            return curve->forward ? from : curve->end;
        case AnimCurve::RAMP:
            return from + way * fraction;
        case AnimCurve::TRIANGLE:
            return curve->forward ? from + way * fraction : curve->end - way * fraction;
        case AnimCurve::COSINE:
            return from + way * float(0.5 - 0.5 * cos(fraction * 360 * 0.017453292f));
    }
    return 0;
}

void anim_curve_advance(AnimCurve* curve, float dt) {
    const float limit = curve->mode == AnimCurve::STEP ? curve->period / 2 : curve->period;
    if (!(limit > 0)) return;  // a curve without a period stands still
    curve->phase += dt;
    if (curve->phase < limit) return;
    curve->forward ^= fmodf(curve->phase, 2 * limit) >= limit;  // an odd number of periods
    curve->phase = fmodf(curve->phase, limit);
}

u64 timebase_ms() {
    const u64 now = tb_now();
    return now / bus_frequency * 4000 + now % bus_frequency * 4000 / bus_frequency;
}

}  // namespace mv
