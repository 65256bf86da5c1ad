// The processor's block translations: the two that the loader adds, and aids for bringing up a board.
#pragma once
#include "dualcores/mpc8641d/tilo/tilo.h"

namespace tilo {

void bats_map_memory();  // 256 MiB at 0x30000000 and the second GiB; needs what hid0_enable_high_bats sets
void bats_clear();
u32 dbat4_map(u32 base, u32 size);  // one to one, for a device; returns the base

void hid0_enable_high_bats();         // and their extended lengths
void hid0_write_extended(u32 value);  // with extended addressing
void hid0_init();                     // all three, and nothing else

}  // namespace tilo
