// Finds what is behind a host controller: numbers the buses depth first, sizes every BAR and adds up what the
// bridges must let through.
#include "bsp/pci/pci_table.h"
#include "lib/util/number.h"
#include "zyk/kprintf.h"

namespace mv {

// Filled from the front. Each segment owns the records from its first_device up to, but not
// including, its end_device.
pci_device pci_devices[PCI_MAX_DEVICES];
u32 pci_device_count;
PCI::segment* pci_segments[PCI_MAX_SEGMENTS];
u32 pci_segment_count;

// The address stays all ones until pci_bus_layout sets it. `reg` 0 stands for a bridge window
// instead of a real BAR.
static void add_bar(pci_device& d, u32 reg, u32 kind, u64 size, u64 alignment) {
    if (d.nbars < sizeof d.bars / sizeof d.bars[0]) d.bars[d.nbars++] = {reg, kind, ~u64(0), size, alignment};
}

// What a register keeps of all ones: in a BAR, the address bits from its size on.
static u32 probe(PCI::tag_t tag, u32 reg) {
    // While all ones are in a BAR it would claim a wrong range, so scan_function turns decoding
    // off before any probe. The old value goes back afterwards.
    const u32 before = pci_config_read(tag, reg);
    pci_config_write(tag, reg, 0xFFFFFFFF);
    const u32 answer = pci_config_read(tag, reg);
    pci_config_write(tag, reg, before);
    return answer;
}

// With all bits above the size set, negating the mask yields the size, which is also the
// alignment: an answer of 0xFFF00000 extends to 0xFFFFFFFFFFF00000 and gives 0x100000. The range
// is 0x10 to 0x28 for the six BARs of a device, and ends at 0x18 for the two of a bridge.
static void pci_size_bars(pci_device& d, u32 first, u32 end) {
    for (u32 reg = first; reg < end; reg += 4) {
        const u32 start = reg, type = pci_config_read(d.tag, reg);
        u32 kind;
        u64 mask;
        if (type & 1) {
            mask = probe(d.tag, reg) & ~1u;
            // An I/O BAR that decodes 16 bits may answer with an empty upper half: 0x0000FF01
            // becomes 0xFF00, and with the upper bits filled in the size is 0x100.
            kind = mask >> 16 ? PCI_IO32 : PCI_IO16;
            mask |= kind == PCI_IO16 ? 0xFFFFFFFF'FFFF0000 : 0xFFFFFFFF'00000000;
        } else {
            const bool wide = type & 4, reserved = type & 2;
            // A 64-bit BAR needs the next register for its upper half, so one in the last register
            // can't be used.
            if (reserved || (wide && reg + 4 >= end)) continue;
            mask = probe(d.tag, reg) & ~15u;
            // Stepping `reg` here keeps the loop from taking the upper half for a BAR of its own.
            // `start` still names the lower one.
            if (wide) mask |= u64(probe(d.tag, reg += 4)) << 32;
            // This has to come before the upper half is filled in, or an unimplemented register
            // would look like a BAR of 4 GB.
            if (mask == 0) continue;  // no BAR
            if (!wide) mask |= 0xFFFFFFFF'00000000;
            kind = (wide ? PCI_MEM64 : PCI_MEM32) | (type & 8 ? PCI_PREFETCHABLE : PCI_NON_PREFETCHABLE);
        }
        add_bar(d, start, kind, -mask, -mask);
    }
}

static pci_device* pci_scan_bus(PCI::segment& s, u32 bus, u32 first, u32 last, pci_space& need);

// A window's start suits the most demanding BAR behind it: what was laid out from 0 on then fits when the
// window lies elsewhere, too.
static void add_window(pci_device& d, u32 kind, u32 child_kinds, u64 need, u64 granule) {
    u64 alignment = granule;
    for (const pci_device* child = d.child; child; child = child->next)
        for (u32 b = 0; b < child->nbars; ++b)
            if (child->bars[b].kind & child_kinds) alignment = max(alignment, child->bars[b].alignment);
    // With BARs of 1 MB and 16 MB behind the bridge, the layout from 0 puts them at 0 and 16 MB,
    // so the window needs 32 MB and an alignment of 16 MB. No need gives size 0, a closed window.
    add_bar(d, 0, kind, round_up(need, granule), alignment);
}

static void scan_behind(PCI::segment& s, pci_device& bridge, u32 bus) {
    const u32 secondary = ++s.last_bus;
    pci_print_tag(0, bridge.tag);
    kprintf(" pri bus %u, sec bus %u, sub bus %u\n", bus, secondary, 255);
    const u32 latency = pci_config_read(bridge.tag, 0x18) & 0xFF000000;
    // Until the buses below are numbered, 255 lets the bridge pass configuration cycles for any
    // bus from `secondary` on. Afterwards the true last bus replaces it: if a second bridge behind
    // this one took bus 2, this one ends up with secondary 1 and subordinate 2.
    pci_config_write(bridge.tag, 0x18, latency | 255 << 16 | secondary << 8 | bus);
    pci_space need{};
    bridge.child = pci_scan_bus(s, secondary, 0, 31, need);
    pci_config_write(bridge.tag, 0x18, latency | s.last_bus << 16 | secondary << 8 | bus);

    // program_windows and pci_assign_bus expect the windows in this order.
    add_window(bridge, PCI_IO32, PCI_IO16 | PCI_IO32, need.io, 0x1000);
    add_window(bridge, PCI_MEM32 | PCI_NON_PREFETCHABLE, PCI_NON_PREFETCHABLE, need.memory, 0x100000);
    add_window(bridge, PCI_MEM64 | PCI_PREFETCHABLE, PCI_PREFETCHABLE, need.prefetchable, 0x100000);
}

static pci_device* new_device(PCI::tag_t tag, u32 id) {
    if (pci_device_count == PCI_MAX_DEVICES) {
        kprintf("no room for more than %u PCI devices\n", PCI_MAX_DEVICES);
        return nullptr;
    }
    pci_device& d = pci_devices[pci_device_count++];
    // The record may have been used before, as detach_segment sets the count back.
    d = {};
    d.id = id;
    d.class_code = pci_config_read(tag, 0x08) >> 8;
    d.tag = tag;
    return &d;
}

// Null: nothing there, or nothing that can be used.
static pci_device* scan_function(PCI::segment& s, PCI::tag_t tag, u32& functions) {
    pci_config_write(tag, 0x00, 0);
    const u32 id = pci_config_read(tag, 0x00);
    if (pci_absent(id)) return nullptr;
    const u32 header = pci_config_read(tag, 0x0C);
    // Bit 23 marks a device with several functions. Raising the caller's loop limit from here is
    // what gets functions 1 to 7 looked at; without function 0 the device is passed over.
    if (tag_function(tag) == 0 && (header & 0x00800000)) functions = 8;
    pci_config_write(tag, 0x04, pci_config_read(tag, 0x04) & ~7u);  // off until it has its addresses
    pci_config_write(tag, 0x0C, (header & ~0xFFu) | 8);             // the size of a cache line, in words

    const u32 type = header >> 16 & 0x7F;
    // Other header types get no record, but stay switched off.
    pci_device* d = type <= 1 ? new_device(tag, id) : nullptr;
    if (!d) return nullptr;
    // Must precede the sizing of the bridge's own BARs, so that its windows become the first three
    // entries.
    if (type == 1) scan_behind(s, *d, tag_bus(tag));
    pci_size_bars(*d, 0x10, type == 1 ? 0x18 : 0x28);
    return d;
}

// `link` points at the tail of the list, so records keep the scan order and an absent function
// leaves the tail in place. Once the bus is complete, the layout moves `need` from its start value
// to the end of what was placed.
static pci_device* pci_scan_bus(PCI::segment& s, u32 bus, u32 first, u32 last, pci_space& need) {
    pci_device* list = nullptr;
    pci_device** link = &list;
    for (u32 device = first; device <= last; ++device) {
        u32 functions = 1;
        for (u32 function = 0; function < functions; ++function) {
            *link = scan_function(s, make_tag(s.index, bus, device, function), functions);
            if (*link) link = &(*link)->next;
        }
    }
    pci_bus_layout(list, need);
    return list;
}

int PCI::attach_segment(segment* s, u32 first_device, u32 last_device, u64& io_need, u64& memory_need,
                        u64& prefetchable_need) {
    io_need = memory_need = prefetchable_need = 0;
    if (pci_segment_count == PCI_MAX_SEGMENTS) return -1;
    s->index = pci_segment_count;
    s->last_bus = 0;
    s->first_device = pci_device_count;
    pci_segments[pci_segment_count++] = s;

    // An end that is still at START means that nothing needs this space. Otherwise the need counts
    // from 0: a single BAR of 1 MB lands at 0x100000 and yields 0x200000.
    constexpr u64 START = 0x1000;
    pci_space need{START, START, START};
    s->devices = pci_scan_bus(*s, 0, first_device, last_device, need);
    s->end_device = pci_device_count;
    if (need.io != START) io_need = need.io;
    if (need.memory != START) memory_need = need.memory;
    if (need.prefetchable != START) prefetchable_need = need.prefetchable;
    kprintf("found %u devices\n", s->end_device - s->first_device);
    kprintf(
        "need %010qx bytes of io space, %010qx bytes of memory space, and %010qx bytes of prefetchable "
        "space\n",
        io_need, memory_need, prefetchable_need);
    return 0;
}

void PCI::detach_segment(segment* s) {
    // The records are given back by cutting the table at this segment's start, so only the segment
    // attached last may be detached: those of a later one would go, too.
    pci_device_count = s->end_device = s->first_device;
    s->devices = nullptr;
}

}  // namespace mv
