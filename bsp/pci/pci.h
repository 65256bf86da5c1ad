// The PCI functions behind the host controllers: found and placed once at start-up, then looked up by their
// ids and reached through their base address registers (BARs).
//     PCI::tag_t tag;
//     if (pci_find_device(&tag, 0x0680, 0x1095, 0) == 0) registers = pci_map_bar(tag, 0x24);
#pragma once
#include "lib/util/types.h"

namespace mv {

struct pci_device;

namespace PCI {

using tag_t = u32;  // one function: bus << 16 | device << 11 | function << 8 | segment
constexpr tag_t NO_TAG = 0xFFFFFFFF;

struct segment;
struct segment_ops {  // null: not available
    u32 (*read)(segment* s, tag_t tag, u32 offset);
    int (*write)(segment* s, tag_t tag, u32 offset, u32 value);
    u64 (*bus_to_local)(segment* s, u64 address, u32 bar_kind);
    u64 (*local_to_bus)(segment* s, u64 address);
    u32 (*interrupt_route)(segment* s, tag_t tag, u32 pin);  // pins 1 to 4; 255: none
};

// What is behind one host controller, whose driver owns the record and fills in `ops`.
struct segment {
    const segment_ops* ops;
    u32 index;
    u32 last_bus;  // the highest bus number in use
    pci_device* devices;
    u32 first_device, end_device;  // in the table of all devices
};

// Scans devices first to last of bus 0 and everything behind them; tells how much space they need.
int attach_segment(segment* s, u32 first_device, u32 last_device, u64& io_need, u64& memory_need,
                   u64& prefetchable_need);
// Forgets the functions found, of the segment attached last.
void detach_segment(segment* s);
// Places everything that was found from these bus addresses on, and switches it on.
int assign_segment_addresses(segment* s, u64 io_base, u64 memory_base, u64 prefetchable_base);

}  // namespace PCI

enum : u32 {  // pci_bar::kind
    PCI_IO16 = 0x01,
    PCI_IO32 = 0x02,
    PCI_MEM32 = 0x04,
    PCI_MEM64 = 0x08,
    PCI_NON_PREFETCHABLE = 0x10,
    PCI_PREFETCHABLE = 0x20,
};

struct pci_bar {
    u32 reg;  // configuration offset; 0: a window of a bridge
    u32 kind;
    u64 address;  // on the bus; all ones until placed
    u64 size;
    u64 alignment;
};

struct pci_device {
    pci_device* next;   // on the same bus
    pci_device* child;  // the first one behind a bridge
    u32 id;             // device << 16 | vendor
    u32 class_code;
    PCI::tag_t tag;
    pci_bar bars[6];
    u32 nbars;
};

u32 pci_config_read(PCI::tag_t tag, u32 offset);
int pci_config_write(PCI::tag_t tag, u32 offset, u32 value);

// The n-th match, counted from 0. -2 when there is none.
int pci_find_device(PCI::tag_t* tag, u32 device, u32 vendor, u32 n);
int pci_find_class(PCI::tag_t* tag, u32 class_code, u32 n);

u64 pci_bar_local_address(PCI::tag_t tag, u32 bar);  // physical; 0 when there is no such BAR
u64 pci_address(PCI::tag_t tag, u64 local_address);

// Maps a part of a BAR (length 0: the rest of it) and returns its effective address, 0 on failure. A window
// is smaller than 256 MB, so a larger BAR is never mapped whole.
u32 pci_map_bar_attr(PCI::tag_t tag, u32 bar, u64 offset, u64 length, u32 attributes);
u32 pci_map_bar(PCI::tag_t tag, u32 bar, u64 offset = 0, u64 length = 0);
u32 pci_map_bar_cached(PCI::tag_t tag, u32 bar, u64 offset = 0, u64 length = 0);

void pci_set_io_enable(PCI::tag_t tag, bool on);
void pci_set_memory_enable(PCI::tag_t tag, bool on);
void pci_set_bus_master(PCI::tag_t tag, bool on);
u8 pci_get_interrupt_line(PCI::tag_t tag);

void pci_print_tree(const pci_device* list, u32 indent);
void pci_dump_config(PCI::segment* s, u32 bus, u32 first_device, u32 last_device, u32 indent);
void pci_dump_bars(PCI::segment* s, PCI::tag_t tag, u32 first, u32 end, u32 indent);

}  // namespace mv
