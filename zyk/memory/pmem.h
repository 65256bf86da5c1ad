// Page memory: all memory beyond the program image, in whole pages of 4096 bytes.
#pragma once
#include "lib/util/types.h"

namespace mv {

constexpr u32 PAGE_BYTES = 4096;
constexpr u64 page_down(u64 n) { return n & ~u64(PAGE_BYTES - 1); }
constexpr u64 page_up(u64 n) { return page_down(n + PAGE_BYTES - 1); }

u32 pmem_init(u32 base, u32 size, u32 reserve);                // returns the first managed address
u32 pmem_alloc_page();                                         // 0 when there is none
u32 pmem_alloc_range(u32 size, u32 align, u32 low, u32 high);  // panics when there is none
u32 pmem_alloc(u32 size, u32 align);
u32 pmem_try_alloc(u32 size, u32 align);  // 0 when there is none
void pmem_free(u32 addr, u32 size);
void pmem_free_page(u32 addr);
u32 pmem_available();

// A stretch of free memory; `end` is exclusive.
struct pmem_range {
    pmem_range* next;
    pmem_range* prev;
    u32 start, end;
};
pmem_range* pmem_range_alloc();
void pmem_range_free(pmem_range* r);

}  // namespace mv
