// The parts of the start-up that lead to the card in the CompactFlash slot, for tests and benchmarks.
#pragma once
#include "bsp/pci/pci_express.h"

namespace mv {

// The second PCI Express controller, ready to be configured, and an address map as large as `map_size`.
pex_controller* controller(u64 map_size = 0x10'00000000);

void scan_pci();     // once, as benchmarks share a card
void attach_slot();  // from the PCI scan to the channel's thread, which looks for a card
void mount_slot();   // "card1"; waits for it

}  // namespace mv
