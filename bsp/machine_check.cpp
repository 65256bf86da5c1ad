// What a machine check prints: the processor's registers, the errors that its units have seen, the last bus
// transactions that it recorded, and the PCI buses.
#include "bsp/board_support.h"
#include "bsp/pci/pex_registers.h"
#include "zyk/kprintf.h"

namespace mv {

// Collects what the hardware still holds at a machine check and prints it in a fixed order:
// registers, trace buffer, then PCI configuration space. Two tables share this type: in one the
// number is that of a special-purpose register, in the other an offset in the processor's register
// block, so each goes with its own read function. Trace entries are reached one at a time through
// a window of registers, and their packed words are split by shifts and named from tables. The
// dump leaves the entries as they are; trace_buffer_clear overwrites them separately.
struct named_register {
    const char* name;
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

// These go through ccsr_read, not spr_read, so an SPR number put here would be taken for an
// offset.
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

void print_processor_register(const char* name, u32 offset) {
    kprintf("%-20s [%05x] = 0x%08x\n", name, offset, ccsr_read(offset));
}

// ---- The trace buffer: what passed between the processor's units, or to the memory

// clang-format off
static constexpr const char* units[32] = {
    "PCIE1",  "PCIE2",  "-",      "-",      "LBC",    "-",     "-",     "-",      // 0 to 7
    "CONFIG", "-",      "BOOT",   "DDR1+2", "SRIO",   "-",     "-",     "DDR1",   // 8 to 15
    "CORE0I", "CORE0D", "CORE1I", "CORE1D", "-",      "DMA",   "DDR2",  "SAP",    // 16 to 23
    "ETSEC1", "ETSEC2", "ETSEC3", "ETSEC4", "RIOMSG", "RIODB", "RIOPW", "-",      // 24 to 31
};
// Types without a name are reserved.
static constexpr const char* unit_transactions[32] = {
    "WRITE", "WRITE_NO_SNOOP", "WRITE_ALLOCATE", "WRITE_ALLOCATE_LOCK", {}, {}, {}, {},  // 0 to 7
    "READ",  "READ_NO_SNOOP",  "READ_UNLOCK",    {},                    {}, {}, {}, {},  // 8 to 15
    "ATOMIC_CLEAR", "ATOMIC_SET", "ATOMIC_DECREMENT", "ATOMIC_INCREMENT",                // 16 to 19
};
// Uses the same type codes as unit_transactions, 8 being a read in both. Thirty-two entries cover
// every value of the five-bit type, and those left out are null, which print_transaction has to
// replace before printing.
static constexpr const char* memory_transactions[32] = {
    "WRITE",  {},    {},    {},    {}, {}, {}, {},  // 0 to 7
    "READ",   {},    {},    {},    {}, {}, {}, {},  // 8 to 15
    "CLEAR", "SET", "DEC", "INC",                   // 16 to 19
};
// clang-format on

enum trace_kind : u32 { TRACE_UNITS = 0, TRACE_MEMORY = 1 };

// Unpacks the high word of an entry: type in the top 5 bits, then source and target of 5 bits
// each, and the byte count from bit 9. For example 0x441E4000 gives type 8, source 16, target 15
// and count 0x20, printed as READ from CORE0I to DDR1. A kind other than the two named adds
// nothing to the raw words.
static void print_transaction(u32 kind, u32 high, u32 address) {
    const char* type = (kind == TRACE_UNITS ? unit_transactions : memory_transactions)[high >> 27];
    if (!type) type = "-";
    const char *source = units[high >> 22 & 31], *target = units[high >> 17 & 31];
    const u32 bytes = high >> 9 & 0xFF;
    if (kind == TRACE_UNITS)
        kprintf(" MCM TT=%-19s SID=%-8s TID=%-8s BC=%02x ADDR=%08x", type, source, target, bytes, address);
    // The target isn't printed for this kind.
    if (kind == TRACE_MEMORY)
        kprintf(" DDR TT=%-6s SID=%-8s BC=%02x ADDR=%08x", type, source, bytes, address);
}

// Offsets for ccsr_read and ccsr_write. HIGH and LOW are a window onto the one entry that was last
// chosen through ACCESS.
enum : u32 { CONTROL = 0xE2044, STATUS = 0xE205C, ACCESS = 0xE2060, HIGH = 0xE2064, LOW = 0xE2068 };
// READ and WRITE are commands for ACCESS, combined with the entry's index in the low bits.
enum : u32 { FULL = 1 << 28, READ = 0x80000000, WRITE = 0x40000000 };

static void dump_trace_buffer() {
    const u32 status = ccsr_read(STATUS), control = ccsr_read(CONTROL), kind = control >> 24 & 7;
    kprintf("tbsr: 0x%08x tbcr1: 0x%08x\n", status, control);
    u32 entries = status & 0xFF;
    // The count has 8 bits, so 256 entries read as 0 and only FULL tells them from an empty
    // buffer: status 0x10000000 gives 256 entries, status 0 gives none.
    if (!entries && (status & FULL)) entries = 256;
    for (u32 i = 0; i < entries; ++i) {
        // The entry has to be chosen first, as HIGH and LOW then show its two halves.
        ccsr_write(ACCESS, i | READ);
        const u32 high = ccsr_read(HIGH), low = ccsr_read(LOW);
        kprintf("%02x: %08x_%08x", i, high, low);
        print_transaction(kind, high, low);
        kprintf("\n");
    }
}

void trace_buffer_clear() {
    for (u32 i = 0; i < 256; ++i) {
        // Both halves are set before the write command, which stores them in entry i.
        ccsr_write(HIGH, 0xFFFFFFFF);
        ccsr_write(LOW, 0xFFFFFFFF);
        ccsr_write(ACCESS, i | WRITE);
    }
    // Takes the last write command and its index out of the access register.
    ccsr_write(ACCESS, 0);
}

void dump_spr_registers() {
    kprintf("SPR registers:\nMSR = %08x\n", msr_read());
    for (const named_register& r : special_registers)
        kprintf("%-15s [%4u] = %08x\n", r.name, r.number, spr_read(r.number));
    // The error registers are read before machine_check_dump starts its own PCI configuration
    // reads.
    for (const named_register& r : error_registers) print_processor_register(r.name, r.number);
}

void machine_check_dump() {
    dump_spr_registers();
    dump_trace_buffer();
    // The first index without a controller ends the loop. Each dump starts at bus 0, devices 0 to
    // 31, and descends through bridges by itself.
    for (u32 i = 0; pex_controller* controller = pex_get_controller(i); ++i)
        pci_dump_config(&controller->segment, 0, 0, 31, 0);
}

}  // namespace mv
