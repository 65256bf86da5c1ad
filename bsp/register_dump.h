// Aids for bringing up a board: what the processor's registers hold, printed on the console, and a few things
// that a developer calls from a debugger. ccsr_read is in bsp/pci/pex_registers.h.
#pragma once
#include "lib/util/types.h"

namespace mv {

void dump_pic_registers();  // reading the controller acknowledges an interrupt that is pending
void dump_cpu_registers();
void ccsr_print_reg(u32 offset);
u32 cpu_pir();  // the number of this core

char wait_key();         // on the console's port
void busy_delay(int n);  // 10 ms each

// PCI-X is on other boards.
u64 pcix_bar();
u32 pcix_lookup();

}  // namespace mv
