// What is measured of an input's sound. The meters are filled from the hardware's levels and copied whole for
// the status packet, each under its own lock. Levels are linear; full scale is 65536.
#pragma once
#include "lib/util/types.h"
#include "zyk/kmutex.h"

namespace mv {

constexpr u32 AUDIO_GROUPS = 4, AUDIO_PAIRS = 8, AUDIO_CHANNELS = 16;  // of an input

// A peak that falls off.
struct levelHold {
    u32 attackShift = 16, releaseShift = 0;
    u32 current = 0;  // the next level, in the upper half
    u32 decay = 250;  // in 1/256
    u32 accumulator = 0, level = 0, maximum = 0;

    void init() { *this = {}; }
    void update();
};

// Becomes active when a condition has lasted, inactive when it has been gone for long enough.
struct levelDetector {
    u32 active = ~0u, holdPeriods = ~0u;
    u32 onsetCounter = 0, onsetPeriods = 0;
};
void levelMeterUpdate(levelDetector& d, bool present, u32 step);
void levelMeterSetTimes(levelDetector& d, u32 ms, u32 divider);

struct levelMeter {
    u32 threshold = 0;
    levelDetector detector;

    void init() { *this = {}; }
};

struct levelMeterPair {
    s32 integrator = 0;
    u32 ratio = 0;  // the threshold, in 1/256
    levelDetector detector;

    void init() { *this = {}; }
};

struct peakLatch {
    u32 threshold = ~0u, holdReload = ~0u, holdCounter = ~0u;

    void reset() { *this = {}; }
};

// An RMS level.
struct statusBlock20 {
    u64 sum = 0;  // of the squares of the samples
    u32 integrator = 0, value = 0, maximum = 0;

    void clear() { *this = {}; }
    void update(u64 sumOfSquares, u32 count);
    void integrate(u32 rms);  // the same where the root is known; `value` approaches a sine's peak
};

// Of a pair of channels; [2] is one for each.
struct AudioPairLevels {
    u32 sampleCount = 0;  // since the last period update
    s32 lastSample[2] = {};
    u32 absSample[2] = {}, level[2] = {}, levelAcc[2] = {};
    u32 midEnv = 0, sideEnv = 0;
    s32 lrMode = -1;     // 0: the peaks are those of middle and side
    u32 phaseRatio = 0;  // side to middle, in 1/256
    levelHold peakHold[2];
    u32 peak[2] = {};
    statusBlock20 rms[2];
    u8 phaseValid = 0;
    u32 midSum = 0, sideSum = 0;
    peakLatch overLatch[2];
    levelMeter highMeter[2], lowMeter[2];
    levelMeterPair pairMeterB, pairMeterA;
    u32 periodCount[2] = {}, overCount[2] = {};
};

// Takes back what a decoder has shown on a channel, and no setting.
template <class Levels>
void clear_decoded(Levels& levels, u32 k) {
    levels.peakHold[k].accumulator = levels.peakHold[k].level = levels.peak[k] = 0;
    levels.rms[k].clear();
}

// Of two of the channels that a Dolby E decoder gives.
constexpr u32 DOLBY_E_PAIRS = 4, NO_PROGRAM_CONFIG = 39;
struct DolbyELevels {
    levelHold peakHold[2];
    u32 peak[2] = {};
    statusBlock20 rms[2];
    u32 programConfig = NO_PROGRAM_CONFIG;
};

template <class Levels>
struct LockedLevels : Levels {
    ready_mutex lock;

    void reset() { static_cast<Levels&>(*this) = {}; }  // by the holder of the lock
    Levels copy() {
        mutex_guard guard(&lock);
        return *this;
    }
};

struct AudioPairMeter : LockedLevels<AudioPairLevels> {
    s32 enabled = 0;  // 1: in use
};
using DolbyEDecoderLevels = LockedLevels<DolbyELevels>;
DolbyEDecoderLevels* dolby_e_decoder_levels(u32 input, u32 pair);  // null for what no card has

}  // namespace mv
