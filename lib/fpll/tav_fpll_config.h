// The PLLs that make the outputs' clocks, one for each output of a bank. A clock is the raster's pixel clock
// divided by its pixels per clock. Programming and each step sleep 1 ms.
#pragma once
#include "lib/fpll/stratix5_fpll_config.h"

namespace mv {

class TAVFPLLConfig final : public Stratix5FPLLConfig {
  public:
    void init(u32 bank, u32 pll);
    bool programFPLLParameters(u32 raster, u32 rate_numerator, u32 rate_denominator);  // prints a failure
    // The clock is a step faster while the read port's FIFO is more than half full.
    void trackFifoLevel(u16 level);

  private:
    void write_reg(u32 reg, u32 value) override;
    u32 read_reg(u32 reg) override;
    void delay_ms(u32 ms) override;
    bool execute(u32 command);

    u32 _bank = 0, _pll = 0;
    bool _faster = false;
};

TAVFPLLConfig* fpll_config_for(u32 bank, u32 pll);

}  // namespace mv
