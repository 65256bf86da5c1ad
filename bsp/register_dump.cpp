/*
 * Shows the state of the processor on the console and holds a few small helpers for the same kind
 * of work. The dumps walk constant tables and read special-purpose registers by number and the
 * others by their offset in the register block. dump_cpu_registers prints its groups one after the
 * other and then gives the running program a chance to add its own. The rest waits for a key or
 * for a while, or answers PCI-X calls with a message and 0.
 */
#include "bsp/register_dump.h"

#include "bsp/pci/pex_registers.h"
#include "bsp/serial/serial_ports.h"
#include "zyk/clock.h"
#include "zyk/kprintf.h"
#include "zyk/program.h"
#include "zyk/timebase.h"

namespace mv {

void ccsr_print_reg(u32 offset) { kprintf("reg[%08x] = %08x\n", offset, ccsr_read(offset)); }
u32 cpu_pir() { return spr_read(SPR_PIR); }

// ---- The interrupt controller

struct register_row {
    // One row stands for `count` registers that lie `step` bytes apart; with the defaults it is a
    // single one. {0x01300, 2, 8} covers 0x01300 and 0x01308.
    u32 first, count = 1, step = 0x10;
};
// clang-format off
static constexpr register_row pic_registers[] = {
    {0x00000, 2}, {0x00040, 8},                                  // the reading core's own
    {0x01000}, {0x01020}, {0x01080}, {0x01090}, {0x01098}, {0x010A0},
    {0x010B0, 21},                                               // timers A
    {0x01300, 2, 8}, {0x01310},
    {0x01320, 2, 4}, {0x01330}, {0x01340, 2, 4}, {0x01350}, {0x01360, 2, 4}, {0x01370},
    {0x01380, 2, 4}, {0x01390}, {0x013A0, 2, 4}, {0x013B0}, {0x013C0, 2, 4},
    {0x01400, 4}, {0x01500, 2}, {0x01600, 8}, {0x01720}, {0x01740},  // messages
    {0x020F0, 17}, {0x02300},                                    // timers B
    {0x10000, 24}, {0x10200, 96},                                // external and internal sources,
    {0x11600, 8}, {0x11C00, 16},                                 // those of messages
    {0x20040, 8}, {0x21040, 8},                                  // core 0 and core 1
};
// clang-format on

void dump_pic_registers() {
    // The table's offsets are relative to this base. The row {0x10200, 96} runs up to 0x10200 + 95
    // * 0x10 = 0x107F0, which is read at 0x507F0 in the register block.
    constexpr u32 PIC_BASE = 0x40000;
    for (const register_row& row : pic_registers)
        for (u32 i = 0, r = row.first; i < row.count; ++i, r += row.step)
            kprintf("(0x%05x)+PIC_BASE @ %08x = %08x\n", r, PIC_BASE + r, ccsr_read(PIC_BASE + r));
}

// ---- The core and the processor's configuration

struct named_register {
    const char* name;
    // In special_registers this is the number for spr_read, in the other tables an offset for
    // ccsr_read. Nothing in the type tells them apart, so a new entry must go into a table of the
    // right kind.
    u32 number;
};
// clang-format off
static constexpr named_register special_registers[] = {
    {"HID0", SPR_HID0}, {"HID1", SPR_HID1}, {"ICTRL", 1011}, {"MSSCR0", 1014}, {"MSSSR0", SPR_MSSSR0},
    {"LDSTCR", 1016}, {"L2CR", 1017}, {"SPRN_SDR1", SPR_SDR1},
};
static constexpr named_register global_utilities[] = {
    {"GU_PORPLLSR", 0xE0000}, {"GU_PORBMSR", 0xE0004}, {"GU_PORIMPCR", 0xE0008}, {"GU_PORDEVSR", 0xE000C},
    {"GU_PORDBGMSR", 0xE0010}, {"GU_PORCIR", 0xE0020}, {"GU_RSTRSCR", 0xE0094}, {"GU_RSTCR", 0xE00B0},
};
static constexpr named_register local_configuration[] = {
    {"CCSRBAR", 0x0}, {"ALTCBAR", 0x8}, {"ALTCAR", 0x10}, {"BPTR", 0x20},
};
static constexpr named_register memory_map[] = {{"ABCR", 0x1000}, {"DBCR", 0x1008}, {"PCR", 0x1010}};
static constexpr named_register core_numbers[] = {{"PIC_PRR", 0x41098}, {"PIC_PIR", 0x41090}};
// clang-format on

static void dump_block_translation(char kind, u32 first_four, u32 last_four) {
    for (u32 pair = 0; pair < 8; ++pair) {
        // The eight pairs lie in two groups of four with separate numbers, and in each pair the
        // upper register comes right before the lower. For kind I, pair 5 is in the group from 560
        // on: 560 + 1 * 2 = 562 is its upper half and 563 its lower.
        const u32 upper = (pair < 4 ? first_four : last_four) + pair % 4 * 2;
        kprintf("%cBAT%uL = %08x\n", kind, pair, spr_read(upper + 1));
        kprintf("%cBAT%uU = %08x\n", kind, pair, spr_read(upper));
    }
}

// The table's length is deduced from the array, so entries can be added without a count to keep in
// step.
template <u32 N>
static void dump_ccsr(const char* title, const named_register (&registers)[N]) {
    puts(title);
    for (const named_register& r : registers)
        kprintf("%s @ %08x = %08x\n", r.name, r.number, ccsr_read(r.number));
}

static void dump_local_access_windows() {
    for (u32 n = 0; n < 10; ++n) {
        // Each window takes 0x20 bytes, with the attributes 8 behind the base. Window 1 is at
        // 0xC28, where pex_open_windows looks for the first part of the memory.
        const u32 base = 0xC08 + 0x20 * n, attributes = base + 8;
        kprintf("LA_BASE+LAWBAR%u @ %08x = %08x\n", n, base, ccsr_read(base));
        kprintf("LA_BASE+LAWAR%u @ %08x = %08x\n", n, attributes, ccsr_read(attributes));
    }
}

void dump_cpu_registers() {
    kprintf("SPR registers:\nMSR = %08x\n", msr_read());
    dump_block_translation('D', SPR_DBAT0U, 568);
    dump_block_translation('I', 528, 560);
    for (const named_register& r : special_registers) kprintf("%s = %08x\n", r.name, spr_read(r.number));
    dump_ccsr("GU registers:", global_utilities);
    dump_ccsr("Local configuration registers:", local_configuration);
    dump_local_access_windows();
    dump_ccsr("Memory map registers:", memory_map);
    dump_ccsr("PIR registers:", core_numbers);
    // The hook is optional, and null means that the program has nothing to add.
    if (this_program.after_cpu_registers) this_program.after_cpu_registers();
}

// ---- Waiting

char wait_key() {
    // Waits without a time limit and sleeps between the looks, so other work can go on. The
    // character is fetched only when the port has counted one.
    constexpr int CONSOLE = 6;
    while (!serial_port_rx_count(CONSOLE)) sleep_ms(1);
    return char(serial_port_getc(CONSOLE));
}

// `n` is a number of rounds, not a time: how long one takes depends on the speed of the core,
// which stays busy throughout. Zero or a negative `n` returns at once.
void busy_delay(int n) {
    for (; n > 0; --n) delay_iterations(8'000'000);
}

// ---- PCI-X

static void not_implemented(const char* function) { kprintf("%s not implemented \n", function); }
u64 pcix_bar() {
    not_implemented(__func__);
    return 0;
}
u32 pcix_lookup() {
    not_implemented(__func__);
    return 0;
}

}  // namespace mv
