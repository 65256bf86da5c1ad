// What the start-up does with each function on the PCI bus. An attach returns 0, or -1 when the registers
// can't be mapped.
#pragma once
#include "bsp/pci/pci.h"

namespace mv {

void pci_attach_drivers();

int fpga_pci_attach(PCI::tag_t tag);
int pex8624_pci_attach(PCI::tag_t tag);
int pex8112_pci_attach(PCI::tag_t tag);

}  // namespace mv
