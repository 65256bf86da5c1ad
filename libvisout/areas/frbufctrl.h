// Shares out frame memory to the areas, for FPGAs in which they have no fixed place (this card's have:
// sw/frame_buffer_map.h). A block is a power of two in size and aligned to it, in the gap that fits best.
#pragma once
#include "lib/util/types.h"

namespace mv {

constexpr u32 ASID_SPACE_UNIT = 32 << 10;  // bytes; bases and sizes count these
constexpr u32 ASID_SPACE_TOTAL = 1 << 15;

void init_asid_space();  // once
// For pixels of two bytes. -1: there is no such gap, or the area has its space already.
int allocate_asid_space(u32 lsid, u32 asid, u32 width, u32 height, u32 pages);
void free_asid_space(u32 lsid, u32 asid);

s32 asid_space_base(u32 asid);  // -1: it has no space
void print_free_asid_space();
void print_asid_list();

}  // namespace mv
