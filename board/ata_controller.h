// The ATA controller with the CompactFlash card, as a function of the PCI tree.
#pragma once
#include "board/pci_function.h"

namespace board {

PciFunction& ata_controller();

}  // namespace board
