/*
 * Builds the card's PCI functions once and keeps them as a list of slots, each pointing to the
 * bridge above it. Lookups walk these pointers up to the root port. Bus numbers and address
 * windows are not stored in the slots but read from the bridges' configuration words each time, so
 * whatever the firmware writes there counts at once.
 */
#include "board/chips/pci/pci_tree.h"

#include "board/card.h"
#include "board/chips/pci/ata_controller.h"
#include "board/fpga/fpga.h"

namespace board {

static PciFunction& root_port() {
    auto& port = *new PciFunction(0x1957, 0x7011, 0x060400, PciFunction::BRIDGE);
    port.set_config(0x04, 0x00100000, 0x0000FFFF);  // it has capabilities
    // Points to the PCI Express capability at 0x4C; the words at 0x54, 0x58 and 0x5C belong to it
    // too.
    port.set_config(0x34, 0x4C);
    port.set_config(0x4C, 0x00410010);              // PCI Express, root port
    port.set_config(0x54, 0x00000000, 0x0000FFFF);  // no errors
    port.set_config(0x58, 0x00000041);              // four lanes of 2.5 GT/s ...
    // The link status is the upper half, which writes can't change. Its 0x41 means speed 1 and
    // width 4, as in the word before.
    port.set_config(0x5C, 0x20410000, 0x0000FFFF);  // ... are up
    port.set_config(0x404, 0x16);                   // the link is trained
    return port;
}

// `registers` is the size of the BAR in bytes and must be a power of two, since add_bar() makes
// its address mask from it.
static PciFunction& bridge(uint16_t device, uint64_t registers) {
    auto& f = *new PciFunction(0x10B5, device, 0x060400, PciFunction::BRIDGE);
    f.add_bar(0x10, PciFunction::MEMORY, registers, plain_registers(registers));
    return f;
}
static PciFunction& switch_port() { return bridge(0x8624, 0x20000); }
static PciFunction& fpga_port() {
    PciFunction& port = switch_port();
    port.set_config(0x78, 0x20410000);  // the link: four lanes of 2.5 GT/s are up
    return port;
}

const std::vector<const PciSlot*>& pci_slots() {
    static auto& slots = *new std::vector<const PciSlot*>;
    if (!slots.empty()) return slots;
    // Returns the new slot, so that calls can nest: the inner one adds a bridge, the outer one
    // what is behind it. Slots are allocated one by one, as pointers to them must survive the
    // growth of the vector.
    auto add = [](const PciSlot* bridge, unsigned device, PciFunction& function) {
        return slots.emplace_back(new PciSlot{bridge, device, function});
    };
    const PciSlot* root = add(nullptr, 0, root_port());
    // Must stay the second entry: pcie_switch_port() falls back on slots[1].
    const PciSlot* upstream = add(root, 0, switch_port());
    // The highest bank comes first on the bus.
    unsigned port = 1;
    // With two banks, port 1 leads to bank 1 and port 2 to bank 0; the bridge to the ATA
    // controller then gets port 3.
    for (unsigned bank = fpga_banks(); bank-- > 0; ++port)
        add(add(upstream, port, fpga_port()), 0, fpga(bank));
    const PciSlot* to_pci = add(add(upstream, port, switch_port()), 0, bridge(0x8112, 0x10000));
    add(to_pci, 4, ata_controller());
    return slots;
}

PciFunction& pcie_switch_port(unsigned place) {
    const unsigned product = card_options().product;
    const bool swapped = product == 10 || product == 14;  // their only FPGA sits in the second place
    // For the swapped products place 1 becomes bank 0. Place 0 becomes bank 1, and if there is no
    // such bank, the upstream port is returned.
    const unsigned bank = place ^ unsigned(swapped);
    const auto& slots = pci_slots();
    for (const PciSlot* slot : slots)
        if (bank < fpga_banks() && &slot->function == &fpga(bank)) return slot->bridge->function;
    return slots[1]->function;
}

// The word at 0x18 holds the primary, secondary and subordinate bus from the lowest byte up:
// 0x00050201 means that buses 2 to 5 are behind the bridge.
static unsigned secondary(const PciSlot* bridge) { return bridge->function.config_read(0x18) >> 8 & 0xFF; }
static unsigned subordinate(const PciSlot* bridge) { return bridge->function.config_read(0x18) >> 16 & 0xFF; }

unsigned PciSlot::bus() const { return bridge ? secondary(bridge) : 0; }

static bool routed(const PciSlot* slot, unsigned bus) {
    // Otherwise everything below a bridge without numbers would answer on bus 0 beside the root
    // port.
    if (slot->bridge && bus == 0) return false;  // its bridge has no numbers yet
    for (const PciSlot* b = slot->bridge; b; b = b->bridge)
        if (bus < secondary(b) || bus > subordinate(b)) return false;
    return true;
}

PciFunction* pci_function_at(unsigned bus, unsigned device, unsigned function) {
    for (const PciSlot* slot : pci_slots())
        if (function == 0 && slot->device == device && slot->bus() == bus && routed(slot, bus))
            return &slot->function;
    return nullptr;
}

struct Range {
    uint64_t first, last;
    // Both ends are inclusive. A window whose base is above its limit holds nothing, which is how
    // a bridge's window is closed.
    bool holds(uint64_t a, uint64_t b) const { return first <= a && b <= last; }
};

static bool passes(const PciFunction& bridge, bool io, uint64_t first, uint64_t last) {
    auto config = [&](unsigned offset) -> uint64_t { return bridge.config_read(offset); };
    // The bridge's own command register must have the kind switched on, too.
    if (!(config(0x04) & (io ? 1 : 2))) return false;
    if (io) {
        // A low word of 0x2111 opens 0x1000 to 0x2FFF: the digits give bits 12 to 15, and the
        // limit's lower bits count as ones.
        const uint64_t low = config(0x1C), high = config(0x30);
        return Range{(high & 0xFFFF) << 16 | (low & 0xF0) << 8, high >> 16 << 16 | (low & 0xF000) | 0xFFF}
            .holds(first, last);
    }
    // For memory, 0xE010E000 opens 0xE0000000 to 0xE01FFFFF. The range must fit into one of the
    // two windows; they don't add up, even when they touch.
    const uint64_t memory = config(0x20), prefetchable = config(0x24);
    return Range{(memory & 0xFFF0) << 16, (memory & 0xFFF00000) | 0xFFFFF}.holds(first, last) ||
           Range{config(0x28) << 32 | (prefetchable & 0xFFF0) << 16,
                 config(0x2C) << 32 | (prefetchable & 0xFFF00000) | 0xFFFFF}
               .holds(first, last);
}

bool PciSlot::reached_by(bool io, uint64_t first, uint64_t last) const {
    for (const PciSlot* b = bridge; b; b = b->bridge)
        if (!passes(b->function, io, first, last)) return false;
    return true;
}

}  // namespace board
