// The fractional PLLs that clock a bank's outputs, behind the bank's registers 126, 127, 282 and 283.
#pragma once

namespace board {

double output_pll_hz(unsigned bank,
                     unsigned pll);  // of its counter 0 since its last start; 0: it does not run

}  // namespace board
