// The settings in memory: a table of entries, and their data in one buffer that is laid out like a flash
// block. Only the store in nv.cpp calls this, under its mutex.
#pragma once
#include "lib/util/types.h"

namespace mv {

// One setting. Its size is 0 from the moment it is deleted until the flash knows.
struct nv_t {
    u16 id = 0;  // 0: a free entry
    u16 size = 0;
    u32 offset = 0;        // of the data in the buffer
    u32 flash_offset = 0;  // of the record in the active block; the block's size when it has none
    u32 due = 0;           // both on the 32-bit millisecond clock
    u32 deadline = 0;
    nv_t *active_prev = nullptr, *active_next = nullptr;  // all entries in use, by offset
    nv_t *dirty_prev = nullptr, *dirty_next = nullptr;    // those to be written, by time; else null
};
constexpr int NV_ENTRIES = 128;
extern nv_t nv_entries[NV_ENTRIES];

void nv_cache_init(void* buffer, u32 size);  // of a block
void nv_cache_clear();
nv_t* nv_find(u16 id);
u8* nv_data(const nv_t* p);
u8* nv_next_data();                     // where the next new entry has its data, unless that must be moved
u32 nv_bytes_without(const nv_t* one);  // what the other entries take in a fresh block

// The entry of this id with room for so many bytes, or null. One that grows loses its data.
nv_t* nv_cache_alloc(u16 id, u16 size);
void nv_discard(nv_t* p);  // a clean entry

u32 nv_time(const nv_t* p);  // when it is to be written
nv_t* nv_first_dirty();      // null: all are clean
void nv_dirty_insert(nv_t* p);
void nv_dirty_remove(nv_t* p);  // a clean entry stays as it is

int nv_cache_ids(u16* ids);
void nv_print_cache();
void nv_print_entries(nv_t* nv_t::*next);  // along a list
void nv_print_data();

}  // namespace mv
