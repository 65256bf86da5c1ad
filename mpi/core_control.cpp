#include "mpi/core_control.h"

#include "board/door.h"
#include "mpi/mpi.h"
#include "zyk/kprintf.h"
#include "zyk/timebase.h"

namespace mv {

constexpr u32 PROCESSOR_REGISTERS = 0xE0000000, BOOT_ENABLE = PROCESSOR_REGISTERS + 0x1010;

static u32 enable_bit(u32 core) { return 1u << (24 + core % 8); }

u32 ecm_enable_core(u32 core) {
    const u32 before = io_read32(BOOT_ENABLE);
    io_write32(BOOT_ENABLE, before | enable_bit(core));
    return before;
}

void ecm_set_core_enable(u32 core, int disable) {
    const u32 others = io_read32(BOOT_ENABLE) & ~enable_bit(core);
    io_write32(BOOT_ENABLE, disable ? others : others | enable_bit(core));
}

static void reset_peer(const char* function, const char* name, u32 offset) {
    const u32 mask = 1u << (1 - mpi_core()), address = PROCESSOR_REGISTERS + offset;
    kprintf("%s: to value[%d]\n", function, mask);
    kprintf("setting this register[0x%x]\n", offset);

    struct step {
        u32 wait;  // in rounds of a counting loop
        u32 value;
        const char* done;
    };
    constexpr u32 WAIT = 8'000'000 * 30;
    const step steps[] = {
        {0, mask, "asserted..."}, {WAIT, 0, "Negated..."}, {WAIT, mask, "asserted again..."}};
    for (const step& s : steps) {
        kprintf("%s @ %08x = %08x\n", name, offset, io_read32(address));
        delay_iterations(s.wait);
        io_write32(address, s.value);
        puts(s.done);
    }
}

void hreset_peer() { reset_peer("hreset_peer", "PIC_PRR", 0x41098); }
void sreset_peer() { reset_peer("sreset_peer", "PIC_PIR", 0x41090); }

}  // namespace mv
