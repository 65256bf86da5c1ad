// The counters of one fractional PLL, whose registers a subclass reaches. Output counter 0 gives
// fref * (M + K / 2^32) / N / C. In this order: reset the parameters, calculate them, program them.
#pragma once
#include "lib/util/types.h"

namespace mv {

constexpr u32 N_FPLL_C_COUNTER_OUTPUTS = 18;

class Stratix5FPLLConfig {
  public:
    enum solution : u32 { EXACT, APPROXIMATE, NO_SOLUTION };

    void resetParameters();  // only the first time
    bool isInitialized() const { return initialized; }
    // The logical counter is the physical one that reads `value`, if any does.
    void mapCounter(u32 logical, u32 value);
    solution calculateBaseFPLLParameters(u32 fout, u32 fref);          // without a solution nothing changes
    void assignBaseFPLLFrequencyDivisor(u32 c_count_id, u32 divisor);  // that counter gives fout / divisor
    bool programBaseFPLL();                                            // false: the PLL has not confirmed it
    void setFractionalStep(bool up);                                   // K + 1, or K again

    static u32 encodeCounter(u32 divider);

  protected:
    ~Stratix5FPLLConfig() = default;
    virtual void write_reg(u32 reg, u32 value) = 0;
    virtual u32 read_reg(u32 reg) = 0;
    virtual void delay_ms(u32 ms) = 0;

  private:
    void start();

    bool initialized = false, params_valid = false, programmed = false;
    u16 m_count = 0;
    u32 k_frac = 0;
    struct {
        u8 c_phys;    // its physical number
        u16 c_count;  // 0: it is not programmed
    } _counters[N_FPLL_C_COUNTER_OUTPUTS] = {};
};

}  // namespace mv
