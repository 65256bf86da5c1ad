/*
 * Builds the filter tables at compile time and finds them again by description. Each
 * `FilterDesign` constant becomes a block of coefficients and a list of pointers to its filters,
 * and `FAMILIES` pairs such a list for luma with one for chroma. `getCoefInfo` searches the pairs,
 * and `calc` calls it once per direction with the values left by the setters. The getters only
 * hand out what `calc` stored, so it has to run before them.
 */
#include "scaler/api/coef_impl/mv_scaler_coef_lut.h"

#include <assert.h>

#include <array>
#include <bit>

#include "scaler/api/coef_impl/filter_design.h"

namespace mv {

using Table = MVScalerCoefIf::Table;
constexpr s32 S0 = MVScalerCoefIf::NEUTRAL, S1 = MVScalerCoefIf::SHARP, SN1 = MVScalerCoefIf::SOFT;

// Named by taps, phases, filters, sharpness, gain and whether their ratios are linear.
constexpr FilterDesign FILT_4X8F64S0G1024L1{4, 8, 64, S0, 1024, true, 5};
constexpr FilterDesign FILT_4X8F64S1G1024L1{4, 8, 64, S1, 1024, true, 5};
// In even factors, 192 steps lead to a ratio of 8, which is 64 steps for each doubling: filter 64
// has ratio 2 and filter 128 has ratio 4.
constexpr FilterDesign FILT_8X32F193SN1G8192L0{8, 32, 193, SN1, 8192, false, 8};
constexpr FilterDesign FILT_8X32F193S0G8192L0{8, 32, 193, S0, 8192, false, 8};
constexpr FilterDesign FILT_8X32F193S1G8192L0{8, 32, 193, S1, 8192, false, 8};
constexpr FilterDesign FILT_4X32F193SN1G8192L0{4, 32, 193, SN1, 8192, false, 8};
constexpr FilterDesign FILT_4X32F193S0G8192L0{4, 32, 193, S0, 8192, false, 8};
constexpr FilterDesign FILT_4X32F193S1G8192L0{4, 32, 193, S1, 8192, false, 8};

// The first filter of FILT_4X8F64S1G1024L1 rings a little less between the pixels than its design.
constexpr s16 SHARP_INTERPOLATOR_4X8[] = {
    // clang-format off
       0,  -13,  -37,  -71, -109, -143, -159, -145,
     -85,   31,  197,  400,  621,  838, 1023, 1151,
    1194, 1151, 1023,  838,  621,  400,  197,   31,
     -85, -145, -159, -143, -109,  -71,  -37,  -13,
    // clang-format on
};

template <FilterDesign D>
static constexpr FilterFamily<D> FILTERS;

// A family's filters hold 32, 128 or 256 numbers. Pointers to them give all families the one type
// `Table`.
template <FilterDesign D>
static constexpr auto TABLE = [] {
    std::array<const s16*, D.filters> table{};
    for (u32 n = 0; n < D.filters; ++n) table[n] = FILTERS<D>.coefficients[n];
    // The replacement has 4 * 8 numbers, so it fits only while the one linear and sharp design has
    // that shape.
    if (D.linear && D.sharpness == S1) table[0] = SHARP_INTERPOLATOR_4X8;
    return table;
}();

namespace {
struct Family {
    FilterDesign design;
    MVScalerCoefIf::FilterSet set;
    Table luma, chroma;
};
}  // namespace

template <FilterDesign LUMA, FilterDesign CHROMA = LUMA>
static constexpr Family family(MVScalerCoefIf::FilterSet set) {
    // The design is that of luma and answers for chroma too, so both must agree in taps, phases,
    // number of filters and largest ratio.
    return {LUMA, set, TABLE<LUMA>.data(), TABLE<CHROMA>.data()};
}

constexpr Family FAMILIES[] = {
    family<FILT_4X8F64S0G1024L1>(MVScalerCoefIf::FILTER_SET_1),
    family<FILT_4X8F64S1G1024L1, FILT_4X8F64S0G1024L1>(MVScalerCoefIf::FILTER_SET_1),
    family<FILT_8X32F193SN1G8192L0>(MVScalerCoefIf::FILTER_SET_0),
    family<FILT_8X32F193S0G8192L0>(MVScalerCoefIf::FILTER_SET_0),
    family<FILT_8X32F193S1G8192L0, FILT_8X32F193S0G8192L0>(MVScalerCoefIf::FILTER_SET_0),
    family<FILT_4X32F193SN1G8192L0>(MVScalerCoefIf::FILTER_SET_0),
    family<FILT_4X32F193S0G8192L0>(MVScalerCoefIf::FILTER_SET_0),
    family<FILT_4X32F193S1G8192L0, FILT_4X32F193S0G8192L0>(MVScalerCoefIf::FILTER_SET_0),
};

// All six properties must match exactly; no nearest family is chosen. `filterBits` is what the
// highest filter index needs: 6 bits for 64 filters (index 63), 8 bits for 193 (index 192).
int getCoefInfo(u32 filt_depth, u32 phases, s32 sharpness, u32 gain, bool linearSelect,
                MVScalerCoefIf::FilterSet set, Table* luma, Table* chroma, u32* filterBits, u32* numFilters,
                u32* maxRatio) {
    for (const Family& family : FAMILIES) {
        const FilterDesign& d = family.design;
        if (d.taps != filt_depth || d.phases != phases || d.sharpness != sharpness || d.gain != gain ||
            d.linear != linearSelect || family.set != set) {
            continue;
        }
        *luma = family.luma;
        *chroma = family.chroma;
        *filterBits = std::bit_width(d.filters - 1);
        *numFilters = d.filters;
        *maxRatio = d.max_ratio;
        return 0;
    }
    return -1;
}

// The single `|` makes both searches run, and a -1 from either becomes the result. A direction
// without a family keeps what an earlier calc found, even if the other one is updated.
int MVScalerCoefLut::calc() {
    return getCoefInfo(hFiltDepth, phases, sharpness, gain, linearSelect, filterSet, &_h_coef_table,
                       &_h_chroma_coef_table, &hFilterBits, &hNumFilters, &hMaxRatio) |
           getCoefInfo(vFiltDepth, phases, sharpness, gain, linearSelect, filterSet, &_v_coef_table,
                       &_v_chroma_coef_table, &vFilterBits, &vNumFilters, &vMaxRatio);
}

Table MVScalerCoefLut::getHorizontalCoefTable() {
    assert(_h_coef_table);
    return _h_coef_table;
}
Table MVScalerCoefLut::getHorizontalChromaCoefTable() {
    assert(_h_chroma_coef_table);
    return _h_chroma_coef_table;
}
Table MVScalerCoefLut::getVerticalCoefTable() {
    assert(_v_coef_table);
    return _v_coef_table;
}
Table MVScalerCoefLut::getVerticalChromaCoefTable() {
    assert(_v_chroma_coef_table);
    return _v_chroma_coef_table;
}

}  // namespace mv
