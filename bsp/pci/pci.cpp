// Configuration access, lookups and mappings.
#include "bsp/pci/pci.h"

#include "bsp/pci/pci_table.h"
#include "zyk/kprintf.h"
#include "zyk/memory/mm.h"

namespace mv {

// Turns a function's tag into accesses through the host controller that it belongs to. The segment
// number in the tag selects a record, whose operations read, write and translate addresses;
// lookups go through the table of devices instead. Mapping a BAR joins the two: find its table
// entry, check the range, translate the bus address to a physical one, then map that. The tables
// have to be filled and the addresses assigned before lookups and mappings give useful results.
static PCI::segment* segment_of(PCI::tag_t tag) {
    const u32 index = tag_segment(tag);
    return index < pci_segment_count ? pci_segments[index] : nullptr;
}

u32 pci_config_read(PCI::tag_t tag, u32 offset) { return pci_read(segment_of(tag), tag, offset); }

// -1 stands for an unknown segment as well as for a segment that can't write.
int pci_config_write(PCI::tag_t tag, u32 offset, u32 value) {
    PCI::segment* s = segment_of(tag);
    return s && s->ops->write ? s->ops->write(s, tag, offset, value) : -1;
}

static int find(PCI::tag_t* tag, u32 pci_device::*field, u32 wanted, u32 n) {
    for (u32 i = 0; i < pci_device_count; ++i) {
        // n drops only at a match, because the first test skips the second. With n = 1 and matches
        // at 3 and 7, entry 3 brings n to 0 and entry 7 is returned.
        if (pci_devices[i].*field != wanted || n-- > 0) continue;
        *tag = pci_devices[i].tag;
        return 0;
    }
    *tag = PCI::NO_TAG;
    return -2;
}
int pci_find_device(PCI::tag_t* tag, u32 device, u32 vendor, u32 n) {
    return find(tag, &pci_device::id, device << 16 | vendor, n);
}
int pci_find_class(PCI::tag_t* tag, u32 class_code, u32 n) {
    return find(tag, &pci_device::class_code, class_code, n);
}

// reg is a configuration offset such as 0x24, not the BAR's position in the array. The result
// points into the device table.
static const pci_bar* find_bar(PCI::tag_t tag, u32 reg) {
    for (u32 i = 0; i < pci_device_count; ++i) {
        const pci_device& d = pci_devices[i];
        if (d.tag != tag) continue;
        for (u32 b = 0; b < d.nbars; ++b)
            if (d.bars[b].reg == reg) return &d.bars[b];
    }
    return nullptr;
}

// A result of 0 also means that the segment is unknown or can't translate.
static u64 to_local(PCI::tag_t tag, u64 address, u32 kind) {
    PCI::segment* s = segment_of(tag);
    return s && s->ops->bus_to_local ? s->ops->bus_to_local(s, address, kind) : 0;
}

u64 pci_bar_local_address(PCI::tag_t tag, u32 bar) {
    const pci_bar* found = find_bar(tag, bar);
    return found ? to_local(tag, found->address, found->kind) : 0;
}

u64 pci_address(PCI::tag_t tag, u64 local_address) {
    PCI::segment* s = segment_of(tag);
    return s && s->ops->local_to_bus ? s->ops->local_to_bus(s, local_address) : 0;
}

u32 pci_map_bar_attr(PCI::tag_t tag, u32 bar, u64 offset, u64 length, u32 attributes) {
    const pci_bar* found = find_bar(tag, bar);
    if (!found) {
        kprintf("error, requested bar 0x%02x not found\n", bar);
        return 0;
    }
    // Comparing length with the rest keeps offset + length from overflowing in the test. When
    // offset exceeds the size this wraps, but the first condition then refuses it. With size
    // 0x1000 and offset 0xC00 the rest is 0x400: a length of 0x400 passes, 0x401 doesn't.
    const u64 rest = found->size - offset;
    if (offset >= found->size || length > rest) {
        kprintf("error, request to map more space than available, %010qx > %010qx\n", offset + length,
                found->size);
        return 0;
    }
    if (length == 0) length = rest;
    kprintf("pci address %010qx\n", found->address + offset);
    const u64 local = to_local(tag, found->address + offset, found->kind);
    kprintf("local (cpu physical) address %010qx\n", local);

    constexpr u32 NO_ROOM = 0xFFFFFFFF;
    // vm_map takes a 32-bit length, so a longer one is refused here instead of being cut off by
    // the cast. NO_ROOM is both that limit and the failure result, which becomes 0 for the caller.
    const u32 mapped =
        length < NO_ROOM ? vm_map(u32(local >> 32), u32(local), u32(length), attributes) : NO_ROOM;
    kprintf("virtual address %08lx\n", mapped);
    return mapped == NO_ROOM ? 0 : mapped;
}
u32 pci_map_bar(PCI::tag_t tag, u32 bar, u64 offset, u64 length) {
    return pci_map_bar_attr(tag, bar, offset, length, MM_IO);
}
u32 pci_map_bar_cached(PCI::tag_t tag, u32 bar, u64 offset, u64 length) {
    return pci_map_bar_attr(tag, bar, offset, length, MM_READ_WRITE);
}

// bit is a mask, not a bit number. The register is read first so that the other command bits keep
// their values.
static void set_command(PCI::tag_t tag, u32 bit, bool on) {
    const u32 command = pci_config_read(tag, 0x04);
    pci_config_write(tag, 0x04, on ? command | bit : command & ~bit);
}
void pci_set_io_enable(PCI::tag_t tag, bool on) { set_command(tag, 1, on); }
void pci_set_memory_enable(PCI::tag_t tag, bool on) { set_command(tag, 2, on); }
void pci_set_bus_master(PCI::tag_t tag, bool on) { set_command(tag, 4, on); }

// The line is the lowest byte of this register; the cast drops the rest.
u8 pci_get_interrupt_line(PCI::tag_t tag) { return u8(pci_config_read(tag, 0x3C)); }

}  // namespace mv
