/*
 * Answers what the kernel and the drivers ask of the board as a whole: guarded low memory,
 * temperatures, the date, the memory size, and the watchdog with the reset built on it. Whatever
 * writes the exception vectors has to run before dbat_configure. The memory size comes from the
 * boot environment and is remembered after the first call.
 */
#include "bsp/board_support.h"

#include "bsp/boot_env.h"
#include "bsp/cpld.h"
#include "bsp/i2c.h"
#include "bsp/pci/pcie_switch.h"
#include "bsp/time/calendar.h"
#include "bsp/time/tod.h"
#include "lib/util/number.h"
#include "zyk/critical.h"
#include "zyk/kprintf.h"
#include "zyk/panic.h"

namespace mv {

u32 bus_frequency;
bool upgrade_in_progress;

// Nobody may touch 128 KB at 0x10000000, and the first 128 KB of all, with the exception vectors, only be
// read.
void dbat_configure() {
    enum : u32 { DBAT0U = 536, DBAT0L = 537, DBAT7U = 574, DBAT7L = 575 };
    static constexpr struct {
        u32 number, value;
    } words[] = {{DBAT7L, 0x10000010}, {DBAT7U, 0x10000003}, {DBAT0L, 0x13}, {DBAT0U, 0x3}};
    // In each pair the lower word goes first: the upper one carries the valid bits and would
    // otherwise switch the block on with old attributes.
    for (const auto& word : words) {
        spr_write(word.number, word.value);
        isync();
    }
}

void board_status_print() {
    const u32 id = pex8624_i2c_read(2, 0, 0);
    kprintf("PEX8624 i2c %x %x %x %x\n", id >> 24, id >> 16 & 0xFF, id >> 8 & 0xFF, id & 0xFF);
    static constexpr struct {
        const char* name;
        u8 address;
    } sensors[] = {{"u63", 0x32}, {"u88", 0x9A}, {"u40", 0x56}, {"FPGA[0]", 0x30}, {"FPGA[1]", 0x98}};
    i2c_bus_init(1);
    for (const auto& sensor : sensors) {
        u8 celsius = 0;
        i2c_read_register(i2c_get_bus(1), sensor.address, 1, &celsius);
        kprintf("temp %s %dC\n", sensor.name, celsius);
    }
}

s32 time_now(s32* seconds) { return tod_seconds(seconds); }

void date_stamp_print(const char* end) {
    const s32 now = time_now();
    tm date;
    // tm counts years from 1900 and months from 0, so second 0 prints as 1970-01-01 00:00:00.
    time_to_tm(&now, &date);
    kprintf("%04u-%02u-%02u %02u:%02u:%02u%s", date.tm_year + 1900, date.tm_mon + 1, date.tm_mday,
            date.tm_hour, date.tm_min, date.tm_sec, end);
}

u32 bsp_memory_size() {
    static u32 bytes;
    // Zero means not yet determined. A missing variable or one that reads as zero gives 1 GB, so
    // later calls return here without printing again.
    if (bytes) return bytes;
    const char* text = boot_getenv("_MEMSIZE");
    kprintf("_MEMSIZE=%s\n", text);
    if (text) bytes = strtoul(text, nullptr, 10);
    if (!bytes) bytes = 0x40000000;
    return bytes;
}

// ---- Watchdog and reset

void bsp_watchdog_strobe() {
    cpld_write(1, 1);
    cpld_write(1, 0);
}

void bsp_idle_hook() {}

void board_reset() {
    if (upgrade_in_progress) {
        kprintf("attempt to reset while upgrade in progress\n");
        return;
    }
    // From here on nobody else may run and strobe the watchdog, or the reset that the loop waits
    // for would not come.
    kernel_critical_enter();
    bsp_watchdog_strobe();  // for the last time; before the scheduler runs it is the first, which starts it
    for (;;) cpu_nap();
}

void operator_delete_trap(void*) { panic("operator delete called"); }
void pure_virtual_trap() { panic("pure virtual method called"); }

void setSOFrmRate(u32) { kprintf("%s not implemented \n", __func__); }
void setSORes(u32, u32) { kprintf("%s not implemented \n", __func__); }

}  // namespace mv
