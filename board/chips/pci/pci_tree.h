// Which PCI function sits where on the card: the one table of them. A chip hangs on the tree as a
// PciFunction, with a Device of its own behind each of its BARs.
#pragma once
#include <vector>

#include "board/chips/pci/pci_function.h"

namespace board {

struct PciSlot {
    const PciSlot* bridge;  // its secondary bus is the slot's; null: bus 0
    unsigned device;
    PciFunction& function;

    unsigned bus() const;
    // Whether the bridges above let this range of bus addresses through.
    bool reached_by(bool io, uint64_t first, uint64_t last) const;
};
const std::vector<const PciSlot*>& pci_slots();  // the root port comes first

// The port of the PCI Express switch that leads to an FPGA's place; the one upstream when the place is empty.
PciFunction& pcie_switch_port(unsigned place);

// Who answers a configuration cycle. The bridges route it by the bus numbers that the firmware gave them;
// null when nobody does.
PciFunction* pci_function_at(unsigned bus, unsigned device, unsigned function);

}  // namespace board
