// Designs a family of polyphase filters. Only the compiler runs this: the card gets the finished numbers.
// A filter samples a symmetric kernel `PHASES` times a pixel, and each phase is scaled to sum up to the gain.
#pragma once
#include <cmath>
#include <numbers>

#include "scaler/api/mv_scaler_coef_if.h"

namespace mv {

// In every family the last filter has this Kaiser window; the first one's is the family's own.
constexpr double LAST_KAISER_BETA = 4.5;

struct FilterDesign {
    u32 taps, phases, filters;
    s32 sharpness;
    u32 gain;
    bool linear;  // the filters' ratios go in even steps from 1 to max_ratio, else in even factors
    u32 max_ratio;

    consteval double first_kaiser_beta() const { return taps == 4 ? 4.0 : 11.3; }
    consteval double ratio(double progress) const {
        return linear ? 1 + (max_ratio - 1) * progress : std::pow(max_ratio, progress);
    }
};

consteval double bessel_i0(double x) {
    double sum = 1, term = 1;
    for (int k = 1; term > 1e-12; ++k) sum += term *= x * x / (4 * k * k);
    return sum;
}

// `x` goes from 0 in the middle to 1 at the end.
consteval double kaiser_window(double beta, double x) {
    return bessel_i0(beta * std::sqrt(1 - x * x)) / bessel_i0(beta);
}

consteval double sinc(double x) {
    return x == 0 ? 1 : std::sin(std::numbers::pi * x) / (std::numbers::pi * x);
}

template <FilterDesign D>
struct FilterFamily {
    static constexpr u32 MIDDLE = D.taps * D.phases / 2;
    using Half = double[MIDDLE + 1];  // a kernel or a window from its middle outwards

    s16 coefficients[D.filters][2 * MIDDLE] = {};

    consteval FilterFamily() {
        Half first{}, last{};
        for (u32 i = 0; i <= MIDDLE; ++i) {
            first[i] = kaiser_window(D.first_kaiser_beta(), double(i) / MIDDLE);
            last[i] = kaiser_window(LAST_KAISER_BETA, double(i) / MIDDLE);
        }
        // The share of each neighbour that makes phase 0 of the first sharp filter -1, 14, -1 twelfths.
        const double sharpening = 1 / (14 * first[D.phases] - 2);

        for (u32 n = 0; n < D.filters; ++n) {
            const double progress = double(n) / (D.filters - 1), ratio = D.ratio(progress);
            Half kernel{};
            for (u32 i = 0; i <= MIDDLE; ++i) {
                kernel[i] = D.sharpness == MVScalerCoefIf::SOFT
                                ? cosine_lobe(double(i) / MIDDLE, ratio)
                                : low_pass(i / (D.phases * ratio), sharpening) *
                                      (first[i] + (last[i] - first[i]) * progress);
            }
            for (u32 phase = 0; phase <= D.phases / 2; ++phase) quantise(kernel, phase, coefficients[n]);
        }
    }

    // Nowhere negative. With a ratio of 1 it is as wide for 8 taps as for 4; it flattens as the ratio grows.
    static consteval double cosine_lobe(double x, double ratio) {
        constexpr double REACH = 1.029, POWER = 0.996 * D.taps * D.taps / 16;
        return std::pow(std::cos(std::numbers::pi / 2 * x / REACH), POWER / ratio);
    }

    static consteval double low_pass(double x, double sharpening) {
        if (D.sharpness != MVScalerCoefIf::SHARP) return sinc(x);
        return (1 + 2 * sharpening) * sinc(x) - sharpening * (sinc(x - 1) + sinc(x + 1));
    }

    // Fills a phase and its mirror image. What the rounding leaves over goes to the tap nearest the middle.
    static consteval void quantise(const Half& kernel, u32 phase, s16* filter) {
        double sum = 0;
        for (u32 j = phase; j < 2 * MIDDLE; j += D.phases)
            sum += kernel[j < MIDDLE ? MIDDLE - j : j - MIDDLE];
        s32 rest = D.gain;
        for (u32 j = phase; j < 2 * MIDDLE; j += D.phases) {
            filter[j] = s16(std::round(kernel[j < MIDDLE ? MIDDLE - j : j - MIDDLE] * D.gain / sum));
            if (j != 0) filter[2 * MIDDLE - j] = filter[j];
            rest -= filter[j];
        }
        if (phase == D.phases / 2) rest /= 2;  // the half-way phase has two such taps
        filter[MIDDLE + phase] += rest;
        filter[MIDDLE - phase] = filter[MIDDLE + phase];
    }
};

}  // namespace mv
