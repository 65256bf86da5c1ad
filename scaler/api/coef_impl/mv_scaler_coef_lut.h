// The scalers' families of polyphase filters, constant data. In a family, filter 0 interpolates and each
// further one has a lower cut-off, up to the one for scaling down by the family's largest ratio.
#pragma once
#include "scaler/api/mv_scaler_coef_if.h"

namespace mv {

// 0, or -1 and nothing stored if there is no such family. Sharp luma comes with neutral chroma.
int getCoefInfo(u32 filt_depth, u32 phases, s32 sharpness, u32 gain, bool linearSelect,
                MVScalerCoefIf::FilterSet set, MVScalerCoefIf::Table* luma, MVScalerCoefIf::Table* chroma,
                u32* filterBits, u32* numFilters, u32* maxRatio);

class MVScalerCoefLut final : public MVScalerCoefIf {
  public:
    void setHFiltDepth(u32 taps) override { hFiltDepth = taps; }
    void setVFiltDepth(u32 taps) override { vFiltDepth = taps; }
    void setPhases(u32 count) override { phases = count; }
    void setSharpness(s32 value) override { sharpness = value; }
    void setGain(u32 value) override { gain = value; }
    void setLinearSelect(bool linear) override { linearSelect = linear; }
    void setFilterSet(FilterSet set) override { filterSet = set; }
    int calc() override;

    // Asking for a table before a calc has found one is a panic.
    Table getHorizontalCoefTable() override;
    Table getHorizontalChromaCoefTable() override;
    u32 getHFilterBits() override { return hFilterBits; }
    u32 getHNumFilters() override { return hNumFilters; }
    u32 getHMaxRatio() override { return hMaxRatio; }
    Table getVerticalCoefTable() override;
    Table getVerticalChromaCoefTable() override;
    u32 getVFilterBits() override { return vFilterBits; }
    u32 getVNumFilters() override { return vNumFilters; }
    u32 getVMaxRatio() override { return vMaxRatio; }

  private:
    u32 hFiltDepth = 4, vFiltDepth = 4, phases = 8;
    s32 sharpness = NEUTRAL;
    u32 gain = 1024;
    bool linearSelect = true;
    FilterSet filterSet = FILTER_SET_1;

    Table _h_coef_table = nullptr, _h_chroma_coef_table = nullptr;
    u32 hFilterBits = 0, hNumFilters = 0, hMaxRatio = 0;
    Table _v_coef_table = nullptr, _v_chroma_coef_table = nullptr;
    u32 vFilterBits = 0, vNumFilters = 0, vMaxRatio = 0;
};

}  // namespace mv
