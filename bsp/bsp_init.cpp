// The board's start: who owns which part of the address map, the chips on the local bus, the time of day.
#include "bsp/board_support.h"
#include "bsp/cpld.h"
#include "bsp/pci/pex_registers.h"
#include "bsp/serial/console.h"
#include "bsp/space.h"
#include "bsp/spartan.h"
#include "bsp/time/rtc.h"
#include "bsp/time/tod.h"
#include "zyk/kprintf.h"
#include "zyk/libc/libc_glue.h"
#include "zyk/panic.h"

namespace mv {

// Null until set_time_of_day has run.
rtc_t* board_clock;

// Registers of the local bus in the processor's block: base and options of chip select 0, 1 ...; clock ratio
constexpr u32 LBC_BR(u32 select) { return 0x5000 + 8 * select; }
// Chip select 2, the clock chip's, thus has its base at 0x5010 and its options at 0x5014.
constexpr u32 LBC_OR(u32 select) { return 0x5004 + 8 * select; }
constexpr u32 LBC_LCRR = 0x50D4;

// ---- The address map

static space_t root = {"root", 0, 0x10'00000000};
static space_t io, memory, internal, local_bus, boot_flash;

// Any result but zero from space_reserve is a failure, and the start does not go on without its
// address map.
static void claim(space_t* segment, const char* name, u64 base, u64 size, space_t* parent, const char* what) {
    if (space_reserve(segment, name, base, size, parent)) panic("couldn't claim %s", what);
}

// A parent is claimed and initialised before its children are placed in it. Within io, internal
// ends at 0xE0100000 where lbc begins, and lbc ends at 0xE8000000. The chips take their windows
// from local_bus later, so it has to be ready when this returns.
static void draw_address_map() {
    space_set_root(&root);
    claim(&io, "io", 0xE0000000, 0x20000000, &root, "io");
    claim(&memory, "main", 0, 0x80000000, &root, "main");
    space_init(&io);
    claim(&internal, "internal", 0xE0000000, 0x00100000, &io, "internal segment");
    claim(&local_bus, "lbc", 0xE0100000, 0x07F00000, &io, "lbc space");
    claim(&boot_flash, "bootflash", 0xF0000000, 0x10000000, &io, "bootflash segment");
    space_init(&local_bus);
    space_dump_all();
}

static void check_processor() {
    const u32 version = spr_read(SPR_PVR);
    // The upper half of the PVR names the processor type and the lower half its revision, so any
    // revision of the two types passes.
    if (version >> 16 == 0x8004 || version >> 16 == 0x8086) return;
    kprintf("INVALID PROCESSOR PVR=0x%08X\n", version);
    _exit(0);
}

// ---- Chips on the local bus

static void start_cpld() {
    cpld_map(&local_bus);
    // A wrong value is only reported; the start goes on.
    if (cpld_read(7) != 0xA) kprintf("cpld not responding with expected value: %x\n", cpld_read(7));
}

u32 rtc_window_map() {
    enum : u32 { PORT_8_BITS_VALID = 0x801, OPTIONS = ~0x1008u, BYTES = 0x8000 };
    static space_t window;
    if (space_alloc(&window, "rtc", BYTES, BYTES, &local_bus)) panic("unable to map sp7170 RTC");
    // The window has to begin at a multiple of its size, since the low bits of the base register
    // carry the port width and the valid bit.
    const u32 address = u32(space_base(&window)), base = address | PORT_8_BITS_VALID;
    kprintf("sp7170 rtc at 0x%08x: BR=%08x OR=%08x\n", address, base, OPTIONS);
    // The options go first, because the valid bit in the base register opens the window with
    // whatever options are then in force.
    ccsr_write(LBC_OR(2), OPTIONS);
    ccsr_write(LBC_BR(2), base);
    return address;
}

static void set_time_of_day() {
    board_clock = rtc_init(0, rtc_window_map());
    tm date;
    rtc_get_time(board_clock, &date);
    const s32 seconds = tm_to_time(&date);
    kprintf("RTC. sec: %x\n", seconds);
    // The chip's date becomes the start of the running time of day, which time_now reads from then
    // on.
    tod_set({seconds, 0});
}

// ---- Errors left by whoever ran before

static void clear_errors() {
    puts("clearing all detected errors");
    // These registers clear a bit where a one is written, so all ones remove whatever was
    // recorded.
    for (u32 error_register : {0x1E00, 0x2E40, 0x6E40, 0x50B0, 0x8E00, 0x9E00})
        ccsr_write(error_register, 0xFFFFFFFF);
    ccsr_write(0xC0608, 0);
}

// The order matters: the console comes first so that later messages and panics can be seen, and
// the address map precedes the CPLD, the Spartan and the clock chip, which are given local_bus to
// map themselves in. Writes to CPLD registers follow start_cpld.
void bsp_init() {
    bus_frequency = 400'000'000;
    console_uart_init();
    puts("7170SP BSP");
    draw_address_map();
    check_processor();
    kprintf("_LCRR %08x BR0 %08x OR0 %08x\n", ccsr_read(LBC_LCRR), ccsr_read(LBC_BR(0)),
            ccsr_read(LBC_OR(0)));
    start_cpld();
    spartan_map(&local_bus);
    set_time_of_day();
    print_processor_register("LBC_BASE+LCRR", LBC_LCRR);
    print_processor_register("LBC_BASE+CS_BR(0)", LBC_BR(0));
    print_processor_register("LBC_BASE+CS_OR(0)", LBC_OR(0));
    clear_errors();
    pex_register_controller(0x8000, 0x00000000, 0xC68, 0xC88, 0xCA8);
    pex_register_controller(0x9000, 0x00100000, 0xCC8, 0xCE8, 0xD08);
    cpld_write(2, 1);
    cpld_pcie_words_set();
}

}  // namespace mv
