// Registers of the processor's PCI Express controllers and of its local access windows.
#pragma once
#include "board/door.h"
#include "bsp/pci/pci_express.h"

namespace mv {

enum : u32 { PEX_CONFIG_ADDR = 0x000, PEX_CONFIG_DATA = 0x004, PEX_ERR_DR = 0xE00, PEX_ERR_EN = 0xE08 };

// In the processor's register block.
inline u32 ccsr_read(u32 offset) { return io_read32(0xE0000000 + offset); }
inline void ccsr_write(u32 offset, u32 value) { io_write32(0xE0000000 + offset, value); }
inline u32 pex_read(const pex_controller* c, u32 offset) { return ccsr_read(c->ccsr_offset + offset); }
inline void pex_write(const pex_controller* c, u32 offset, u32 value) {
    ccsr_write(c->ccsr_offset + offset, value);
}

// All windows count in pages and have their size in the attributes.
constexpr u64 PEX_PAGE = 0x1000;
constexpr u64 window_size(u32 attributes) { return u64(2) << (attributes & 0x3F); }

// Gives the controller its windows in both address maps and programs them. False when one finds no room.
bool pex_open_windows(pex_controller* c, u64 io_need, u64 memory_need, u64 prefetchable_need);

}  // namespace mv
