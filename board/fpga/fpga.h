// The card's video FPGAs, one for each bank, as functions of the PCI tree. What their registers do is in
// board/fpga/fpga_rules.h.
#pragma once
#include "board/chips/pci/pci_function.h"
#include "board/fpga/rule_registers.h"

namespace board {

unsigned fpga_banks();  // the PCI tree has as many of them
PciFunction& fpga(unsigned bank);

constexpr uint64_t FPGA_REGISTERS_BYTES = 2 << 20, FPGA_MEMORY_BYTES = uint64_t(2) << 30;
RuleRegisters& fpga_registers(unsigned bank);
RuleRegisters& fpga_modules(unsigned bank);  // behind the indirect port, at module << 16 | register
Device& fpga_memory(unsigned bank);

}  // namespace board
