// The ranges through which the processor reaches the devices behind a PCI Express controller, and the devices
// its memory.
#include <bit>

#include "bsp/pci/pex_registers.h"
#include "lib/util/number.h"
#include "zyk/kprintf.h"
#include "zyk/panic.h"

namespace mv {

int pex_alloc(space_t* node, const char* name, u64 size, u64 alignment, space_t* parent) {
    if (space_alloc(node, name, size, alignment, parent) == 0) return 0;
    kprintf("error allocating \"%s\" size 0x%010qx alignment 0x%010qx from %p\n", name, size, alignment,
            parent);
    space_dump_node(parent);
    return -1;
}

int pex_alloc_range(space_t* node, const char* name, u64 size, u64 alignment, u64 minimum, u64 maximum,
                    space_t* parent) {
    if (space_alloc(node, name, size, alignment, parent) == 0) return 0;
    kprintf("error allocating \"%s\" size 0x%010qx alignment 0x%010qx in 0x%010qx to 0x%010qx from %p\n",
            name, size, alignment, minimum, maximum, parent);
    space_dump_node(parent);
    return -1;
}

struct window {
    u64 cpu, size;
    // What the bus side asked for, which can be less than a page. It is only printed: allocation
    // and registers go by `size`.
    u64 bus, bus_size;
};

// The registers can express only powers of two, so the need is rounded up to one: 0x210000 becomes
// 0x400000. A need of 0 with the minimum 0x10 still gets a window, with a bus_size of 0x10 and a
// size of one page.
static window window_for(u64 need, u64 minimum) {
    const u64 bus_size = std::bit_ceil(max(need, minimum));
    return {0, round_up(bus_size, PEX_PAGE), 0, bus_size};
}

static void print_window(const char* name, const window& w) {
    kprintf("%s: cpu %010qx size %010qx pci %010qx size %010qx\n", name, w.cpu, w.size, w.bus, w.bus_size);
}

// Finds room twice, in the processor's map and in the bus's. The alignment equals the size, so a
// window starts at a multiple of its size on both sides. The two addresses may differ, and the
// outbound registers then translate.
static bool place(window& w, const char* name, space_t* node, const char* bus_name, space_t* bus_node,
                  space_t* bus_space) {
    if (pex_alloc(node, name, w.size, w.size, space_root()) != 0) return false;
    if (pex_alloc(bus_node, bus_name, w.size, w.size, bus_space) != 0) return false;
    w.cpu = space_base(node);
    w.bus = space_base(bus_node);
    return true;
}

// The bus sees the processor's memory at the processor's addresses: no window may lie there.
static window claim_memory(const char* name, u32 law, space_t* node, space_t* space) {
    // Where the memory lies is read back from its local access window, which must be set by now. A
    // base of 0x00040000 pages and a size field of 0x1D give 1 GB at 0x40000000.
    const u64 base = u64(ccsr_read(law) & 0xFFFFFF) * PEX_PAGE, size = window_size(ccsr_read(law + 8));
    if (space_reserve(node, name, base, size, space) != 0) {
        kprintf("error claiming \"%s\" at 0x%010qx for 0x%010qx from %p\n", name, base, size, space);
        space_dump_node(space);
        panic("couldn't claim %s", name);
    }
    return {base, size, base, size};
}

// ---- Registers. A window's size is a power of two.

static u32 size_field(const window& w) { return u32(std::bit_width(w.size)) - 2; }

static void set_local_access(const pex_controller* c, u32 law, const window& w) {
    const u32 attributes = c->law_target | 0x80000000;
    kprintf("law %05x: base=%010qx size=%010qx attr=%08x\n", law, w.cpu, w.size, attributes);
    const u32 old_base = ccsr_read(law), old_attributes = ccsr_read(law + 8);
    const u32 base = u32(w.cpu / PEX_PAGE);
    // The base goes in first, so that the new size and target don't meet the old base.
    ccsr_write(law, base);
    ccsr_write(law + 8, attributes | size_field(w));
    kprintf("law %05x: %08x %08x -> %08x %08x\n", law, old_base, old_attributes, base,
            attributes | size_field(w));
}

static void set_outbound(const pex_controller* c, u32 number, const window& w, u32 attributes) {
    const u32 offset = 0xC00 + 0x20 * number;
    // The bus address is split as a page number: bits 12 to 43 go here, and those from 44 on into
    // the next register. The processor's side has no such extension.
    pex_write(c, offset, u32(w.bus / PEX_PAGE));
    pex_write(c, offset + 0x04, u32(w.bus >> 32) >> 12);
    pex_write(c, offset + 0x08, u32(w.cpu / PEX_PAGE));
    pex_write(c, offset + 0x10, attributes);
}

// Window 0 passes on unchanged what no other one takes: equal addresses need no window of their own.
static void set_outbound_memory(const pex_controller* c, u32 number, const window& w) {
    if (w.cpu == w.bus)
        set_outbound(c, number, {}, 0x00088023);
    else
        set_outbound(c, number, w, 0x80044000 | size_field(w));
}

// Works the other way round from set_outbound: the bus address is what is matched and the
// processor's is the result. `offset` is that of the registers, not a window number.
static void set_inbound(const pex_controller* c, u32 offset, const window& w) {
    pex_write(c, offset, u32(w.cpu / PEX_PAGE));
    pex_write(c, offset + 0x08, u32(w.bus / PEX_PAGE));
    pex_write(c, offset + 0x0C, u32(w.bus >> 32) >> 12);
    pex_write(c, offset + 0x10, 0xA0F44000 | size_field(w));
}

bool pex_open_windows(pex_controller* c, u64 io_need, u64 memory_need, u64 prefetchable_need) {
    // These two maps of the bus serve for this call only, as do the nodes in them. What lasts is
    // the room taken in the processor's map by the controller's own nodes, and the bases copied at
    // the end.
    space_t io_space{"pci-io", 0, 0x1'00000000}, memory_space{"pci-mem", 0, 0x10'00000000};
    space_init(&io_space);
    space_init(&memory_space);
    space_t nodes[5];
    // The memory has to be claimed before the first window is placed, or the allocation could
    // choose its addresses. 0xC28 and 0xC48 are local access windows 1 and 2.
    const window ddr1 = claim_memory("ddr1", 0xC28, &nodes[0], &memory_space);
    const window ddr2 = claim_memory("ddr2", 0xC48, &nodes[1], &memory_space);

    window io = window_for(io_need, 0x10);
    window memory = window_for(memory_need, PEX_PAGE);
    window prefetchable = window_for(prefetchable_need, PEX_PAGE);
    // No register is written until all three have their place, so a failure leaves the hardware as
    // it was.
    if (!place(io, "pci-io", &c->io, "io", &nodes[2], &io_space) ||
        !place(memory, "pci-mem", &c->mem, "mem", &nodes[3], &memory_space) ||
        !place(prefetchable, "pci-pf", &c->pf, "pf", &nodes[4], &memory_space))
        return false;

    kprintf("pci%u io:\n", c->segment.index);
    space_dump_node(&io_space);
    kprintf("pci%u memory:\n", c->segment.index);
    space_dump_node(&memory_space);
    print_window("ddr1", ddr1);
    print_window("ddr2", ddr2);
    print_window("io  ", io);
    print_window("mem ", memory);
    print_window("pf  ", prefetchable);

    set_local_access(c, c->law_io, io);
    set_local_access(c, c->law_mem, memory);
    set_local_access(c, c->law_pf, prefetchable);
    set_outbound(c, 0, {}, 0x00044023);
    set_outbound(c, 1, io, 0x80088000 | size_field(io));
    // When the addresses are equal, the window gets the same attributes as the unused window 4,
    // and window 0 does the work.
    set_outbound_memory(c, 2, memory);
    set_outbound_memory(c, 3, prefetchable);
    set_outbound(c, 4, {}, 0x00088023);
    set_inbound(c, 0xDC0, ddr1);
    set_inbound(c, 0xDA0, ddr2);

    // Address assignment starts from the bus bases, and pex_bus_to_local takes the differences
    // between the two sides.
    c->bus_io = io.bus;
    c->cpu_io = io.cpu;
    c->bus_mem = memory.bus;
    c->cpu_mem = memory.cpu;
    c->bus_pf = prefetchable.bus;
    c->cpu_pf = prefetchable.cpu;
    return true;
}

}  // namespace mv
