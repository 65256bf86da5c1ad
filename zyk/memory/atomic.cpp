/*
 * Hands out 32-byte granules from a free list under one mutex, which atomic_init has to set up
 * first. An empty list is refilled with a page cut into granules. Freed granules go back to the
 * list, and their pages are kept.
 */
#include "zyk/memory/atomic.h"

#include <assert.h>

#include <utility>

#include "board/door.h"
#include "zyk/kmutex.h"
#include "zyk/memory/pmem.h"

namespace mv {

struct granule {
    granule* next;  // while it is free
    u8 rest[32 - sizeof(granule*)];
};

static granule* free_granules;
static kmutex_t granule_lock;

void atomic_init() { mutex_init(&granule_lock); }

static granule* page_of_granules() {
    granule* g = to_pointer<granule>(pmem_alloc_page());
    assert(g != NULL);
    // 4096 / 32 - 1 = 127, the granule that ends the list.
    const u32 last = PAGE_BYTES / sizeof(granule) - 1;
    for (u32 i = 0; i < last; ++i) g[i].next = &g[i + 1];
    g[last].next = nullptr;
    return g;
}

static granule* take_granule() {
    const mutex_guard guard(&granule_lock);
    if (!free_granules) free_granules = page_of_granules();
    return std::exchange(free_granules, free_granules->next);
}

void* atomic_alloc_granule() {
    // Once off the list the granule is the caller's, so it is cleared without the lock.
    granule* const g = take_granule();
    *g = {};
    return g;
}

void atomic_free_granule(void* g) {
    mutex_guard guard(&granule_lock);
    granule* freed = static_cast<granule*>(g);
    freed->next = free_granules;
    free_granules = freed;
}

}  // namespace mv
