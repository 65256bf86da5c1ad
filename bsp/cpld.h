// The board's CPLD behind chip select 1 of the local bus: 32-bit registers by index, from cpld_map on. Who
// changes single bits of a register keeps others from doing so meanwhile.
#pragma once
#include "lib/util/types.h"

namespace mv {

struct space_t;

void cpld_map(space_t* space);
u32 cpld_read(u32 index);
void cpld_write(u32 index, u32 value);
u64 cpld_phys_base();
void cpld_pcie_words_set();  // the reset words of PCI Express, as a start leaves them

}  // namespace mv
