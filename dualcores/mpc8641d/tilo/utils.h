// The loader's board support: registers, caches, the watchdog, the flash lock, and how the loader ends. Every
// long wait strobes the watchdog.
#pragma once
#include "bsp/pci/pex_registers.h"
#include "dualcores/mpc8641d/tilo/tilo.h"

namespace tilo {

// ccsr_read and ccsr_write are the words' accessors.
u8 ccsr_read8(u32 offset);
void ccsr_write8(u32 offset, u32 value);
void ccsr_update(u32 offset, u32 mask, u32 value);
u32 cpu_core_id();

bool uart_has_key();  // on this core's UART
char uart_getc();
void uart_unread(char key);  // one that was taken from the UART; the next uart_getc returns it
void watchdog_strobe();
u32 cpld_programming_window();

void msr_enable();  // interrupts, among others
int bsp_init();
void pic_init();
void cache_enable();
void icache_sync(u32 address, u32 length);

void tilo_flash_lock_init();
void tilo_flash_lock();
void tilo_flash_unlock();

void check_cpu();  // halts unless core 1 has low memory of its own
void print_cpu_info();
void lbc_dump_registers();
void gu_dump_mcpsumr();

[[noreturn]] void system_reset();
[[noreturn]] void board_hard_reset();
[[noreturn]] void halt();
[[noreturn]] void abort();

}  // namespace tilo
