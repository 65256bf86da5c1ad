/*
 * Serves equal elements from a doubly linked free list whose links lie in the free elements
 * themselves. Allocation takes the last element, the one freed most recently, and cuts up a fresh
 * page when the list is empty. Adding, allocating and freeing hold the pool's mutex throughout,
 * unless MMAN_NO_LOCK is set.
 */
#include "zyk/memory/mman_pool.h"

#include <assert.h>

#include "board/door.h"
#include "lib/util/number.h"
#include "zyk/memory/pmem.h"

namespace mv {

class pool_guard {
  public:
    // Decided once, so that the unlocking matches the locking even if the flag changes in between.
    explicit pool_guard(mman_pool* pool) : _lock(pool->flags & MMAN_NO_LOCK ? nullptr : &pool->lock) {
        if (_lock) mutex_lock(_lock);
    }
    ~pool_guard() {
        if (_lock) mutex_unlock(_lock);
    }
    pool_guard(const pool_guard&) = delete;
    pool_guard& operator=(const pool_guard&) = delete;

  private:
    kmutex_t* _lock;
};

void mman_pool_init(mman_pool* pool, u32 elem_size, u32 flags) {
    assert(elem_size > 0 && elem_size <= PAGE_BYTES);
    minlist_init(&pool->free);
    pool->elem_size = round_up(elem_size, 32);
    pool->flags = flags;
    if (!(flags & MMAN_NO_LOCK)) mutex_init(&pool->lock);
}

static void append(mman_pool* pool, void* elem) {
    minlist_insert_after(pool->free.tail.prev, static_cast<mman_element*>(elem));
}

static void carve(mman_pool* pool, void* page) {
    // What is left at the page's end goes unused: 96-byte elements give 42 and 64 spare bytes.
    for (u32 at = 0; at + pool->elem_size <= PAGE_BYTES; at += pool->elem_size)
        append(pool, static_cast<u8*>(page) + at);
}

void mman_pool_add(mman_pool* pool, void* page, u32) {
    pool_guard guard(pool);
    carve(pool, page);
}

void* mman_pool_alloc(mman_pool* pool) {
    pool_guard guard(pool);
    if (pool->free.tail.prev == &pool->free.head) {
        const u32 page = pmem_alloc_page();
        if (!page) panic("mman_pool_alloc: out of pages");
        carve(pool, to_pointer(page));
    }
    mman_element* elem = pool->free.tail.prev;
    minlist_remove(elem);
    return elem;
}

void mman_pool_free(mman_pool* pool, void* elem) {
    pool_guard guard(pool);
    append(pool, elem);
}

}  // namespace mv
