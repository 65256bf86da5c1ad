// The card's video FPGAs, one for each bank, as functions of the PCI tree.
#pragma once
#include "board/pci_function.h"

namespace board {

unsigned fpga_banks();  // the PCI tree has as many of them
PciFunction& fpga(unsigned bank);

}  // namespace board
