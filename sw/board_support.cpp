/*
 * Strobes the watchdog, resets the board, traps calls that must not happen and prints the
 * processor's registers for a machine check. A reset works through the watchdog: board_reset gives
 * it one last strobe, then holds the processor in a loop until it expires. upgrade_in_progress is
 * the one thing that makes board_reset give up and return.
 */
#include "sw/board_support.h"

#include "board/door.h"
#include "zyk/critical.h"
#include "zyk/kprintf.h"
#include "zyk/panic.h"

namespace mv {

enum : u32 { PROCESSOR_REGISTERS = 0xE0000000, WATCHDOG_STROBE = 0xE0100004 };

u32 bus_frequency;
bool upgrade_in_progress;

// Writing 1 and then 0 makes each call a whole pulse and leaves the strobe low, ready for the next
// one.
void bsp_watchdog_strobe() {
    io_write32(WATCHDOG_STROBE, 1);
    io_write32(WATCHDOG_STROBE, 0);
}

void bsp_idle_hook() {}

void board_reset() {
    // Tested before the critical section is entered, so a refused reset leaves the caller running
    // as before.
    if (upgrade_in_progress) {
        kprintf("attempt to reset while upgrade in progress\n");
        return;
    }
    // Entered and never left: if other threads ran on and strobed the watchdog, it would not
    // expire and the loop below would not end.
    kernel_critical_enter();
    bsp_watchdog_strobe();  // for the last time; before the scheduler runs it is the first, which starts it
    for (;;) cpu_nap();
}

void operator_delete_trap(void*) { panic("operator delete called"); }
void pure_virtual_trap() { panic("pure virtual method called"); }

// ---- What a machine check prints

struct named_register {
    const char* name;
    // The meaning depends on the table: a special register's number for spr_read, or an offset
    // that is added to PROCESSOR_REGISTERS.
    u32 number;
};

// clang-format off
static constexpr named_register special_registers[] = {
    {"DBAT0L", 537}, {"DBAT0U", 536}, {"DBAT1L", 539}, {"DBAT1U", 538},
    {"DBAT2L", 541}, {"DBAT2U", 540}, {"DBAT3L", 543}, {"DBAT3U", 542},
    {"DBAT4L", 569}, {"DBAT4U", 568}, {"DBAT5L", 571}, {"DBAT5U", 570},
    {"DBAT6L", 573}, {"DBAT6U", 572}, {"DBAT7L", 575}, {"DBAT7U", 574},
    {"IBAT0L", 529}, {"IBAT0U", 528}, {"IBAT1L", 531}, {"IBAT1U", 530},
    {"IBAT2L", 533}, {"IBAT2U", 532}, {"IBAT3L", 535}, {"IBAT3U", 534},
    {"IBAT4L", 561}, {"IBAT4U", 560}, {"IBAT5L", 563}, {"IBAT5U", 562},
    {"IBAT6L", 565}, {"IBAT6U", 564}, {"IBAT7L", 567}, {"IBAT7U", 566},
    {"HID0", SPR_HID0}, {"HID1", SPR_HID1}, {"MSSSR0", SPR_MSSSR0}, {"L2ERRDET", 991},
};

// For example, MCPSUMR at offset 0xE0090 is read from address 0xE00E0090.
static constexpr named_register error_registers[] = {  // by their offset in the processor's register block
    {"GU_BASE+MCPSUMR", 0xE0090},
    {"MCM_BASE+EDR", 0x01E00},
    {"DDRC1_BASE+ERR_DETECT", 0x02E40},
    {"DDRC2_BASE+ERR_DETECT", 0x06E40},
    {"LBC_BASE+LTESR", 0x050B0},
    {"SRIO_BASE+LTLEDCSR", 0xC0608},
    {"PCIE1_BASE+PEX_ERR_DR", 0x08E00},
    {"PCIE1_BASE+PEX_PME_MES_DR", 0x08020},
    {"PCIE2_BASE+PEX_ERR_DR", 0x09E00},
    {"PCIE2_BASE+PEX_PME_MES_DR", 0x09020},
    {"PCIE1_BASE+PEX_ERR_DR", 0x08E00},
    {"PCIE1_BASE+PEX_ERR_EN", 0x08E08},
    {"PCIE1_BASE+PEX_ERR_DISR", 0x08E10},
    {"PCIE1_BASE+PEX_ERR_CAP_STAT", 0x08E20},
    {"PCIE1_BASE+PEX_ERR_CAP_R0", 0x08E28},
    {"PCIE1_BASE+PEX_ERR_CAP_R1", 0x08E2C},
    {"PCIE1_BASE+PEX_ERR_CAP_R2", 0x08E30},
    {"PCIE1_BASE+PEX_ERR_CAP_R3", 0x08E34},
    {"PCIE2_BASE+PEX_ERR_DR", 0x09E00},
    {"PCIE2_BASE+PEX_ERR_EN", 0x09E08},
    {"PCIE2_BASE+PEX_ERR_DISR", 0x09E10},
    {"PCIE2_BASE+PEX_ERR_CAP_STAT", 0x09E20},
    {"PCIE2_BASE+PEX_ERR_CAP_R0", 0x09E28},
    {"PCIE2_BASE+PEX_ERR_CAP_R1", 0x09E2C},
    {"PCIE2_BASE+PEX_ERR_CAP_R2", 0x09E30},
    {"PCIE2_BASE+PEX_ERR_CAP_R3", 0x09E34},
};
// clang-format on

void dump_spr_registers() {
    // The processor's own registers come first because reading them needs no access to the
    // register block; the memory-mapped ones follow.
    kprintf("SPR registers:\nMSR = %08x\n", msr_read());
    for (const named_register& r : special_registers)
        kprintf("%-15s [%4u] = %08x\n", r.name, r.number, spr_read(r.number));
    for (const named_register& r : error_registers)
        kprintf("%-20s [%05x] = 0x%08x\n", r.name, r.number, io_read32(PROCESSOR_REGISTERS + r.number));
}

}  // namespace mv
