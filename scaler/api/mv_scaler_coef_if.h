// Where a scaler gets its filters from: describe them with the setters, call calc, then ask for the tables.
// The answers belong to the last calc, whoever called it.
#pragma once
#include "lib/util/types.h"

namespace mv {

class MVScalerCoefIf {
  public:
    enum FilterSet : u32 { FILTER_SET_0, FILTER_SET_1 };
    enum : s32 { SOFT = -1, NEUTRAL = 0, SHARP = 1 };
    using Table = const s16* const*;  // [filter][tap * phases + phase]

    virtual void setHFiltDepth(u32 taps) = 0;
    virtual void setVFiltDepth(u32 taps) = 0;
    virtual void setPhases(u32 phases) = 0;
    virtual void setSharpness(s32 sharpness) = 0;
    virtual void setGain(u32 gain) = 0;
    virtual void setLinearSelect(bool linear) = 0;
    virtual void setFilterSet(FilterSet set) = 0;
    virtual int calc() = 0;  // 0: there are such filters

    virtual Table getHorizontalCoefTable() = 0;
    virtual Table getHorizontalChromaCoefTable() = 0;
    virtual u32 getHFilterBits() = 0;
    virtual u32 getHNumFilters() = 0;
    virtual u32 getHMaxRatio() = 0;
    virtual Table getVerticalCoefTable() = 0;
    virtual Table getVerticalChromaCoefTable() = 0;
    virtual u32 getVFilterBits() = 0;
    virtual u32 getVNumFilters() = 0;
    virtual u32 getVMaxRatio() = 0;

  protected:
    ~MVScalerCoefIf() = default;
};

}  // namespace mv
