// What the kernel and the drivers ask of the board as a whole.
#pragma once
#include "lib/util/types.h"

namespace mv {

extern u32 bus_frequency;  // of the platform bus in hertz; the time base counts at a quarter of it

void bsp_watchdog_strobe();
void bsp_idle_hook();
extern bool upgrade_in_progress;
void board_reset();  // returns only while a firmware upgrade is in progress
void dump_spr_registers();
[[noreturn]] void operator_delete_trap(void* object);
[[noreturn]] void pure_virtual_trap();

}  // namespace mv
