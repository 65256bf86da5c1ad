/*
 * Computes a table of scaled logarithms at compile time and answers lookups from it.
 */
#include "scaler/api/coef_impl/mv_scaler_ln_lut.h"

#include <array>
#include <cmath>

#include "lib/util/number.h"

namespace mv {

static constexpr auto LOGARITHMS = [] {
    constexpr double PER_OCTAVE = 2340.758;
    std::array<s16, 16384> table{};
    // Going through `s32` keeps the conversion defined: the last entry, 2340.758 * 14 + 0.5, is
    // cut to 32771 and wraps to -32765.
    for (u32 x = 0; x < table.size(); ++x) table[x] = s16(s32(PER_OCTAVE * std::log2(x + 1.0) + 0.5));
    return table;
}();

u32 MVScalerLnLut::getSize() { return LOGARITHMS.size(); }

int MVScalerLnLut::lookup(u32 x) { return LOGARITHMS[min<u32>(x, LOGARITHMS.size() - 1)]; }

}  // namespace mv
