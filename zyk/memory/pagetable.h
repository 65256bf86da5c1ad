// The hashed page table that the processor searches. Entries come from the mappings of zyk/memory/mm.h on
// first access and may be dropped at any time; whoever changes a mapping removes its entries.
#pragma once
#include "lib/util/types.h"

namespace mv {

struct pte {
    u32 first;   // valid, VSID, H, abbreviated page index
    u32 second;  // physical page, R, C, WIMG, PP
};
enum : u32 { PTE_VALID = 0x80000000, PTE_SECONDARY = 0x40 };                           // first word
enum : u32 { PTE_REFERENCED = 0x100, PTE_CHANGED = 0x80, PTE_PHYSICAL = 0xFFFFFE04 };  // second word

void page_table_init(u32 address, u32 bytes);  // a power of two, at a multiple of itself

// Gives a segment a fresh virtual segment id. The callback, if any, hears of each entry that is removed.
using pte_callback = void (*)(void* argument, pte* entry);
u32 vsid_install(u32 segment, pte_callback callback, void* argument);

// A page is named by its VSID (a segment register's value does) and its offset in the segment.
void pte_insert(u32 vsid, u32 offset, u64 physical, u32 flags);
void pte_remove(u32 vsid, u32 offset, u64 physical);
void pte_remove_address(u32 address);
void pte_remove_physical(u64 physical);     // searches the whole table
void pte_clear_used(u32 vsid, u32 offset);  // its reference and change bits

void page_table_dump();

}  // namespace mv
