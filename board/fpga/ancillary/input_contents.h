// The registers in which a receiver shows what it has found in a field: ancillary data, coded sound and
// macroblocks. docs/architecture.md has their layouts.
#pragma once
#include <optional>

#include "board/fpga/rule_registers.h"

namespace board {

constexpr uint32_t FIRST_INPUT_REGISTER = 0x10000, INPUT_REGISTERS = 0x400;  // of a bank; of each input

// Before the field's interrupt. Without a field, the receiver is not locked and finds nothing.
void show_input_contents(RuleRegisters& bank, unsigned local, std::optional<uint64_t> field);

}  // namespace board
