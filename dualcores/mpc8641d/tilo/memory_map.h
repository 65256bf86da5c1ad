// The loader's memory and its fixed windows. Whatever it puts into memory is a region, claimed or allocated
// first. A region's record belongs to its user and must stay until the region is released.
#pragma once
#include "bsp/space.h"
#include "dualcores/mpc8641d/tilo/tilo.h"

namespace tilo {

constexpr u32 LOADER_BASE = 0x0E000000, LOADER_END = 0x0E135A37;

struct mem_region {
    mem_region* next;
    u32 start, end;  // the last byte

    u32 bytes() const { return end - start + 1; }
};

struct MemoryMap {
    static constexpr u32 MAX_SEGMENTS = 4;
    space_t segments[MAX_SEGMENTS];
    u32 segment_count;
    space_t root, immr, lbc, boot, cpld;
    mem_region* claimed;  // by address
};
extern MemoryMap memory_map;

void memory_map_init();
int mem_claim(mem_region* region);  // 0, or -1; the caller has set start and end
int mem_alloc(mem_region* region, u32 size, u32 alignment);
void mem_release(mem_region* region);
bool mem_holds_loader(u32 start, u32 end);  // a byte of its image or of its environment array lies there

constexpr u64 align_up(u64 value, u32 alignment) { return (value + alignment - 1) & ~u64(alignment - 1); }

}  // namespace tilo
