// Pools of equal kernel records, carved out of pages. A pool only grows. Not for interrupt context.
#pragma once
#include "zyk/kmutex.h"
#include "zyk/minlist.h"

namespace mv {

struct mman_element {  // how a free element begins
    mman_element* next;
    mman_element* prev;
};

struct mman_pool {
    minlist<mman_element> free;  // the last element is handed out first
    u32 elem_size;               // a multiple of 32
    u32 flags;                   // MMAN_NO_LOCK
    kmutex_t lock;
};
enum : u32 { MMAN_NO_LOCK = 1 };

void mman_pool_init(mman_pool* pool, u32 elem_size, u32 flags);  // elements of up to 4096 bytes
void mman_pool_add(mman_pool* pool, void* page, u32 bytes);      // always takes 4096 bytes
void* mman_pool_alloc(mman_pool* pool);                          // not cleared
void mman_pool_free(mman_pool* pool, void* elem);

}  // namespace mv
