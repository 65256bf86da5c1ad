// The ATA controller of the PCI tree. Its second channel has the socket of the CompactFlash card.
#pragma once
#include "board/chips/pci/ata_socket.h"
#include "board/chips/pci/pci_function.h"

namespace board {

PciFunction& ata_controller();
AtaSocket& compact_flash_socket();  // holds "compactflash" of the card's folder when the card starts

}  // namespace board
