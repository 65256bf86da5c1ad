// The board's CPLD, by 32-bit words. It configures the Spartan FPGA; word 1 is the strobe of
// board/chips/watchdog.h.
#pragma once
#include "board/fpga/rule_registers.h"

namespace board {

RuleRegisters& cpld();

}  // namespace board
