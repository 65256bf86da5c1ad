// Pools of equal kernel records, carved out of pages. A pool only grows. Not for interrupt context.
#pragma once
#include "zyk/kmutex.h"

namespace mv {

struct mman_element {  // how a free element begins
    mman_element* next;
    mman_element* prev;
};

struct mman_pool {
    mman_element* head;  // head, null and tail predecessor: the two sentinels of the free list in one
    mman_element* null;
    mman_element* last;
    u32 elem_size;  // a multiple of 32
    u32 flags;      // MMAN_NO_LOCK
    kmutex_t lock;
};
enum : u32 { MMAN_NO_LOCK = 1 };

void mman_pool_init(mman_pool* pool, u32 elem_size, u32 flags);
void mman_pool_add(mman_pool* pool, void* page, u32 bytes);
void* mman_pool_alloc(mman_pool* pool);  // not cleared
void mman_pool_free(mman_pool* pool, void* elem);

}  // namespace mv
