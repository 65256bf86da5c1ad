// Chooses a pipeline's two filters for its sizes, and works out its steps and start phases.
#include <assert.h>

#include "lib/util/number.h"
#include "lib/util/quotient.h"
#include "scaler/api/coef_impl/mv_scaler_ln_lut.h"
#include "scaler/api/mv_scaler_coef_if.h"
#include "scaler/api/mv_scaler_messages.h"
#include "scaler/api/mv_scaler_top.h"

namespace mv {

using namespace MVScalerTopType;

namespace {

// Turns the sizes in a pipeline's shadow into filter coefficients and a packed parameter record,
// and writes both to the scaler's memory. setScalerCoefficients checks the preconditions, and
// programScalerCoefficients does the work. It sets up the shared coefficient interface, halves
// each input size until the step is small enough, picks a horizontal and a vertical filter, and
// packs steps, phases and prescales bit by bit. The sizes must therefore be in the shadow before
// the call. A missing table or a zero size ends it before anything is written.
constexpr u32 MAX_PRESCALE = 3, MAX_H_STEP = 8, MAX_V_STEP = 4;
constexpr u32 LINEAR_GAIN_BITS = 10;  // builds with this gain have the filters in linear steps

// Steps and phases count input pixels in fixed point.
s64 one(u32 fracBits) { return s64(1) << min(fracBits, 31u); }
// Input pixels per output pixel. 1920 to 1280 with 16 fraction bits gives 1.5 * 65536 = 98304.
s64 step_of(u32 in, u32 out, u32 fracBits) { return quotient<s64>(in * one(fracBits), out); }
// Where the first output pixel's centre lies, counted from the first input pixel's centre. At step
// 1.5 that is 0.75 - 0.5 = 0.25 pixel, and at equal sizes 0. When enlarging, the step is left out
// and the phase is minus half a pixel.
s64 first_phase(u32 in, u32 out, u32 fracBits) {
    return (in < out ? 0 : step_of(in, out, fracBits) / 2) - one(fracBits) / 2;
}
void split(s64 value, u32 fracBits, u32* integer, u32* fraction) {
    *fraction = u32(value & (one(fracBits) - 1));
    *integer = u32((value - *fraction) / one(fracBits));
}

struct Fixed {
    u32 integer, fraction;
};

// One direction of a pipeline.
struct Axis {
    u32 in, out;  // `in` as the prescaler leaves it
    u32 prescale;
    Fixed step;

    Axis(u32 full, u32 scaled, u32 fracBits, u32 maxStep) : out(scaled) {
        MVScalerTop::calcPrescaleStep(full, out, fracBits, maxStep, &in, &prescale, &step.integer,
                                      &step.fraction);
    }
};

// A string of bit fields, filled from the lowest bit of the first word. `bits` is both the length
// so far and the place of the next field. The words must start as 0 because packParamBits only
// sets bits.
struct ParameterRecord {
    static constexpr u32 MAX_WORDS = 40;
    u32 words[MAX_WORDS] = {};
    u32 bits = 0;

