// What can be printed about the PCI functions.
#include "bsp/pci/pci_table.h"
#include "zyk/kprintf.h"

namespace mv {

// Prints PCI functions in two ways: as the device table records them, and as their configuration
// registers read now. The table is walked along its sibling and child links. The raw dump probes
// each device number instead, prints the header that all functions share, then goes on by header
// type. For a bridge it calls itself on the bus behind, so pci_dump_config, dump_function and
// dump_bridge form one recursion, with the indent growing at each level.
void pci_print_tag(u32 indent, PCI::tag_t tag) {
    kprintf("%*spci%u:%u:%u:%u:", indent, "", tag_segment(tag), tag_bus(tag), tag_device(tag),
            tag_function(tag));
}

// The whole combination has to match: a memory kind without one of the two prefetch flags comes
// out as unknown.
const char* pci_kind_name(u32 kind) {
    switch (kind) {
        case PCI_IO16:
            return "16-bit io";
        case PCI_IO32:
            return "32-bit io";
        case PCI_MEM32 | PCI_NON_PREFETCHABLE:
            return "32-bit mem";
        case PCI_MEM64 | PCI_NON_PREFETCHABLE:
            return "64-bit mem";
        case PCI_MEM32 | PCI_PREFETCHABLE:
            return "32-bit mem prefetchable";
        case PCI_MEM64 | PCI_PREFETCHABLE:
            return "64-bit mem prefetchable";
        default:
            return "unknown";
    }
}

void pci_print_tree(const pci_device* list, u32 indent) {
    for (const pci_device* d = list; d; d = d->next) {
        pci_print_tag(indent, d->tag);
        kprintf(" id %08x, class %06x, %u BARs\n", d->id, d->class_code, d->nbars);
        for (u32 b = 0; b < d->nbars; ++b) {
            const pci_bar& bar = d->bars[b];
            kprintf("%*s  %02x: base=%010qx size=%010qx type=%s\n", indent, "", bar.reg, bar.address,
                    bar.size, pci_kind_name(bar.kind));
        }
        // A null child ends the descent, as the loop then has nothing to print.
        pci_print_tree(d->child, indent + 4);
    }
}

// ---- Raw configuration space, of functions that the tables don't know, too

struct named_bit {
    // Counted in the 32-bit word at offset 0x04, where the status is the upper half: 20 is bit 4
    // of the status register.
    u32 bit;
    const char* name;
};
// clang-format off
static constexpr named_bit status_bits[] = {
    {31, " DetParErr"}, {30, " SysErr"}, {29, " MAbort"}, {28, " MasterTabort"}, {27, " SlaveTabort"},
    {24, " DataPerr"}, {23, " TarFastBB"}, {21, " 66MHzEn"}, {20, " CapList"}, {19, " Int"},
};
static constexpr named_bit command_bits[] = {
    {10, " IntDis"}, {9, " FastBTBEn"}, {8, " SErrEn"}, {7, " AddrStep"}, {6, " PErrEn"}, {5, " VGA"},
    {4, " MemWrInv"}, {3, " SpecialEn"}, {2, " MasEn"}, {1, " MEMEn"}, {0, " IOEn"},
};
// clang-format on

template <u32 N>
static void print_bits(const named_bit (&table)[N], u32 value) {
    // The names bring their own leading space, so they can be printed one after another in table
    // order.
    for (const named_bit& b : table)
        if (value >> b.bit & 1) kprintf("%s", b.name);
}

// end is exclusive, and a last row that isn't full stops there.
static void dump_rows(PCI::segment* s, PCI::tag_t tag, u32 first, u32 end, u32 indent) {
    for (u32 row = first; row < end; row += 16) {
        kprintf("%*s%03x:", indent, "", row);
        for (u32 offset = row; offset < row + 16 && offset < end; offset += 4)
            kprintf(" %08x", pci_read(s, tag, offset));
        kprintf("\n");
    }
}

void pci_dump_bars(PCI::segment* s, PCI::tag_t tag, u32 first, u32 end, u32 indent) {
    for (u32 reg = first; reg < end; reg += 4) {
        kprintf("%*sbar %02x:", indent, "", reg);
        const u32 v = pci_read(s, tag, reg);
        if (v & 1) {
            // An I/O BAR has only two flag bits. It skips the code below because its bit 3 belongs
            // to the address and doesn't mean prefetchable.
            kprintf(" io %08x\n", v & ~3u);
            continue;
        }
        switch (v >> 1 & 3) {
            case 0:
                kprintf(" mem %08x", v & ~15u);
                break;
            case 1:
                kprintf(" mem %05x", v & ~15u);
                break;
            case 2:
                // A 64-bit BAR takes two registers. Advancing reg here reads the upper half and
                // keeps the loop from decoding it as a BAR of its own. A value of 0xA000000C, for
                // example, has type 2 and bit 3 set: 64 bits, prefetchable.
                kprintf(" mem %08x_%08x", pci_read(s, tag, reg += 4), v & ~15u);
                break;
            case 3:
                kprintf(" reserved");
                break;
        }
        kprintf("%s\n", v & 8 ? " prefetchable" : "");
    }
}

static void dump_bridge(PCI::segment* s, PCI::tag_t tag, u32 indent) {
    auto config = [&](u32 offset) { return pci_read(s, tag, offset); };
    dump_rows(s, tag, 0x10, 0x1000, indent);
    // A bridge has two BARs, at 0x10 and 0x14; bus numbers and windows follow.
    pci_dump_bars(s, tag, 0x10, 0x18, indent);
    const u32 io = config(0x1C), memory = config(0x20), prefetchable = config(0x24);
    // Each window register has its base in the lower half and its limit in the upper, in steps of
    // 1 MB. 0xA1F0A000 gives base 0xA0000000 and limit 0xA1F00000; the limit's low 20 bits count
    // as ones, so the window ends at 0xA1FFFFFF.
    auto base = [](u32 window) { return window << 16 & 0xFFF00000; };
    auto limit = [](u32 window) { return window & 0xFFF00000; };
    // I/O windows go in steps of 4 KB, with one byte each for base and limit: 0x3121 gives base
    // 0x2000 and limit 0x3000.
    kprintf("%*sio base %08x limit %08x\n", indent, "", (io & 0xF0) << 8, io & 0xF000);
    kprintf("%*smem base %08x limit %08x\n", indent, "", base(memory), limit(memory));
    kprintf("%*spf base %010qx limit %010qx\n", indent, "", u64(config(0x28)) << 32 | base(prefetchable),
            u64(config(0x2C)) << 32 | limit(prefetchable));
    const u32 secondary = config(0x18) >> 8 & 0xFF;
    // A bridge whose bus numbers aren't set reads 0 here and isn't followed. As bus numbers must
    // rise at each level, the recursion ends.
    if (secondary > tag_bus(tag)) pci_dump_config(s, secondary, 0, 31, indent + 2);
}

static void dump_function(PCI::segment* s, PCI::tag_t tag, u32 type, u32 indent) {
    pci_print_tag(indent, tag);
    kprintf("\n");
    indent += 2;
    // The first 16 bytes have the same layout in every header type, so they can be printed before
    // the type is looked at.
    dump_rows(s, tag, 0x00, 0x10, indent);
    const u32 command = pci_read(s, tag, 0x04);
    kprintf("%*sstatus:", indent, "");
    print_bits(status_bits, command);
    kprintf(" command:");
    print_bits(command_bits, command);
    kprintf("\n");
    if (type == 0) {
        // An ordinary function has six BARs, from 0x10 up to 0x28.
        dump_rows(s, tag, 0x10, 0x40, indent);
        pci_dump_bars(s, tag, 0x10, 0x28, indent);
    } else if (type == 1) {
        dump_bridge(s, tag, indent);
    } else {
        kprintf("%*sheader type %02x unsupported\n", indent, "", type);
    }
}

void pci_dump_config(PCI::segment* s, u32 bus, u32 first_device, u32 last_device, u32 indent) {
    for (u32 device = first_device; device <= last_device; ++device) {
        u32 functions = 1;
        for (u32 function = 0; function < functions; ++function) {
            const PCI::tag_t tag = make_tag(s->index, bus, device, function);
            // When function 0 is absent, functions is still 1 and the device is done after one
            // read. Gaps among the later functions are skipped.
            if (pci_absent(pci_read(s, tag, 0x00))) continue;
            const u32 header = pci_read(s, tag, 0x0C);
            // Bit 23 marks a device with several functions. Without it the others aren't probed. A
            // header word of 0x00810000 sets 8 functions and, with that bit masked off below, type
            // 1, a bridge.
            if (function == 0 && (header & 0x00800000)) functions = 8;
            dump_function(s, tag, header >> 16 & 0x7F, indent);
        }
    }
}

}  // namespace mv
