#include "board/chips/pci/pci_function.h"

#include "board/chips/mpic.h"

namespace board {

PciFunction::PciFunction(uint16_t vendor, uint16_t device, uint32_t class_code, Header header) {
    const bool bridge = header == BRIDGE;
    set_config(0x00, uint32_t(device) << 16 | vendor);
    set_config(0x04, 0, 0x0000FFFF);  // command; the status above it reports nothing
    set_config(0x08, class_code << 8);
    set_config(0x0C, header << 16, 0x0000FFFF);
    for (unsigned reg = 0x10; reg < (bridge ? 0x18 : 0x28); reg += 4) set_config(reg, 0);  // no BARs yet
    set_config(bridge ? 0x38 : 0x30, 0);                                                   // no expansion ROM
    if (bridge) {  // windows; their fixed digits mean 32-bit I/O and 64-bit prefetchable memory
        set_config(0x1C, 0x00000101, 0x0000F0F0);
        set_config(0x20, 0x00000000, 0xFFF0FFF0);
        set_config(0x24, 0x00010001, 0xFFF0FFF0);
    }
    set_config(0x3C, 0, bridge ? 0xFFFF00FF : 0x000000FF);
}

void PciFunction::config_write(unsigned offset, uint32_t value) {
    Word& w = word(offset);
    w.value = (w.value & ~w.writable) | (value & w.writable);
}

void PciFunction::set_config(unsigned offset, uint32_t value, uint32_t writable) {
    word(offset) = {value, writable};
}

// The address bits below the size are fixed: that is how a write of all ones finds the size.
void PciFunction::add_bar(unsigned reg, uint32_t kind, uint64_t size, Device& device) {
    const uint64_t address_bits = ~(size - 1);
    set_config(reg, kind, uint32_t(address_bits));
    if (kind & MEMORY_64) set_config(reg + 4, 0, uint32_t(address_bits >> 32));
    _bars.push_back({reg, kind, size, &device});
}

uint64_t PciFunction::address(const Bar& bar) const {
    const uint32_t enabled = bar.kind & IO ? 1 : 2;
    if (!(config_read(0x04) & enabled)) return NOWHERE;
    const uint64_t high = bar.kind & MEMORY_64 ? config_read(bar.reg + 4) : 0;
    return (high << 32 | config_read(bar.reg)) - bar.kind;
}

void PciFunction::wire_interrupt(unsigned pin, unsigned source) {
    word(0x3C).value = pin << 8;
    _source = source;
}

void PciFunction::set_interrupt(bool up) { mpic_set_line(_source, up); }

}  // namespace board
