// The memory map: which effective address reaches which physical one. Mappings are records; the page table is
// filled on first access by the storage exceptions.
#pragma once
#include "board/door.h"
#include "lib/util/types.h"
#include "zyk/memory/pagetable.h"

namespace mv {

// Mapping flags: the low bits of a page-table entry's second word.
enum : u32 { MM_READ_WRITE = 2, MM_READ_ONLY = 3, MM_GUARDED = 8, MM_COHERENT = 0x10, MM_UNCACHED = 0x20 };
enum : u32 { MM_IO = MM_UNCACHED | MM_GUARDED | MM_READ_WRITE };

using mm_paddr_t = u64;  // a physical address

void mm_init(u32 base, u32 size, u32 page_memory_size);
u32 mm_top();  // the end of memory
void direct_map(u32 pa_high, u32 va, u32 size, u32 flags);
// A window anywhere in physical memory lies inside one segment, so it is smaller than 256 MB: map larger ones
// in pieces. 0xFFFFFFFF when there is no room.
u32 vm_map(u32 pa_high, u32 pa_low, u32 size, u32 flags);
u32 vm_map_io(u32 pa_high, u32 pa_low, u32 size);
u32 vm_map_mem(u32 pa_high, u32 pa_low, u32 size);
void mm_protect(u32 va, u32 size, u32 flags);  // a range inside one mapping
void mm_reenter(u32 start);  // the pages of the mapping that starts there, below 256 MB, fault once more
void segment_install(u32 segment, pte_callback callback, void* argument);  // with a fresh VSID

void page_fault(u32 address, exception_frame* frame);  // with translation off
[[noreturn]] void page_fault_panic(u32 address, const exception_frame* frame, const char* why);

}  // namespace mv
