// The board as a whole: its start before the kernel runs, its reset and watchdog, and what the kernel and the
// drivers ask of it.
#pragma once
#include "lib/util/types.h"

namespace mv {

struct rtc_t;

extern u32 bus_frequency;   // of the platform bus in hertz; the time base counts at a quarter of it
extern rtc_t* board_clock;  // for whoever sets the card's time

void bsp_init();        // console, address map, local bus, time of day; first of all
u32 rtc_window_map();   // a part of it: opens the clock chip's window and returns its address
void dbat_configure();  // from now on stores to the exception vectors fault
void board_status_print();
s32 time_now(s32* seconds = nullptr);           // since 1970
void date_stamp_print(const char* end = ": ");  // the time of day
u32 bsp_memory_size();                          // in bytes, as the boot environment says

void bsp_watchdog_strobe();
void bsp_idle_hook();

// A reset waits for the watchdog, so these return only while a firmware upgrade is in progress. Who upgrades
// sets the flag.
extern bool upgrade_in_progress;
void board_reset();
inline void board_reset2() { board_reset(); }

// ---- Traps
void machine_check_dump();
void dump_spr_registers();  // a part of it, without the trace buffer and the PCI buses
void print_processor_register(const char* name, u32 offset);
void trace_buffer_clear();
[[noreturn]] void operator_delete_trap(void* object);
[[noreturn]] void pure_virtual_trap();

// ---- The graphics outputs ask for these; the outputs take their raster and rate elsewhere.
constexpr u32 so_query_stub() { return 0; }
void setSOFrmRate(u32 rate);
void setSORes(u32 raster, u32 output);

}  // namespace mv
