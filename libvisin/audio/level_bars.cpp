/*
 * Turns linear levels into decibels and those into the 16-bit positions of level bars, marks and
 * phase bars. Decibels are counted in 1/256 dB. dbTables_init must run before a level is
 * converted, as the tables are empty until then. computeLevelBars looks up both levels, shifts
 * them to the style's reference and places them on the scale that the caller passes, which
 * getScaleMarks can supply.
 */
#include "libvisin/audio/level_bars.h"

#include <cmath>

#include "lib/util/number.h"

namespace mv {

constexpr u32 FULL_SCALE = 65536, TOP = 65535;
constexpr s32 DB = 256;

// ---- Decibels

static s32 db512[512], db65536[FULL_SCALE], db_of_2;

// Rounds to the nearest 1/256 dB: a ratio of 0.5 gives -1541.
static s32 rounded_db(double ratio) { return s32(std::floor(std::log10(ratio) * (20 * DB) + 0.5)); }

void dbTables_init() {
    // The factor for 2 and the small table come first, because dbFromLinear builds the large table
    // from them.
    db_of_2 = rounded_db(2);
    db512[0] = rounded_db(0x1p-32);
    for (u32 v = 1; v < 512; ++v) db512[v] = rounded_db(double(v) / FULL_SCALE);
    // Zero has no logarithm, so it gets a fixed value of almost -256 dB, below that of any other
    // level.
    db65536[0] = -65535;
    for (u32 v = 1; v < FULL_SCALE; ++v) db65536[v] = dbFromLinear(v);
}

// Squaring a level doubles its decibels, and brings it into the small table.
s32 dbFromLinear(u32 level) {
    // The upper half is halved and gets the decibels of 2 back, since 65536 squared would not fit
    // in 32 bits.
    const bool halved = level > FULL_SCALE / 2;
    u32 w = halved ? min(level, FULL_SCALE) / 2 : level;
    s32 power = 1;
    // 32768 becomes 16384, 4096 and 256 while power grows to 8, so the entry for 256, which is
    // -12330, is divided by 8 to give -1541.
    for (; w >= 512; power *= 2) w = w * w >> 16;
    return db512[w] / power + (halved ? db_of_2 : 1);
}

s32 dbOfLevel(u32 level) { return db65536[min(level, TOP)]; }

// ---- Level bars

static bool shows_bars(const AudioDisplay& d) {
    return d.levelBarType == LEVEL_BAR_PEAK || d.levelBarType == LEVEL_BAR_AVERAGE ||
           d.levelBarType == LEVEL_BAR_BOTH;
}

void getScaleMarks(const LevelBarStyle& style, audio_scale_t& scale) {
    // With no bars, or a combination not listed below, the caller's scale stays as it is.
    if (!shows_bars(style.display)) return;
    const u32 ppm = style.display.ppmType;
    if (ppm == PPM_DIGITAL) scale = DIGITAL_SCALE;
    if (ppm == PPM_SEVEN_MARKS) scale = {-6, 6, 1, 7};
    if (ppm == PPM_ANALOG && style.sourceType == AUDIO_ANALOG) scale = {-21, 10, -41, 20};
}

// The ends are whole units and x is in 1/256 of them: -30 on a scale from -60 to 0 gives 32767.
// The two tests also keep the division from meeting an empty scale.
static u16 position(s32 x, s32 low, s32 high) {
    if (x <= low * DB) return 0;
    if (x >= high * DB) return TOP;
    return u16(double(x - low * DB) / ((high - low) * DB) * TOP);
}

void computeLevelBars(const LevelBarStyle& style, audio_scale_t scale, u32 rms, u32 peak, LevelBars& bars) {
    const AudioDisplay& d = style.display;
    bars.barA = bars.barB = 0;
    if (!shows_bars(d)) return;

    // On all but the digital scale, the warning level is the reference at which 0 dB lies.
    constexpr s32 FAR_OFF_ANY_SCALE = 100'000;
    // The limits keep the products with DB below within 32 bits, even after the offset is added.
    const s32 warn = clamp(d.warnRegion, -FAR_OFF_ANY_SCALE, FAR_OFF_ANY_SCALE);
    const s32 error = clamp(d.errorRegion, -FAR_OFF_ANY_SCALE, FAR_OFF_ANY_SCALE);
    const bool analog = style.sourceType == AUDIO_ANALOG, ppm = d.ppmType == PPM_SEVEN_MARKS;
    // With a warning level of -20 on a scale that is neither digital nor analog, the offset is 20,
    // so a signal at -20 dB lands on 0.
    const s32 offset = analog ? ANALOG_FULL_SCALE - warn : d.ppmType == PPM_DIGITAL ? 0 : -warn;

    // The average is halved, so one unit of its scale is 2 dB: -20 dB is placed at -10.
    const s32 rmsDb = (dbOfLevel(rms) + offset * DB) / 2, peakDb = dbOfLevel(peak) + offset * DB;
    const u16 averageBar = position(rmsDb, scale.averageLow, scale.averageHigh);
    const u16 peakBar = position(ppm ? dbToPpmMark(peakDb) : peakDb, scale.peakLow, scale.peakHigh);
    bars.barA = d.levelBarType == LEVEL_BAR_PEAK ? peakBar : averageBar;
    bars.barB = d.levelBarType == LEVEL_BAR_BOTH ? peakBar : 0;

    // With seven marks the peak scale counts marks, not decibels, so the two limit marks are
    // placed on a range of -12 to 12 dB instead.
    const s32 low = ppm ? -12 : scale.peakLow, high = ppm ? 12 : scale.peakHigh;
    // For an analog source the error level is already relative to the reference, so the offset is
    // left out.
    bars.errorMark = position((analog ? error : error + offset) * DB, low, high);
    bars.warnMark = position((analog ? 0 : warn + offset) * DB, low, high);
}

// ---- Phase bars

static u16 balance(u32 ratio, u32 level, u32 both) {
    // The ratio is shared out by level: at a ratio of 256 and equal levels each side gets 128 of
    // 512, a quarter of the bar.
    return to_integer<u16>(float(ratio * level / both) / 512 * TOP);
}

// The half of the bar that is not in use reads 0xFF01.
constexpr s32 UNUSED_HALF = 257;
// 0 gives the full 65535, 128 gives 32767 and 256 gives 0. 257 gives -255, which wraps to the
// value above.
static u16 correlation(s32 n) { return u16((256 - n) * s32(TOP) / 256); }

void computePhaseBars(u32 phaseBarType, u32 ratio, u32 levelL, u32 levelR, u16 (&values)[2]) {
    values[0] = values[1] = 0;
    if (phaseBarType == PHASE_BAR_BALANCE) {
        const u32 both = levelL + levelR;
        // Silence on both sides would divide by zero; the bars stay empty.
        if (both == 0 || ratio == NO_PHASE_RATIO) return;
        values[0] = balance(ratio, levelL, both);
        values[1] = balance(ratio, levelR, both);
    } else if (phaseBarType == PHASE_BAR_CORRELATION && ratio == NO_PHASE_RATIO) {
        values[0] = 1;
        values[1] = TOP;
    } else if (phaseBarType == PHASE_BAR_CORRELATION) {
        const bool inPhase = ratio < 256;
        // From 256 on the inverse is shown, so both halves use the range 0 to 256: a ratio of 512
        // gives 128, half the bar. The ratio cannot be zero where it divides.
        values[0] = correlation(inPhase ? UNUSED_HALF : s32(65536 / ratio));
        values[1] = correlation(inPhase ? s32(ratio) : UNUSED_HALF);
    }
}

}  // namespace mv
