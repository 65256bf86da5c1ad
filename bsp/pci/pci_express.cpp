/*
 * Registers up to two controllers and takes each from link training to working devices.
 * mpc86xx_pex_config scans the bus, opens windows as large as the scan asks for, assigns addresses
 * inside them and enables the root port, and each step needs the result of the one before. The
 * generic PCI code comes back here through the operations table, which registration puts into the
 * segment. Translation from bus to processor addresses relies on the bases that pex_open_windows
 * stores, so it means nothing before that.
 */
#include "bsp/pci/pci_express.h"

#include "bsp/pci/pci_table.h"
#include "bsp/pci/pex_registers.h"
#include "lib/util/bytes.h"
#include "zyk/clock.h"
#include "zyk/kprintf.h"
#include "zyk/timebase.h"

namespace mv {

// ---- The segment's operations

static pex_controller* controller_of(PCI::segment* s) { return reinterpret_cast<pex_controller*>(s); }

enum : u32 { CONFIG_CYCLE = 0x80000000 };

// Offset bits 8 to 11 move up to bits 24 to 27, and the segment number in the tag's low byte drops
// out. Bus 2, device 1, function 0 has the tag 0x00020800; with offset 0x404 that gives
// 0x04020804.
static u32 config_address(PCI::tag_t tag, u32 offset) {
    return (offset & 0xF00) << 16 | (tag & 0x00FFFF00) | (offset & 0xFF);
}

// The data register reaches whatever the address register selects, so the accesses belong
// together: another one in between would redirect the data. Configuration space is little-endian,
// hence the swap. At the end the address is written again without CONFIG_CYCLE.
static u32 pex_config_read(PCI::segment* s, PCI::tag_t tag, u32 offset) {
    const pex_controller* c = controller_of(s);
    const u32 address = config_address(tag, offset);
    pex_write(c, PEX_CONFIG_ADDR, CONFIG_CYCLE | address);
    const u32 value = swap32(pex_read(c, PEX_CONFIG_DATA));
    pex_write(c, PEX_CONFIG_ADDR, address);
    return value;
}

static int pex_config_write(PCI::segment* s, PCI::tag_t tag, u32 offset, u32 value) {
    const pex_controller* c = controller_of(s);
    const u32 address = config_address(tag, offset);
    pex_write(c, PEX_CONFIG_ADDR, CONFIG_CYCLE | address);
    pex_write(c, PEX_CONFIG_DATA, swap32(value));
    pex_write(c, PEX_CONFIG_ADDR, address);
    return 0;
}

static u64 pex_bus_to_local(PCI::segment* s, u64 address, u32 kind) {
    const pex_controller* c = controller_of(s);
    const char* name = "mem";
    // The distance from the window's start is the same on both sides. With bus_mem 0xC0000000 and
    // cpu_mem 0x80000000, bus address 0xC0100000 becomes 0x80100000.
    u64 local = address - c->bus_mem + c->cpu_mem;
    if (kind & (PCI_IO16 | PCI_IO32)) {
        name = "io";
        local = address - c->bus_io + c->cpu_io;
    } else if (kind & PCI_PREFETCHABLE) {
        name = "pf";
        local = address - c->bus_pf + c->cpu_pf;
    }
    kprintf("pci %s address 0x%010qx maps to physical address 0x%010qx\n", name, address, local);
    return local;
}

static u64 pex_local_to_bus(PCI::segment*, u64) {
    kprintf("called pci_address() - why?\n");
    return 0;
}

// Pins count from 1 for INTA; 0 means that the function uses no pin. Pin 2 of the controller at
// 0x8000 gives source 9, and a pin out of range gives 255.
static u32 pex_intr_route(PCI::segment* s, PCI::tag_t, u32 pin) {
    return pin >= 1 && pin <= 4 ? controller_of(s)->intr_table[pin - 1] : 255;
}

static constexpr PCI::segment_ops pex_segment_ops = {pex_config_read, pex_config_write, pex_bus_to_local,
                                                     pex_local_to_bus, pex_intr_route};

// ---- Start

static pex_controller pex_controllers[2];
static u32 pex_controller_count;

pex_controller* pex_register_controller(u32 ccsr_offset, u32 law_target, u32 law_io, u32 law_mem,
                                        u32 law_pf) {
    static constexpr u8 pins_1[] = {8, 9, 10, 11}, pins_2[] = {12, 13, 14, 15};
    if (pex_controller_count == 2) return nullptr;
    pex_controller* c = &pex_controllers[pex_controller_count++];
    c->segment.ops = &pex_segment_ops;
    c->law_target = law_target;
    c->ccsr_offset = ccsr_offset;
    c->law_io = law_io;
    c->law_mem = law_mem;
    c->law_pf = law_pf;
    c->intr_table = ccsr_offset == 0x8000 ? pins_1 : pins_2;
    return c;
}

pex_controller* pex_get_controller(u32 n) { return n < pex_controller_count ? &pex_controllers[n] : nullptr; }

constexpr PCI::tag_t ROOT_PORT = 0;  // to the controller's own operations, which don't need the segment

static void print_what_answers(PCI::segment* s) {
    for (u32 bus = 0; bus < 10; ++bus) {
        for (u32 device = 0; device < 32; ++device) {
            auto config = [&](u32 offset) { return pex_config_read(s, make_tag(0, bus, device, 0), offset); };
            if (pci_absent(config(0x00))) continue;
            kprintf("pci bus %u device %u function %u:\n", bus, device, 0);
            for (u32 row = 0; row < 0x40; row += 16)
                kprintf("%03x: %08x %08x %08x %08x\n", row, config(row), config(row + 4), config(row + 8),
                        config(row + 12));
            const u32 link = config(0x5C);
            kprintf("negotiated link raw 0x%08x neg_link_w 0x%02x\n", link, link >> 20 & 0x3F);
        }
    }
}

// Errors are reported from now on, the old ones are forgotten, and a read request asks for 128 bytes at most.
static void set_device_control(PCI::segment* s) {
    // Status bits 16 to 19 clear when ones are written. Bits 1 to 3 turn on reporting, while bit
    // 0, for correctable errors, stays as found. Zero in bits 12 to 14 encodes the 128 bytes. So
    // 0x00002810 becomes 0x000F081E.
    const u32 control = pex_config_read(s, ROOT_PORT, 0x54);
    pex_config_write(s, ROOT_PORT, 0x54, (control | 0x000F000E) & 0x000F0FFF);
}

static bool link_is_up(u32 training_state) { return (training_state & 0xFF) == 0x16; }

static u32 wait_for_link(PCI::segment* s) {
    // The signed difference below survives a wrap of the millisecond counter: a start at
    // 0xFFFFFFF0 puts the deadline at 0xBA8, and a plain comparison would give up at once. After a
    // timeout the last state is returned, so the caller has to test it again.
    const u32 deadline = tb_now_ms32() + 3000;
    for (;;) {
        const u32 state = pex_config_read(s, ROOT_PORT, 0x404);
        if (link_is_up(state) || s32(tb_now_ms32() - deadline) >= 0) return state;
        sleep_ms(1);
    }
}

void mpc86xx_pex_config(pex_controller* c) {
    static constexpr char NAME[] = "mpc86xx_pex_config";
    PCI::segment* s = &c->segment;
    kprintf("%s(%p)\n", NAME, c);
    pex_write(c, PEX_ERR_DR, 0xFFFFFFFF);
    pex_write(c, PEX_ERR_EN, 0);
    print_what_answers(s);
    set_device_control(s);
    if (const u32 state = wait_for_link(s); !link_is_up(state)) {
        kprintf("%s: PCIe link error (0x%08x)\n", NAME, state);
        return;
    }

    u64 io_need, memory_need, prefetchable_need;
    // Only device 0 is looked for on bus 0, where the root port sits; everything else is found
    // behind it. A failure here leaves no devices to give back, unlike one in the next step.
    if (PCI::attach_segment(s, 0, 0, io_need, memory_need, prefetchable_need) != 0) return;
    if (!pex_open_windows(c, io_need, memory_need, prefetchable_need)) {
        PCI::detach_segment(s);
        return;
    }
    PCI::assign_segment_addresses(s, c->bus_io, c->bus_mem, c->bus_pf);
    // The upper half of this register is the status, whose error bits clear when written back as
    // ones.
    const u32 command = pex_config_read(s, ROOT_PORT, 0x04) | 7;
    pex_config_write(s, ROOT_PORT, 0x04, command);
    kprintf("command register updated: %08x\n", command);

    pex_write(c, PEX_ERR_DR, 0xFFFFFFFF);
    space_dump_all();
    pex_write(c, PEX_ERR_DR, 0xFFFFFFFF);
    kprintf("%s: done\n", NAME);
}

}  // namespace mv
