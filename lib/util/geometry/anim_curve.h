// Curves that drive animated values, and the clock that they follow. Set mode, start and end directly, the
// period through its function; it has the unit of the times that the curve is advanced by.
#pragma once
#include "lib/util/types.h"

namespace mv {

struct AnimCurve {
    enum mode_t : s32 {
        STEP,      // start for half a period, then end
        RAMP,      // from start to end, then again
        TRIANGLE,  // there in one period, back in the next
        COSINE,    // there and back in one period
    };

    s32 mode;
    float phase;  // time into the period
    float start, end;
    float period, inversePeriod;
    u8 forward;  // 1: from start towards end
};

void anim_curve_reset(AnimCurve* curve);
void anim_curve_set_period(AnimCurve* curve, float period);
float anim_curve_value(const AnimCurve* curve);
void anim_curve_advance(AnimCurve* curve, float dt);

u64 timebase_ms();

}  // namespace mv
