// What the parts of the PCI module share: the table of all functions found, and how a bus is laid out.
#pragma once
#include "bsp/pci/pci.h"

namespace mv {

constexpr u32 PCI_MAX_DEVICES = 64, PCI_MAX_SEGMENTS = 2;
extern pci_device pci_devices[PCI_MAX_DEVICES];  // in the order of the scan
extern u32 pci_device_count;
extern PCI::segment* pci_segments[PCI_MAX_SEGMENTS];
extern u32 pci_segment_count;

constexpr u32 tag_segment(PCI::tag_t tag) { return (tag >> 24) | (tag & 0xFF); }
constexpr u32 tag_bus(PCI::tag_t tag) { return tag >> 16 & 0xFF; }
constexpr u32 tag_device(PCI::tag_t tag) { return tag >> 11 & 0x1F; }
constexpr u32 tag_function(PCI::tag_t tag) { return tag >> 8 & 7; }
constexpr PCI::tag_t make_tag(u32 segment, u32 bus, u32 device, u32 function) {
    return bus << 16 | device << 11 | function << 8 | segment;
}
inline u32 pci_read(PCI::segment* s, PCI::tag_t tag, u32 offset) {
    return s && s->ops->read ? s->ops->read(s, tag, offset) : 0xFFFFFFFF;
}
constexpr bool pci_absent(u32 id) { return id == 0 || id == 0xFFFFFFFF; }

void pci_print_tag(u32 indent, PCI::tag_t tag);  // "pci0:2:1:0:"
const char* pci_kind_name(u32 bar_kind);

// Bus addresses, one for each kind of space.
struct pci_space {
    u64 io, memory, prefetchable;
};
// Gives each BAR and window on this one bus its address, from `next` on, and leaves the end of them there.
void pci_bus_layout(pci_device* list, pci_space& next);

}  // namespace mv
