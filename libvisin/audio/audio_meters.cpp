/*
 * Holds the arithmetic of the meters: falling peaks, RMS levels, and detectors that switch on and
 * off with a delay. All of it is integer work that advances by one step per call, so the speed of
 * a meter depends on how often it is updated.
 */
#include "libvisin/audio/audio_meters.h"

#include <cmath>

#include "lib/util/number.h"
#include "sw/fpga_reg_if.h"

namespace mv {

void levelHold::update() {
    const u32 input = current >> 16;
    // The accumulator is the level with eight fraction bits, so that slow decays are not lost to
    // rounding. At a decay of 250, a level of 1000 falls from 256000 to 250000, which is 976.
    accumulator = level >= input ? accumulator * decay >> 8 : input << 8;
    level = accumulator >> 8;
    // The level becomes its own next input, so without a new one the peak goes on falling.
    current = level << 16;
    maximum = max(maximum, input);
}

static u32 count_down(u32 counter, u32 start, u32 step) {
    // A counter above start, such as ~0u, is first set to start and loses its first step at the
    // next call. From ~0u with start 6 and step 2 it reads 6, 4, 2, 0.
    return counter > start ? start : counter - min(counter, step);
}

void levelMeterUpdate(levelDetector& d, bool present, u32 step) {
    if (present) {
        d.onsetCounter = count_down(d.onsetCounter, d.onsetPeriods, step);
        if (d.onsetCounter == 0) d.active = ~0u;
    } else {
        d.onsetCounter = ~0u;
        d.active = count_down(d.active, d.holdPeriods, step);
    }
}

void levelMeterSetTimes(levelDetector& d, u32 ms, u32 divider) {
    constexpr u64 PERIOD = 20'010;
    const u64 div = max(divider, 1u), twice = 2 * u64(ms);
    // The onset is one of three lengths, 6, 12 or 24 periods, chosen by the time asked for. With a
    // divider of 8 and 1000 ms, the rate is 2, the onset 24 periods and the hold 6246.
    const u32 rate = twice <= 4 * div ? 8 : twice <= 9 * div ? 4 : 2;
    d.holdPeriods = u32(min<u64>(ms * u64(1'000'000) / (div * PERIOD), ~0u));
    d.onsetPeriods = u32(1'000'000 / (rate * PERIOD));
}

void statusBlock20::update(u64 sumOfSquares, u32 count) {
    if (count) integrate(u32(std::sqrt(to_integer<u32>(double(sumOfSquares) / count))));
}

void statusBlock20::integrate(u32 rms) {
    constexpr u32 ROOT_OF_2 = 0xB505;  // in 1/32768
    const u32 x = (min(rms, 0xFFFFu) * ROOT_OF_2 >> 15) << 11;
    // Each call closes 3/16 of the gap to 16 * x, where `value` equals the scaled level. The cap
    // on rms keeps that limit, and the sum on the way to it, within 32 bits.
    integrator = integrator - 3 * (integrator >> 4) + 3 * x;
    value = integrator >> 15;
    maximum = max(maximum, value);
}

DolbyEDecoderLevels* dolby_e_decoder_levels(u32 input, u32 pair) {
    static DolbyEDecoderLevels levels[MAX_VID_INPUTS][DOLBY_E_PAIRS];
    return input < MAX_VID_INPUTS && pair < DOLBY_E_PAIRS ? &levels[input][pair] : nullptr;
}

}  // namespace mv
