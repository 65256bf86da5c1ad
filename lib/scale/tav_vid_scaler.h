// A scaler block in one of the card's FPGA banks. It remembers what each pipeline was last asked for, so that
// the work of a frame programs only what has changed. The container owns and binds them; nothing here locks.
#pragma once
#include "scaler/api/mv_scaler_top.h"
#include "sw/fpga_reg_if.h"

namespace mv {

class TAVScaler final : public MVScalerTop {
  public:
    struct Binding {
        u32 bank = 0;
        u32 base = 0;        // of its registers
        u32 index = 0;       // among the card's blocks of its role
        u32 localIndex = 0;  // its slot in the bank
    };

    TAVScaler();
    bool bind(const Binding& binding);  // false, after a report: the object is not constructed yet
    const Binding& binding() const { return _binding; }

    void writeReg(u32 reg, u64 value) override { fpga_write(at(reg), value); }
    void writeRegFifo(u32 reg, u32 count, const u64* words) override;
    void writeRegBlock(u32 reg, u32 count, const u32* words, u32 wrap) override;
    void dmaWriteMVScalerBlock(u32 reg, u32 count, void* words, u32 chunk) override;
    u64 readReg(u32 reg) override { return fpga_read(at(reg)); }
    bool capabilityFlag() override { return true; }

    void calcScaleSettings(u32 p, const SimpleScaleSettings* s);
    void calcInputSettings(u32 p, const SimpleInputSettings* s);

    // True: the request is another than the last one, and takes its place. Angle, the largest intermediate
    // sizes, MaxOverlap and PrecropOffset make no difference.
    bool updateLastSimpSettings(u32 p, const SimpleScaleSettings* s, bool blur);
    bool updateLastInputSettings(u32 p, const SimpleInputSettings* s);
    void setLastSimpSettings(u32 p, const SimpleScaleSettings* s);

  private:
    struct LastRequest {  // without sizes at first, so that any real one differs
        SimpleScaleSettings scale = {.InWidth = 0, .InHeight = 0, .OutWidth = 0, .OutHeight = 0};
        bool blur = false;
        SimpleInputSettings input = {.Width = 0, .Height = 0};
    };

    hw_reg at(u32 reg) const { return {_binding.bank, _binding.base | reg}; }
    LastRequest* last(u32 p);  // null, after a report, if there is no such pipeline

    Binding _binding;
    bool _isInit;
    LastRequest _last[MVScalerTopConsts::MAX_PIPELINES];
};

}  // namespace mv
