// The interrupt line that the inputs and the scalers of an FPGA bank share. It is up while one of them is
// enabled and pending; they are numbered within their bank.
#pragma once
#include "board/fpga/rule_registers.h"

namespace board {

void fpga_input_interrupt(RuleRegisters& bank, unsigned input);    // lost unless it is enabled
void fpga_scaler_interrupt(RuleRegisters& bank, unsigned scaler);  // pending until it is acknowledged

}  // namespace board
