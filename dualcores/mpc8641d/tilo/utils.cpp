/*
 * Gives the loader its access to the processor and the board: device registers, the console's
 * input, interrupts, caches, a lock on the flash shared by the cores, and register printouts. Most
 * functions are thin wrappers that read or write a register directly. The state kept here is one
 * returned key and the flash lock. Changes to special registers go through one helper that orders
 * them against the code around them, and the ways out at the end do not return.
 */
#include "dualcores/mpc8641d/tilo/utils.h"

#include <assert.h>

#include <optional>
#include <span>
#include <utility>

#include "board/door.h"
#include "bsp/board_support.h"
#include "bsp/serial/uart.h"
#include "dualcores/mpc8641d/tilo/memory_map.h"
#include "mpi/mpi.h"
#include "zyk/critical.h"
#include "zyk/interrupts/extintr_pic.h"
#include "zyk/timebase.h"

namespace tilo {

constexpr u32 CCSR = 0xE0000000;
enum : u32 { SPR_SVR = 286, SPR_L2CR = 1017 };
enum : u32 {
    HID0_ICE = 0x8000,
    HID0_DCE = 0x4000,
    HID0_DLOCK = 0x1000,
    HID0_ICFI = 0x800,
    HID0_DCFI = 0x400
};

u8 ccsr_read8(u32 offset) { return io_read8(CCSR + offset); }
void ccsr_write8(u32 offset, u32 value) { io_write8(CCSR + offset, u8(value)); }
// Only the bits in mask change: an old 0xF0 with mask 0x0F and value 0x35 becomes 0xF5. The read
// and the write are separate accesses, so nobody else may change the register between them.
void ccsr_update(u32 offset, u32 mask, u32 value) {
    ccsr_write(offset, (ccsr_read(offset) & ~mask) | (value & mask));
}
u32 cpu_core_id() { return mpi_core(); }

// There is room for one key. A second uart_unread before the next uart_getc replaces the first.
static std::optional<char> unread_key;

void uart_unread(char key) { unread_key = key; }
bool uart_has_key() { return unread_key || uart_read(cpu_core_id(), UART_LINE_STATUS) & UART_DATA_READY; }

char uart_getc() {
    constexpr u32 REST_ROUNDS = 80'000;  // 100 us
    // The watchdog is strobed before the first test and after each pause, so waiting for a key can
    // last as long as it likes.
    for (watchdog_strobe(); !uart_has_key(); watchdog_strobe()) delay_iterations(REST_ROUNDS);
    const critical_section no_handler_takes_it;
    // The returned key goes before what the UART holds, which keeps the order of typing. The
    // exchange empties the slot as it takes the key, so it is delivered once.
    if (unread_key) return *std::exchange(unread_key, std::nullopt);
    return char(uart_read(cpu_core_id(), UART_DATA));
}

void watchdog_strobe() { bsp_watchdog_strobe(); }
u32 cpld_programming_window() { return u32(space_base(&memory_map.cpld)) + 0x8000; }

// ---- Interrupts and caches

void msr_enable() {
    // Clearing MSR_IP selects the exception vectors in low memory, so handlers must stand there
    // before this call lets interrupts in. With MSR_FP clear, a floating-point instruction traps.
    msr_write((msr_read() | MSR_EE | MSR_ME | MSR_IR | MSR_DR | MSR_RI) & ~(MSR_IP | MSR_FP));
}

void pic_init() {
    constexpr int ANY_PRIORITY = 15;
    // Both cores share the interrupt sources, so core 0 alone resets them; the task priority
    // belongs to the calling core.
    if (cpu_core_id() == 0) mpic_reset_sources();
    set_task_priority(ANY_PRIORITY);
}

int bsp_init() {
    kprintf("BSP init...core[%d]\n", cpu_core_id());
    pic_init();
    return 0;
}

// The sync lets earlier memory accesses finish under the old setting, and the isync makes the
// instructions that follow run under the new one.
static void spr_set(u32 number, u32 value) {
    door::sync();
    spr_write(number, value);
    isync();
}

void cache_enable() {
    enum : u32 { L2_ENABLE = 0x80000000, L2_INVALIDATE = 0x00200000, L2_BUSY = 0x20 };
    const u32 hid0 = spr_read(SPR_HID0) & ~(HID0_DLOCK | HID0_DCFI);
    // Three writes in order: unlock the data cache, switch it on while invalidating its contents,
    // then drop the invalidate bit and leave it on.
    for (const u32 value : {hid0, hid0 | HID0_DCE | HID0_DCFI, hid0 | HID0_DCE}) spr_set(SPR_HID0, value);

    // The L2 cache is switched off before it is invalidated, and enabled only after the busy bit
    // has cleared, so that no stale line can be hit. The last write sets the enable bit and
    // nothing else.
    if (spr_read(SPR_L2CR) & L2_ENABLE) spr_set(SPR_L2CR, spr_read(SPR_L2CR) & ~L2_ENABLE);
    spr_set(SPR_L2CR, spr_read(SPR_L2CR) | L2_INVALIDATE);
    while (spr_read(SPR_L2CR) & L2_BUSY) cpu_relax();
    spr_set(SPR_L2CR, L2_ENABLE);
}

void icache_sync(u32 address, u32 length) {
    constexpr u32 LINE = 32;
    // The range grows to whole lines: address 0x1010 with length 0x30 becomes 0x1000 to 0x1040,
    // two lines. An aligned address with length 0 gives an empty range, for which one line is
    // still flushed.
    const u32 start = address & ~(LINE - 1), end = u32(align_up(u64(address) + length, LINE));
    kprintf("SYNC ICACHE FROM %X TO %X\n", start, end);
    door::sync();
    cache_flush(memory_at(start), end > start ? end - start : LINE);
    // New code must have reached memory before isync throws away instructions fetched earlier;
    // otherwise old ones could still run.
    door::sync();
    isync();
}

// ---- The flash lock

static Mpi_mutex flash_lock{MPI_LOCK_FLASH_BIG};

void tilo_flash_lock_init() {
    if (Mpi_mutex_init(&flash_lock, MPI_LOCK_FLASH_BIG) != 0)
        kprintf("%s: can not init flash memory lock\n", "umain");
}
void tilo_flash_lock() {
    // Trying first keeps the message for the case in which there really is a wait. Mpi_lock then
    // blocks until the other core lets go.
    if (Mpi_try_lock(&flash_lock)) return;
    puts("Waiting for the flash lock: the other core loads or starts its system.");
    Mpi_lock(&flash_lock);
}
void tilo_flash_unlock() { Mpi_unlock(&flash_lock); }

// ---- What the processor says of itself

void check_cpu() {
    constexpr u32 PORDEVSR = 0xE000C, LOW_MEMORY_OFFSET = 0x80;
    if (ccsr_read(PORDEVSR) & LOW_MEMORY_OFFSET)
        return void(puts("===>Core 1 low memory offset mode enabled"));
    puts("===>Core 1 low memory offset mode disabled...system halt");
    assert_in("void check_cpu()", 0);
}

// The number is a bit mask in the two HID tables and an offset from CCSR in the table of
// registers.
struct Named {
    u32 number;
    const char* name;
};
// clang-format off
static constexpr Named hid0_bits[] = {
    {0x80000000, "EMCP"}, {0x40000000, "ECPE"}, {0x20000000, "EBA"}, {0x10000000, "EBD"}, {0x08000000, "BCLK"},
    {0x04000000, "TBEN"}, {0x01000000, "STEN"}, {0x00800000, "HBATEN"}, {0x00400000, "NAP"},
    {0x00200000, "SLEEP"}, {0x00100000, "DPM"}, {0x00040000, "BHTCLR"}, {0x00020000, "XAEN"},
    {0x00010000, "NHR"}, {0x8000, "ICE"}, {0x4000, "DCE"}, {0x2000, "ILOCK"}, {0x1000, "DLOCK"},
    {0x0800, "ICFI"}, {0x0400, "DCFI"}, {0x0200, "SPD"}, {0x0100, "XBSEN"}, {0x0080, "SGE"}, {0x0020, "BTIC"},
    {0x0010, "LRSTK"}, {0x0008, "FOLD"}, {0x0004, "BHT"}, {0x0002, "NOOPDST"}, {0x0001, "NOOPTI"},
};
static constexpr Named hid1_bits[] = {
    {0x80000000, "EMCP"}, {0x20000000, "EBA"}, {0x10000000, "EBD"}, {0x00800000, "DFS4"}, {0x00400000, "DFS2"},
    {0x00020000, "PC5"}, {0x00010000, "PC0"}, {0x8000, "PC1"}, {0x4000, "PC2"}, {0x2000, "PC3"},
    {0x1000, "PC4"}, {0x0800, "SYNCBE"}, {0x0400, "ABE"},
};
static constexpr Named local_bus_registers[] = {
    {0x5000, "BR0"}, {0x5008, "BR1"}, {0x5010, "BR2"}, {0x5018, "BR3"},
    {0x5020, "BR4"}, {0x5028, "BR5"}, {0x5030, "BR6"}, {0x5038, "BR7"},
    {0x5004, "OR0"}, {0x500C, "OR1"}, {0x5014, "OR2"}, {0x501C, "OR3"},
    {0x5024, "OR4"}, {0x502C, "OR5"}, {0x5034, "OR6"}, {0x503C, "OR7"},
    {0x5068, "MAR"}, {0x5070, "MAMR"}, {0x5074, "MBMR"}, {0x5078, "MCMR"},
    {0x5084, "MRTPR"}, {0x5088, "MDR"}, {0x5094, "LSDMR"}, {0x50A0, "LURT"},
    {0x50A4, "LSRT"}, {0x50B0, "LTESR"}, {0x50B4, "LTEDR"}, {0x50B8, "LTEIR"},
    {0x50BC, "LTEATR"}, {0x50C0, "LTEAR"}, {0x50D0, "LBCR"}, {0x50D4, "LCRR"},
};
// clang-format on

static void print_bits(const char* title, u32 value, std::span<const Named> bits) {
    kprintf("%s: ", title);
    for (const Named& bit : bits)
        if (value & bit.number) kprintf(" %s", bit.name);
    kprintf("\n");
}

void print_cpu_info() {
    // Each register is read once, so the hexadecimal value and the bit names printed below it
    // agree.
    const u32 hid0 = spr_read(SPR_HID0), hid1 = spr_read(SPR_HID1);
    kprintf("PVR=%08X SVR=%08X HID0=%08X HID1=%08X MSR=%08X\n", spr_read(SPR_PVR), spr_read(SPR_SVR), hid0,
            hid1, msr_read());
    print_bits("HID0", hid0, hid0_bits);
    print_bits("HID1", hid1, hid1_bits);
}

static void print_register(const char* block, const Named& r) {
    kprintf("%s_BASE+%s @ %08x = %08x\n", block, r.name, r.number, ccsr_read(r.number));
}

void lbc_dump_registers() {
    puts("LBC registers:");
    for (const Named& r : local_bus_registers) print_register("LBC", r);
}

void gu_dump_mcpsumr() { print_register("GU", {0xE0090, "MCPSUMR"}); }

// ---- Ends

void system_reset() { board_hard_reset(); }

void board_hard_reset() {
    puts("performing software initiated hardware reset");
    // The caches are invalidated while still enabled, and the second write then turns them off and
    // clears the invalidate bits as well.
    spr_set(SPR_HID0, spr_read(SPR_HID0) | HID0_ICFI | HID0_DCFI);
    spr_set(SPR_HID0, spr_read(SPR_HID0) & ~(HID0_ICE | HID0_DCE | HID0_ICFI | HID0_DCFI));
    enter_monitor();
}

void halt() {
    // An interrupt can end a nap, so the core is sent back to sleep each time.
    for (;;) cpu_nap();
}

void abort() {
    puts("ABORT");
    halt();
}

}  // namespace tilo
