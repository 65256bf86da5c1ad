/*
 * Gives access to the CPLD's registers, four bytes apart from cpld_regs on. That address starts
 * with a fixed value and is replaced by cpld_map, which adopts a window that is already open or
 * else allocates and opens one. cpld_phys_base has a meaning only after that.
 */
#include "bsp/cpld.h"

#include <initializer_list>

#include "board/door.h"
#include "bsp/space.h"
#include "zyk/kprintf.h"
#include "zyk/panic.h"

namespace mv {

// Chip select 1 of the local bus
enum : u32 { BASE_REGISTER = 0xE0005008, OPTION_REGISTER = 0xE000500C };
enum : u32 { ADDRESS_BITS = 0xFFFF8000, VALID = 1, PORT_32_BITS = 0x1800, TIMING = 0x6E02 };
constexpr u32 WINDOW_BYTES = 0x8000;

static space_t cpld_space;
static u32 cpld_regs = 0xE0100000;  // where the watchdog hears before all is mapped

u32 cpld_read(u32 index) { return io_read32(cpld_regs + 4 * index); }
void cpld_write(u32 index, u32 value) { io_write32(cpld_regs + 4 * index, value); }
u64 cpld_phys_base() { return space_base(&cpld_space); }

void cpld_pcie_words_set() {
    for (const u32 word : {6, 7}) cpld_write(word, 4);
}

static void claim(int error) {
    if (error) panic("unable to map cpld");
    // Both ways through cpld_map pass here, so cpld_regs is up to date before the new base value
    // is made from it.
    cpld_regs = u32(cpld_phys_base());
}

void cpld_map(space_t* space) {
    const u32 base = io_read32(BASE_REGISTER);
    const u32 option = io_read32(OPTION_REGISTER);
    kprintf("cpld: base=%08x option=%08x\n", base, option);
    if (base & VALID) {
        // The option register's address bits are a mask: 0xFFFFEE02 leaves 0xFFFF8000, whose
        // negative is the size, 0x8000.
        const u32 address = base & option & ADDRESS_BITS, size = -(option & ADDRESS_BITS);
        kprintf("cpld already configured at 0x%08x for 0x%08x bytes\n", address, size);
        claim(space_reserve(&cpld_space, "cpld", address, size, space));
        kprintf("cpld loc = %p\n", cpld_regs + 0x24);
        return;
    }
    claim(space_alloc(&cpld_space, "cpld", WINDOW_BYTES, WINDOW_BYTES, space));
    const u32 new_base = cpld_regs | PORT_32_BITS | VALID, new_option = ADDRESS_BITS | TIMING;
    kprintf("cpld at 0x%08x: BR=%08x OR=%08x\n", cpld_regs, new_base, new_option);
    // Options before base: the base carries VALID and opens the window.
    io_write32(OPTION_REGISTER, new_option);
    io_write32(BASE_REGISTER, new_base);
}

}  // namespace mv