    void add(u32 value, u32 width) {
        // A field of no width is skipped, since in an empty record its last bit, 0 + 0 - 1, would
        // wrap to the largest u32.
        if (width != 0) MVScalerTop::packParamBits(words, MAX_WORDS, value, bits, bits + width - 1);
        bits += width;
    }
};

ParameterRecord parameters(const Config& config, const ScalerSettings& settings, const Axis& h,
                           const Axis& v) {
    constexpr u32 STEP_INTEGER_BITS = 6, PRESCALE_BITS = 2;
    const u32 fracBits = config.StepFracBits;
    Fixed start, a, b, c, d;
    MVScalerTop::calcInitialPhase(h.in, h.out, fracBits, &start.integer, &start.fraction);
    MVScalerTop::calcFieldPhases(v.in, v.out, fracBits, &a.integer, &a.fraction, &b.integer, &b.fraction,
                                 &c.integer, &c.fraction, &d.integer, &d.fraction);
    // a and b belong to one input field, c and d to the other. Progressive input has no second
    // field, so both pairs are the same.
    if (!settings.InterlacedIn) {
        c = a;
        d = b;
    }
    // Within a pair the two phases serve the two output fields, so progressive output uses the
    // first for both. With both sides progressive, all four equal a.
    if (!settings.InterlacedOut) {
        b = a;
        d = c;
    }

    ParameterRecord record;
    // The order and widths of these fields are the record's layout. With 16 fraction bits, 8
    // horizontal taps, 4 vertical taps and a prescaler it has 44 + 20 + 76 + 4 = 144 bits.
    for (Fixed step : {h.step, v.step}) {
        record.add(step.fraction, fracBits);
        record.add(step.integer, STEP_INTEGER_BITS);
    }
    auto add_phase = [&](Fixed phase, u32 taps) {
        // A phase puts its integer first, while a step puts its fraction first. Just the low bits
        // are kept, so -1 is stored as all ones.
        record.add(phase.integer, taps == 8 ? 4 : 3);
        record.add(phase.fraction, fracBits);
    };
    add_phase(start, config.HFiltDepth);
    for (Fixed phase : {a, b, c, d}) add_phase(phase, config.VFiltDepth);
    if (config.IncPrescaler) {
        record.add(h.prescale, PRESCALE_BITS);
        record.add(v.prescale, PRESCALE_BITS);
    }
    return record;
}

// The interface is shared between scalers, so each setting made here is made anew on every call,
// and before calc(), whose result the tables depend on.
bool find_filters(MVScalerCoefIf& filters, const Config& config, bool blur) {
    const bool linear = config.FiltGainBits == LINEAR_GAIN_BITS;
    filters.setHFiltDepth(config.HFiltDepth);
    filters.setVFiltDepth(config.VFiltDepth);
    filters.setPhases(1u << config.FiltPhasesBits);
    filters.setSharpness(blur ? MVScalerCoefIf::SOFT : MVScalerCoefIf::SHARP);
    filters.setGain(1u << config.FiltGainBits);
    filters.setLinearSelect(linear);
    filters.setFilterSet(linear ? MVScalerCoefIf::FILTER_SET_1 : MVScalerCoefIf::FILTER_SET_0);
    return scaler_require(filters.calc() == 0, "Scaler coefficient table not found! Exiting.\n");
}

// The shadow holds sizes minus one, so a size of 0 is stored as 0xFFFFFFFF and comes back to 0
// here. The output sizes are divisors later on.
bool has_sizes(const ScalerSettings& s) {
    const u32 inH = s.InHLength + 1, outH = s.OutHLength + 1, inV = s.InVLines + 1, outV = s.OutVLines + 1;
    if (inH && outH && inV && outV) return true;
    char text[96];
    ksnprintf(text, sizeof text, "Invalid scale dimensions (%lu %lu %lu %lu)! Exiting.\n", inH, outH, inV,
              outV);
    scaler_error(text);
    return false;
}

u32 next_power_of_two(u32 v) { return 1u << MVScalerTop::ceilLog2(v); }

}  // namespace

// Both interfaces are needed because the code below uses them without a test of its own.
void MVScalerTop::setScalerCoefficients(u32 p, bool blur) {
    assert(m_initDone);
    assert(m_coefIntf);
    assert(m_lnIntf);
    if (accepts(p)) programScalerCoefficients(p, blur);
}

void MVScalerTop::programScalerCoefficients(u32 p, bool blur) {
    const ScalerSettings& s = m_shadow[p];
    MVScalerCoefIf& filters = *m_coefIntf;
    if (!find_filters(filters, m_config, blur) || !has_sizes(s)) return;

    const u32 fracBits = m_config.StepFracBits;
    const Axis h(s.InHLength + 1, s.OutHLength + 1, fracBits, MAX_H_STEP);
    const Axis v(s.InVLines + 1, s.OutVLines + 1, fracBits, MAX_V_STEP);
    // With the linear gain the filter follows from the step itself. Otherwise it follows from the
    // logarithm of the size ratio.
    auto choose = [&](const Axis& axis, u32 out, u32 count, u32 maxRatio) {
        return m_config.FiltGainBits == LINEAR_GAIN_BITS
                   ? calcLinearFilterIndex(axis.step.integer, axis.step.fraction, fracBits, count)
                   : calcLogFilterIndex(axis.in, out, maxRatio, count - 1);
    };
    const u32 hIndex = choose(h, h.out, filters.getHNumFilters(), filters.getHMaxRatio());
    // With Flag4 the vertical filter is chosen as if half the lines were put out: 1080 to 720
    // counts as 1080 to 360, ratio 3 instead of 1.5. The linear choice does not look at this size.
    const u32 vIndex =
        choose(v, s.Flag4 ? v.out / 2 : v.out, filters.getVNumFilters(), filters.getVMaxRatio());
    // Scalers share `filters`: all is taken from it before the first write, which may wait.
    const s16* hLuma = filters.getHorizontalCoefTable()[hIndex];
    const s16* hChroma = filters.getHorizontalChromaCoefTable()[hIndex];
    const s16* vLuma = filters.getVerticalCoefTable()[vIndex];
    const s16* vChroma = filters.getVerticalChromaCoefTable()[vIndex];

    const ParameterRecord record = parameters(m_config, s, h, v);
    // Records are spaced by a power of two: 144 bits need 5 words and take up 8.
    const u32 words = next_power_of_two(quotient_up(record.bits, 32u));
    scaler_require(words <= record.MAX_WORDS, "Parameter data array not large enough for parameter data!\n");

    // The memory holds all pipelines' horizontal filters, then their vertical ones, then their records.
    const u32 pipelines = m_maxPipeline + 1;
    const u32 hSize = m_config.HFiltDepth << m_config.FiltPhasesBits;
    const u32 vSize = m_config.VFiltDepth << m_config.FiltPhasesBits;
    // Each area begins at a power of two or a sum of two. For 2 pipelines with 16 phases, 8
    // horizontal and 4 vertical taps, hSize is 128 and vSize 64, so vBase is 256 and recordBase
    // 384. Pipeline 1 then writes at 128, 320 and, with 8-word records, 392.
    const u32 vBase = next_power_of_two(pipelines * hSize);
    const u32 recordBase = vBase + next_power_of_two(pipelines * vSize);
    writeFilter(p * hSize, hLuma, hChroma, hSize);
    writeFilter(vBase + p * vSize, vLuma, vChroma, vSize);
    for (u32 i = 0; i < min(words, record.MAX_WORDS); ++i)
        writeParameter(recordBase + p * words + i, record.words[i]);
}

u32 MVScalerTop::calcPrescaleStep(u32 in, u32 out, u32 fracBits, u32 maxRatio, u32* prescaledIn,
                                  u32* prescale, u32* stepInt, u32* stepFrac) {
    u32 halvings = 0;
    // Compares whole-number ratios, so 8.5 still passes a limit of 8. 7680 to 480 is ratio 16, and
    // one halving gives 3840 and step 8. The limit of 3 halvings is also the largest value the
    // 2-bit prescale field holds.
    for (; halvings < MAX_PRESCALE && quotient(in, out) > maxRatio; ++halvings) in /= 2;
    *prescaledIn = in;
    *prescale = halvings;
    const s64 step = step_of(in, out, fracBits);
    split(step, fracBits, stepInt, stepFrac);
    return u32(step);
}

u32 MVScalerTop::calcLogFilterIndex(u32 in, u32 out, u32 maxRatio, u32 maxIndex) const {
    constexpr s32 PRECISION = 1 << 15;
    // The difference of logarithms is the logarithm of in / out, and enlarging is clipped to 0,
    // the first filter. PRECISION cancels out in the division below and just keeps the integer
    // steps fine.
    const s32 ratio = max(m_lnIntf->lookup(in) - m_lnIntf->lookup(out), 0) * PRECISION;
    // Filters are spaced evenly in the logarithm. With largest ratio 8 and last index 6, ratio 4
    // lands at ln 4 / (ln 8 / 6) = 4, before rounding.
    const s32 per_filter = quotient(m_lnIntf->lookup(maxRatio) * PRECISION, s32(maxIndex));
    return min(u32(quotient(ratio, per_filter)), maxIndex);
}

// Sixteen filters cover each whole step from 1 upwards: step 1.5 gives 8 and step 3.25 gives 36,
// up to the last filter. Steps below 1 return early, which also keeps stepInt - 1 from wrapping.
u32 MVScalerTop::calcLinearFilterIndex(u32 stepInt, u32 stepFrac, u32 fracBits, u32 numFilters) {
    constexpr s64 PER_PIXEL = 16;
    if (stepInt == 0) return 0;
    return u32(min<s64>((stepInt - 1) * PER_PIXEL + stepFrac * PER_PIXEL / one(fracBits), numFilters - 1));
}

// The phase is stored in either case. The return value is its fraction, or -1 when enlarging.
int MVScalerTop::calcInitialPhase(u32 in, u32 out, u32 fracBits, u32* phaseInt, u32* phaseFrac) {
    split(first_phase(in, out, fracBits), fracBits, phaseInt, phaseFrac);
    return in < out ? -1 : int(*phaseFrac);
}

void MVScalerTop::calcFieldPhases(u32 in, u32 out, u32 fracBits, u32* aInt, u32* aFrac, u32* bInt, u32* bFrac,
                                  u32* cInt, u32* cFrac, u32* dInt, u32* dFrac) {
    // The second input field starts half an input line earlier, the second output field half a
    // step later. At equal sizes a is 0, b 0.5, c -0.5 and d 0.
    const s64 a = first_phase(in, out, fracBits), c = a - one(fracBits) / 2;
    const s64 half_step = step_of(in, out, fracBits) / 2;
    split(a, fracBits, aInt, aFrac);
    split(a + half_step, fracBits, bInt, bFrac);
    split(c, fracBits, cInt, cFrac);
    split(c + half_step, fracBits, dInt, dFrac);
}

// Both bit numbers are included and a field may cross words: value 5 at bits 31 to 33 sets bit 31
// of word 0 and bit 1 of word 1. The target bits must be 0 beforehand. The 64-bit counter lets the
// loop end even when lastBit is the largest u32.
void MVScalerTop::packParamBits(u32* words, u32 numWords, u32 value, u32 firstBit, u32 lastBit) {
    for (u64 bit = firstBit; bit <= lastBit; ++bit, value >>= 1) {
        const bool fits = scaler_require(bit / 32 < numWords, "Reg address being truncated!\n");
        words[fits ? bit / 32 : 0] |= (value & 1) << bit % 32;
    }
}

}  // namespace mv
