// Places BARs and bridge windows on the bus and programs them.
#include "bsp/pci/pci_table.h"
#include "lib/util/number.h"
#include "zyk/kprintf.h"

namespace mv {

// The smallest alignment comes first; equal ones keep the order of the devices and of their BARs.
static u32 pci_collect_bars(pci_device* list, u32 kinds, pci_bar** bars) {
    u32 n = 0;
    for (pci_device* d = list; d; d = d->next) {
        for (u32 b = 0; b < d->nbars; ++b) {
            pci_bar& bar = d->bars[b];
            if (!(bar.kind & kinds)) continue;
            // Insertion sort: entries with a larger alignment move up one slot until the new one
            // fits. The strict comparison is what keeps equal ones in order.
            u32 i = n++;
            for (; i > 0 && bars[i - 1]->alignment > bar.alignment; --i) bars[i] = bars[i - 1];
            bars[i] = &bar;
        }
    }
    return n;
}

// Rounds up to each BAR's alignment and leaves `next` behind the last one. From 0x1000 on, BARs of
// 0x100 and 0x100000 bytes land at 0x1000 and 0x100000, and `next` ends at 0x200000.
static void place(pci_device* list, u32 kinds, u64& next) {
    pci_bar* bars[PCI_MAX_DEVICES * 6];  // all that there can be
    const u32 n = pci_collect_bars(list, kinds, bars);
    for (u32 i = 0; i < n; ++i) {
        bars[i]->address = round_up(next, bars[i]->alignment);
        next = bars[i]->address + bars[i]->size;
    }
}

void pci_bus_layout(pci_device* list, pci_space& next) {
    // Both I/O kinds draw on the same range. The 16-bit ones go first because they can't decode
    // addresses beyond 64 KB.
    place(list, PCI_IO16, next.io);
    place(list, PCI_IO32, next.io);
    place(list, PCI_NON_PREFETCHABLE, next.memory);
    place(list, PCI_PREFETCHABLE, next.prefetchable);
}

// Relies on the first three entries being the I/O, memory and prefetchable windows, as scan_behind
// adds them. An empty window gets a limit just below its base, which a bridge takes as closed.
static void program_windows(const pci_device& bridge) {
    struct {
        u64 base, limit;
    } window[3];
    for (u32 i = 0; i < 3; ++i)
        window[i] = {bridge.bars[i].address, bridge.bars[i].address + bridge.bars[i].size - 1};
    const auto& [io, memory, prefetchable] = window;
    pci_print_tag(0, bridge.tag);
    kprintf(" io %010qx-%010qx mem %010qx-%010qx pf %010qx-%010qx\n", io.base, io.limit, memory.base,
            memory.limit, prefetchable.base, prefetchable.limit);

    auto set = [&](u32 offset, u64 value) { pci_config_write(bridge.tag, offset, u32(value)); };
    // Limit in the upper half, base in the lower, both in steps of 1 MB. A window of 0x200000
    // bytes at 0x80100000 ends at 0x802FFFFF and gives 0x80208010.
    auto megabytes = [](auto& w) { return (w.limit & 0xFFF00000) | (w.base >> 16 & 0xFFF0); };
    const u32 status = pci_config_read(bridge.tag, 0x1C) & 0xFFFF0F0F;
    set(0x1C, status | (io.base >> 8 & 0xF0) | (io.limit & 0xF000));
    set(0x30, io.limit >> 16 << 16 | (io.base >> 16 & 0xFFFF));
    set(0x20, megabytes(memory));
    set(0x24, megabytes(prefetchable));
    set(0x28, prefetchable.base >> 32);
    set(0x2C, prefetchable.limit >> 32);
}

static void program_bars(const pci_device& d) {
    for (u32 b = 0; b < d.nbars; ++b) {
        const pci_bar& bar = d.bars[b];
        // Register 0 marks a bridge window, which program_windows handles.
        if (bar.reg == 0) continue;
        pci_config_write(d.tag, bar.reg, u32(bar.address));
        if (bar.kind & PCI_MEM64) pci_config_write(d.tag, bar.reg + 4, u32(bar.address >> 32));
        pci_print_tag(0, d.tag);
        kprintf(" bar 0x%02x: base 0x%010qx size %010qx (%s)\n", bar.reg, bar.address, bar.size,
                pci_kind_name(bar.kind));
    }
}

static void program_interrupt_line(PCI::segment& s, PCI::tag_t tag) {
    const u32 interrupt = pci_config_read(tag, 0x3C);
    // Bits 8 to 15 hold the interrupt pin. The line number is only a note for drivers, and 255
    // stands for no connection.
    const u32 line = s.ops->interrupt_route ? s.ops->interrupt_route(&s, tag, interrupt >> 8 & 0xFF) : 255;
    pci_config_write(tag, 0x3C, (interrupt & ~0xFFu) | (line & 0xFF));
}

// A bus must be laid out before the ones below it, since a bridge's window addresses are where its
// child bus starts. `start` is a copy, so the layout of one bus doesn't disturb the caller's. Each
// function is enabled last, when its BARs hold their final addresses.
static void pci_assign_bus(PCI::segment& s, pci_device* list, pci_space start) {
    pci_bus_layout(list, start);
    for (pci_device* d = list; d; d = d->next) {
        if (d->child) {
            pci_assign_bus(s, d->child, {d->bars[0].address, d->bars[1].address, d->bars[2].address});
            program_windows(*d);
        }
        pci_print_tag(0, d->tag);
        kprintf(" id 0x%08x class code 0x%06x\n", d->id, d->class_code);
        program_bars(*d);
        program_interrupt_line(s, d->tag);
        pci_config_write(d->tag, 0x04, pci_config_read(d->tag, 0x04) | 7);  // I/O, memory and bus master
    }
}

int PCI::assign_segment_addresses(segment* s, u64 io_base, u64 memory_base, u64 prefetchable_base) {
    // The same start as in attach_segment's measurement, so that a window based at 0 yields the
    // layout that was measured and no BAR lands on address 0.
    auto start = [](u64 base) { return base ? base : 0x1000; };
    pci_assign_bus(*s, s->devices, {start(io_base), start(memory_base), start(prefetchable_base)});
    return 0;
}

}  // namespace mv
