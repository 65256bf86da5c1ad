// The audio hardware object's meters and settings. Its metering from samples is in sample_metering.cpp.
#include "libvisin/audio/card_audio_hw.h"

#include <cmath>

#include "lib/util/number.h"
#include "libvisin/audio/level_bars.h"

namespace mv {

AudioHw* audio_hw_instance() {
    static AudioHw hardware;
    return &hardware;
}

AudioPairMeter* AudioHw::pairMeterOf(u32 input, u32 group, u32 pairInGroup) {
    // Once the number of inputs is known, a higher input wraps round: with 4 inputs, 5 means 1.
    // Before that the number is 0, and the test avoids a division by it.
    if (_numInputs) input %= _numInputs;
    // The remainders let callers pass a pair number of the whole input: pair 5 arrives as group 2
    // and pairInGroup 5, and gets the second meter of group 2.
    return input < MAX_VID_INPUTS ? &_meters[group % AUDIO_GROUPS][input][pairInGroup % 2] : nullptr;
}

// Unlike the meters, these do not wrap: an input or channel out of range gives null, and the
// setters below then do nothing.
AudioHw::OverWatch* AudioHw::overWatch(u32 input, u32 channel) {
    return input < MAX_VID_INPUTS && channel < AUDIO_CHANNELS ? &_over[input][channel] : nullptr;
}

// ---- Routing

void AudioHw::setProcGroups(u32 input, u32 count) {
    if (input < MAX_VID_INPUTS) _routing[input].procGroups = count;
}
void AudioHw::setSourceType(u32 input, u32 type) {
    constexpr u32 SOURCE_TYPES = 6;
    // An unknown type is ignored and the former one stays.
    if (input < MAX_VID_INPUTS && type < SOURCE_TYPES) _routing[input].sourceType = type;
}
void AudioHw::setEmbGroup(u32 input, u32 n, u32 group) {
    if (input < MAX_VID_INPUTS && n < AUDIO_GROUPS) _routing[input].embGroup[n] = group;
}
void AudioHw::setDolbyEPair(u32 input, s32 pair) {
    if (input < MAX_VID_INPUTS) _routing[input].dolbyEPair = pair;
}
void AudioHw::setDolbyEGroup(u32 input, u32 n, s32 group) {
    if (input < MAX_VID_INPUTS && n < 2) _routing[input].dolbyEGroup[n] = group;
}
void AudioHw::storeAnalogReference(u32 input, u32 type, s32 dB) {
    // setHighLevel reads this when it computes its threshold, so a new reference takes effect with
    // the next call of that.
    if (input < MAX_VID_INPUTS && has_analog_reference(type)) _routing[input].analogReference = dB;
}

// ---- Thresholds and times

constexpr u32 TIME_DIVIDER = 8;

// Full scale is 65536 at 0 dB; -6 dB gives about 32846.
static u32 linear(double dB) { return to_integer<u32>(std::pow(10, dB / 20) * 65536); }

void AudioHw::setLevelDuration(u32 input, u32 channel, u32 ms) {
    withMeter(channelMeter(input, channel), [&](AudioPairMeter& m) {
        // The low and the high meter of a channel share one duration. The remainder picks the
        // channel within its pair.
        levelMeterSetTimes(m.lowMeter[channel % 2].detector, ms, TIME_DIVIDER);
        levelMeterSetTimes(m.highMeter[channel % 2].detector, ms, TIME_DIVIDER);
    });
}
void AudioHw::setLowLevel(u32 input, u32 channel, s32 dB) {
    withMeter(channelMeter(input, channel), [&](auto& m) { m.lowMeter[channel % 2].threshold = linear(dB); });
}
void AudioHw::setHighLevel(u32 input, u32 channel, s32 dB) {
    // The routing is indexed directly in the next line, before any lookup of a meter could turn
    // the input down.
    if (input >= MAX_VID_INPUTS) return;
    // The level is relative to the analog reference: with a reference equal to ANALOG_FULL_SCALE,
    // 0 dB lies at full scale, and each dB less lowers the threshold by one dB.
    const u32 threshold = linear(double(_routing[input].analogReference) - ANALOG_FULL_SCALE + dB);
    withMeter(channelMeter(input, channel), [&](auto& m) { m.highMeter[channel % 2].threshold = threshold; });
}
void AudioHw::setOverLevel(u32 input, u32 channel, s32 dB) {
    withMeter(channelMeter(input, channel),
              [&](auto& m) { m.overLatch[channel % 2].threshold = linear(dB); });
}

void AudioHw::setPairDurationA(u32 input, u32 pair, u32 ms) {
    withMeter(pairMeter(input, pair),
              [&](auto& m) { levelMeterSetTimes(m.pairMeterA.detector, ms, TIME_DIVIDER); });
}
void AudioHw::setPairDurationB(u32 input, u32 pair, u32 ms) {
    withMeter(pairMeter(input, pair),
              [&](auto& m) { levelMeterSetTimes(m.pairMeterB.detector, ms, TIME_DIVIDER); });
}
void AudioHw::setPairRatioA(u32 input, u32 pair, u32 percent) {
    // From percent to 1/256, rounded down: 50 becomes 128 and 33 becomes 84.
    withMeter(pairMeter(input, pair), [&](auto& m) { m.pairMeterA.ratio = percent * 256 / 100; });
}
void AudioHw::setPairRatioB(u32 input, u32 pair, u32 percent) {
    withMeter(pairMeter(input, pair), [&](auto& m) { m.pairMeterB.ratio = percent * 256 / 100; });
}

void AudioHw::setOverDuration(u32 input, u32 channel, u32 ms) {
    // The over settings are kept outside the meters, per channel, so no meter lock is involved.
    if (OverWatch* over = overWatch(input, channel)) over->duration = ms;
}
void AudioHw::setOverHold(u32 input, u32 channel, u32 ms) {
    if (OverWatch* over = overWatch(input, channel)) over->hold = ms;
}
void AudioHw::setOverRatio(u32 input, u32 channel, u32 percent) {
    if (OverWatch* over = overWatch(input, channel)) over->ratio = percent;
}
u32 AudioHw::getOverRatio(u32 input, u32 channel) {
    const OverWatch* over = overWatch(input, channel);
    // Zero is the answer for a channel out of range, but can also be a ratio that was set.
    return over ? over->ratio : 0;
}
void AudioHw::resetOverRatios() {
    // Duration and hold keep their values; just the ratios go back to 10 percent.
    for (auto& input : _over)
        for (OverWatch& over : input) over.ratio = DEFAULT_OVER_RATIO;
}

// ---- The rest

void AudioHw::setPairEnabled(u32 input, u32 pair, s32 enabled) {
    withMeter(pairMeter(input, pair), [&](auto& m) { m.enabled = enabled; });
}

void AudioHw::setMeterBallistics(u32 input, u32 pair, u32 mode) {
    struct Ballistics {
        u32 releaseShift, decay;
    };
    // The decay is what a peak keeps at each update, in 1/256: 252 falls more slowly than 250, and
    // 0 drops the peak to zero at the first update that brings no higher level.
    static constexpr Ballistics modes[] = {{0, 250}, {0, 250}, {4, 252}, {0, 0}};  // the last for all others
    const Ballistics b = modes[min(mode, 3u)];
    withMeter(pairMeter(input, pair), [&](AudioPairMeter& m) {
        // A pair that is not in use keeps its old ballistics, so setPairEnabled has to come before
        // this call.
        if (!m.enabled) return;
        for (levelHold& hold : m.peakHold) {
            // The two shifts add up to 16 in every mode.
            hold.attackShift = 16 - b.releaseShift;
            hold.releaseShift = b.releaseShift;
            hold.decay = b.decay;
            // Drops the level waiting for the next update; the peak already shown falls from where
            // it is, at the new rate.
            hold.current = 0;
        }
    });
}

void AudioHw::setBit(u32 n) {
    // Bit 10 is bit 2 of byte 1. Numbers from 18432 on lie past the end of the map and are
    // ignored.
    if (n / 8 < sizeof _bitmap) set_field(_bitmap[n / 8], n % 8, 1, 1);
}
void AudioHw::clearBit(u32 n) {
    if (n / 8 < sizeof _bitmap) set_field(_bitmap[n / 8], n % 8, 1, 0);
}

}  // namespace mv
