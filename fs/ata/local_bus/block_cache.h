// A write-through cache of 64 sectors in front of the card on the local bus. There is one, for one device and
// one thread. Reads and writes return 0 or the driver's result; a block that failed is not kept.
#pragma once
#include "fs/ata/local_bus/pio.h"

namespace mv::local_ata {

void cache_init();  // first, and whenever the card has changed
// Blocks that are fetched with `keep_old` make room before any other does: for what is read only once.
int cache_read(const ata_device* dev, u32 block, void* buffer, u32 count, bool keep_old);
int cache_write(const ata_device* dev, u32 block, const void* buffer, u32 count);
void cache_statistics();

}  // namespace mv::local_ata
