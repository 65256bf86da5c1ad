// From linear levels (full scale 65536) to the positions of bars and marks: 0 is the bottom of a scale, 65535
// its top. Decibels are whole ones in the settings and 1/256 of one in between. dbTables_init comes first.
#pragma once
#include "libvisin/input_status.h"

namespace mv {

// Source types
constexpr u32 AUDIO_ANALOG = 1, AUDIO_EMBEDDED = 2, AUDIO_ANALOG_REFERENCED = 4;
constexpr bool has_analog_reference(u32 type) {
    return type == AUDIO_ANALOG || type == AUDIO_ANALOG_REFERENCED;
}
// Level bar types; any other shows nothing
constexpr u32 LEVEL_BAR_PEAK = 0, LEVEL_BAR_AVERAGE = 2, LEVEL_BAR_BOTH = 6;
// PPM types
constexpr u32 PPM_ANALOG = 0, PPM_DIGITAL = 1, PPM_SEVEN_MARKS = 2;
// Phase bar types
constexpr u32 PHASE_BAR_BALANCE = 0, PHASE_BAR_CORRELATION = 1;

constexpr audio_scale_t DIGITAL_SCALE = {-30, 0, -60, 0};  // the average is drawn at half its decibels
constexpr s32 ANALOG_FULL_SCALE = 32;                      // dB

struct AudioDisplay {
    s32 warnRegion, errorRegion;  // where they begin, in dB
    s32 levelBarParam = 0;
    u32 levelBarType = LEVEL_BAR_BOTH, ppmType, phaseBarType = PHASE_BAR_BALANCE;
};

struct LevelBarStyle {
    u32 sourceType;
    AudioDisplay display;
};

struct LevelBars {
    u16 barA, barB, errorMark, warnMark;
};

void dbTables_init();
s32 dbFromLinear(u32 level);
s32 dbOfLevel(u32 level);  // the same from the table, where silence is -65535
constexpr s32 dbToPpmMark(s32 x) { return x / 4 + 1024; }

// What the style has no rule for stays as it is: the scale in the first, the marks in the second.
void getScaleMarks(const LevelBarStyle& style, audio_scale_t& scale);
void computeLevelBars(const LevelBarStyle& style, audio_scale_t scale, u32 rms, u32 peak, LevelBars& bars);

// `ratio` is side to middle in 1/256.
constexpr u32 NO_PHASE_RATIO = ~0u;
void computePhaseBars(u32 phaseBarType, u32 ratio, u32 levelL, u32 levelR, u16 (&values)[2]);

}  // namespace mv
