// The Spartan FPGA behind chip select 4 of the local bus, the board's glue logic: 32-bit words by index, from
// spartan_map on. Most words read something else than what was written to them.
#pragma once
#include "lib/util/types.h"

namespace mv {

struct space_t;

constexpr u32 SPARTAN_WORDS = 0x2000;

void spartan_map(space_t* space);
u32 spartan_read(u32 word);
void spartan_write(u32 word, u32 value);
u32 spartan_address(u32 word);  // for who writes a word in a tight loop

}  // namespace mv
