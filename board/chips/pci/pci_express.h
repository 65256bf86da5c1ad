// The processor's two PCI Express controllers; the card's PCI tree is behind the second one. After each
// change the devices behind the tree's BARs move on the bus to where the processor's windows now reach them.
#pragma once
#include "board/processor/device.h"

namespace board {

Device& pex_controller(unsigned index);  // 0 and 1
void pex_windows_changed();

}  // namespace board
