// The SiI0680 ATA controller: two channels, of which the second one has the CompactFlash slot.
#pragma once
#include "bsp/pci/pci.h"
#include "fs/ata/ata.h"

namespace mv {

int sii0680_attach(PCI::tag_t tag);  // once, after the PCI scan
ata_softc* sii0680_channel(u32 channel);
void sii0680_dma_error_dump(ata_softc* ch, const void* buffer, u32 sectors);

}  // namespace mv
