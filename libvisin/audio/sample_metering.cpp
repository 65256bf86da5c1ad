// How the audio hardware object measures and watches sound from its samples.
#include <cstring>
#include <utility>

#include "lib/util/number.h"
#include "libvisin/audio/audio_input.h"
#include "libvisin/audio/card_audio_hw.h"
#include "libvisin/faults/fault_hysteresis.h"
#include "libvisin/video_input.h"
#include "sw/sdi/input_hardware.h"
#include "sw/sdi/input_table.h"

namespace mv {

// The arena of FaultHysteresis has to be installed first: without one `new` gives null and the
// assert below stops here. A second call would take more detectors from it, as nothing goes back.
void AudioHw::init(u32 numInputs, u32 numGroups) {
    assert(numInputs <= MAX_VID_INPUTS && numGroups <= AUDIO_GROUPS);
    for (u32 input = 0; input < numInputs; ++input) {
        for (OverWatch& over : _over[input]) {
            over.detector = new FaultHystTime(visinit_aux_object());
            assert(over.detector);
            over.armed = false;
        }
    }
    _numInputs = numInputs;
    _numGroups = numGroups;
    _slowGroup = 0;
    memset(_bitmap, 0, sizeof _bitmap);
    resetOverRatios();
}

void AudioHw::ackInterrupt(u32 input) {
    hw_audio_irq_select(input);
    hw_enable_audio_interrupt(input);
}

// Calls use(meter, pair) under the meter's lock.
template <class Use>
void AudioHw::forEnabledPairs(u32 input, u32 group, Use use) {
    for (u32 pair = 2 * group; pair < 2 * group + 2; ++pair) {
        withMeter(pairMeter(input, pair), [&](AudioPairMeter& m) {
            if (m.enabled) use(m, pair);
        });
    }
}

// ---- At each interrupt

// Settles at eight times the input.
static void smooth(u32& value, u32 input) { value = u32(min<u64>(u64(value) - value / 8 + input, ~0u)); }

// Left is the low half of the word, right the high half. Full scale is 32768 in a sample and 65536
// in a level, hence the doubling. The envelopes have that scale in their upper halves: a steady
// middle of 1000 adds 16384000 each time and settles at 131072000, which shifted right by 16 is
// 2000.
static void take_sample(AudioPairLevels& m, u32 word) {
    const s32 left = s16(word), right = s16(word >> 16);
    const s32 leftRight[2] = {left, right}, midSide[2] = {(left + right) / 2, (left - right) / 2};
    ++m.sampleCount;
    smooth(m.midEnv, u32(abs(midSide[0])) * 16384);
    smooth(m.sideEnv, u32(abs(midSide[1])) * 16384);
    for (u32 k = 0; k < 2; ++k) {
        m.lastSample[k] = leftRight[k];
        m.absSample[k] = 2 * u32(abs(leftRight[k]));
        const u32 level = 2 * u32(abs(m.lrMode ? leftRight[k] : midSide[k]));
        m.rms[k].sum += u64(level) * level;

        levelHold& hold = m.peakHold[k];
        const u32 peak = min(level, 0xFFFFu);  // it has half a word
        if (hold.current >> 16 < peak)
            hold.current += (peak << hold.attackShift) - (hold.current >> hold.releaseShift);
    }
}

// The channel levels come from the last sample of the block alone, through absSample. levelAcc
// settles at 65536 times that, so a steady 1000 gives a level of 1000.
static void correlate(AudioPairLevels& m) {
    bool quiet = false;
    for (u32 k = 0; k < 2; ++k) {
        smooth(m.levelAcc[k], m.absSample[k] * 8192);
        m.level[k] = m.levelAcc[k] >> 16;
        quiet |= m.level[k] < m.lowMeter[k].threshold;
        ++m.periodCount[k];
        m.overCount[k] += m.absSample[k] > m.overLatch[k].threshold;
    }
    const u32 mid = m.midEnv >> 16, side = m.sideEnv >> 16;
    m.phaseValid = 1;
    m.midSum += mid;
    m.sideSum += side;
    // Quiet sound has gone into the sums for the phase ratio, but it has no vote in the two
    // integrators.
    if (quiet) return;

    // One good step outweighs ten bad ones.
    constexpr s32 GOOD = 10, BAD = -1;
    // A middle of 1000 and a side of 500 make 128. With no middle the ratio is the largest number
    // there is, which counts as good for pairMeterB and bad for pairMeterA.
    const u32 ratio = mid ? side * 256 / mid : NO_PHASE_RATIO;
    m.pairMeterB.integrator += ratio < m.pairMeterB.ratio ? BAD : GOOD;
    m.pairMeterA.integrator += ratio < m.pairMeterA.ratio ? GOOD : BAD;
}

// Such a group's meters are filled from the decoder.
bool AudioHw::isDolbyEGroup(u32 input, u32 group) {
    visin::VideoInput* video = visin_input_table()->get(input);
    assert(video);
    const visin::AudioSettings& s = video->getAudioInput()->settings();
    // A negative pair becomes a huge unsigned number and fails this test, so no group is left out
    // then.
    return u32(s.dolbyEPair) < numPairs() &&
           (s32(group) == s.dolbyEGroup[0] || s32(group) == s.dolbyEGroup[1]);
}

void AudioHw::processSamples(u32 input) {
    if (input >= _numInputs || !_numGroups) return;
    const u32 *block = sampleBlock(input), pairs = numPairs();
    for (u32 group = 0; group < _numGroups; ++group) {
        if (isDolbyEGroup(input, group)) continue;
        forEnabledPairs(input, group, [&](AudioPairMeter& m, u32 pair) {
            for (u32 i = 0; i < BLOCK_SAMPLES; ++i) take_sample(m, block[i * pairs + pair]);
        });
    }
    // One group an interrupt, counted for each input on its own: with four groups each has its
    // turn at every fourth interrupt. It comes after the loop because it reads the envelopes and
    // absSample set there.
    u32& group = _correlatedGroup[input];
    forEnabledPairs(input, group, [](AudioPairMeter& m, u32) { correlate(m); });
    group = (group + 1) % _numGroups;
}

// ---- At each period

static void end_period(AudioPairLevels& m) {
    // A period without correlation, or with no middle at all, keeps the old ratio. A midSum of
    // 4000 and a sideSum of 1000 give 64.
    if (m.phaseValid && m.midSum) m.phaseRatio = u32(u64(m.sideSum) * 256 / m.midSum);
    m.phaseValid = 0;
    m.midSum = m.sideSum = 0;
    for (u32 k = 0; k < 2; ++k) {
        // Read before update() can change the hold, so that the peak reached in this period isn't
        // missed.
        const u32 reached = m.peakHold[k].current >> 16;
        m.peakHold[k].update();
        m.peak[k] = max(reached, m.peakHold[k].level);
        m.rms[k].update(std::exchange(m.rms[k].sum, 0), m.sampleCount);
    }
    m.sampleCount = 0;
}

void AudioHw::updatePeriod(u32 input) {
    for (u32 group = 0; group < _numGroups; ++group)
        forEnabledPairs(input, group, [](AudioPairMeter& m, u32) { end_period(m); });
}

// ---- The detectors

// The detector times the stretches over which samples are counted.
void AudioHw::OverWatch::update(u32& periodCount, u32& overCount) {
    if (armed) {
        detector->update(false, duration, hold);
        if (!detector->isSet()) armed = flag = false;
        return;
    }
    detector->update(true, duration, hold);
    if (!detector->isSet()) return;
    const u64 counted = std::exchange(periodCount, 0), over = std::exchange(overCount, 0);
    // `ratio` is in per cent: at 5, 51 samples over in 1000 set the flag and 50 don't. A stretch
    // without samples counts as not over.
    if (counted && over * 1000 / counted > u64(ratio) * 10)
        flag = true;
    else
        armed = flag;
    detector->test(false, duration);
}

// Taking the integrator starts the next count from zero. One good step and ten bad ones make 0,
// which is still good; an eleventh bad one tips it. Quiet sound adds nothing and so passes as
// good.
static void watch_pair(levelMeterPair& meter) {
    levelMeterUpdate(meter.detector, std::exchange(meter.integrator, 0) >= 0, 1);
}

static void watch_channel(AudioPairLevels& m, u32 k) {
    for (levelMeter* meter : {&m.highMeter[k], &m.lowMeter[k]})
        levelMeterUpdate(meter->detector, m.rms[k].value >= meter->threshold, 1);
    peakLatch& latch = m.overLatch[k];
    if (m.absSample[k] < latch.threshold)
        latch.holdCounter = latch.holdReload;
    else if (latch.holdCounter)
        --latch.holdCounter;
}

// Watches one group a call, for all inputs. With four groups a pair is looked at in every fourth
// call, and the counts of its detectors advance at that pace.
void AudioHw::updateSlow() {
    if (!_numGroups) return;
    for (u32 input = 0; input < _numInputs; ++input) {
        forEnabledPairs(input, _slowGroup, [&](AudioPairMeter& m, u32 pair) {
            watch_pair(m.pairMeterB);
            watch_pair(m.pairMeterA);
            for (u32 k = 0; k < 2; ++k) {
                watch_channel(m, k);
                _over[input][2 * pair + k].update(m.periodCount[k], m.overCount[k]);
            }
        });
    }
    _slowGroup = (_slowGroup + 1) % _numGroups;
}

// Active means that the wanted condition is met, and the queries below report a fault when it
// isn't. So a reset leaves the detector without a fault.
static void activate(levelDetector& detector) {
    detector.active = ~0u;
    detector.onsetCounter = 0;
}

void AudioHw::resetInputMeters(u32 input) {
    if (input >= _numInputs) return;
    for (u32 pair = 0; pair < numPairs(); ++pair) {
        AudioPairMeter& m = *pairMeter(input, pair);
        mutex_guard guard(&m.lock);
        if (!m.enabled) return;
        for (u32 k = 0; k < 2; ++k) {
            activate(m.highMeter[k].detector);
            activate(m.lowMeter[k].detector);
            m.overLatch[k].holdCounter = m.overLatch[k].holdReload;
            // _over has no lock of its own: here and in updateSlow it is changed under the lock of
            // the pair's meter.
            OverWatch& over = _over[input][2 * pair + k];
            over.detector->reset();
            over.flag = over.armed = false;
        }
        activate(m.pairMeterA.detector);
        activate(m.pairMeterB.detector);
    }
}

int AudioHw::isLevelLow(u32 input, u32 channel) {
    AudioPairMeter* meter = channelMeter(input, channel);
    return meter && !meter->copy().lowMeter[channel % 2].detector.active;
}
int AudioHw::isChannelOver(u32 input, u32 channel) {
    return input < _numInputs && channel < numChannels() && _over[input][channel].flag;
}
int AudioHw::isPairFaultA(u32 input, u32 pair) {
    AudioPairMeter* meter = pairMeter(input, pair);
    return meter && !meter->copy().pairMeterA.detector.active;
}
int AudioHw::isPairFaultB(u32 input, u32 pair) {
    AudioPairMeter* meter = pairMeter(input, pair);
    return meter && !meter->copy().pairMeterB.detector.active;
}

}  // namespace mv
