#include "mpi/shm_heap.h"

#include "board/door.h"
#include "lib/util/bytes.h"
#include "zyk/kprintf.h"

namespace mv {

enum ShmBlockHeader : u32 {  // by offset
    BLOCK_MAGIC = 0,
    BLOCK_USED_SIZE = 8,
    BLOCK_ORDER = 12,
    BLOCK_INDEX = 16,
    BLOCK_FLAGS = 20,
    BLOCK_HEADER = 28,
};
constexpr u32 BLOCK_MAGIC_VALUE = 0x2FA0978C, BUSY = 1;

struct ShmHeap {
    u32 blocks;
    u32 m_block_size;  // what a block's user gets
    u32 order;
    u8 *first, *end;
    Mpi_mutex lock;
    u32 next;  // the search for a free block begins in front of it

    u8* block(u32 index) const { return first + (index << order); }
    u32 index_of(const u8* inside) const { return u32(inside - first) >> order; }
    bool busy(u32 index) const { return shm_read(block(index) + BLOCK_FLAGS) & BUSY; }
};
static ShmHeap heaps[SHM_POOLS + 1];  // behind the last pool is an empty record, which print_heap accepts
static u8 *all_blocks, *all_blocks_end;

bool shm_heaps_init(const u32 (&blocks)[SHM_POOLS], u8* at) {
    all_blocks = at;
    for (u32 i = 0; i < SHM_POOLS; ++i) {
        if (!blocks[i]) continue;
        const u32 order = STARTING_POOL_ORDER + i;
        ShmHeap& heap = heaps[i];
        heap = {blocks[i], (1u << order) - BLOCK_HEADER, order, at, at + (blocks[i] << order), {}, 0};
        if (Mpi_mutex_init(&heap.lock, MPI_LOCK_POOLS + order) != 0) {
            heap = {};
            for (ShmHeap& bound : heaps) {
                if (bound.blocks) Mpi_mutex_destroy(&bound.lock);
                bound = {};
            }
            return false;
        }
        at = heap.end;
    }
    all_blocks_end = at;
    return true;
}

void shm_heaps_format() {
    for (const ShmHeap& heap : heaps) {
        for (u32 i = 0; i < heap.blocks; ++i) {
            u8* header = heap.block(i);
            shm_write(header + BLOCK_MAGIC, BLOCK_MAGIC_VALUE);
            shm_write(header + BLOCK_USED_SIZE, 0);
            shm_write(header + BLOCK_ORDER, heap.order);
            shm_write(header + BLOCK_INDEX, i);
            shm_write(header + BLOCK_FLAGS, 0);
        }
    }
}

static ShmHeap* heap_of(const u8* memory) {
    for (ShmHeap& heap : heaps)
        if (memory >= heap.first && memory < heap.end) return &heap;
    return nullptr;
}

// ---- Taking and giving back

// From the last block down, and on from where the last search ended.
static u8* find_free(ShmHeap& heap) {
    for (u32 left = heap.blocks; left; --left) {
        heap.next = (heap.next ? heap.next : heap.blocks) - 1;
        if (!heap.busy(heap.next)) return heap.block(heap.next);
    }
    return nullptr;
}

static u8* take_block(u32 size, ShmHeap& heap) {
    const mpi_guard guard(&heap.lock);
    u8* const block = find_free(heap);
    if (block) {
        shm_write(block + BLOCK_USED_SIZE, size);
        shm_write(block + BLOCK_FLAGS, BUSY);
    }
    return block;
}

static u8* mod_malloc_heap(u32 size, ShmHeap& heap) {
    if (u8* const block = take_block(size, heap)) return block + BLOCK_HEADER;
    kprintf("%s: size[%d], pool[%d] run out of memory\n", "mod_malloc_heap", size, 1u << heap.order);
    return nullptr;
}

void* mod_malloc(u32 size) {
    if (!pshm_control_area || !size) return nullptr;
    for (ShmHeap& heap : heaps) {
        if (size > heap.m_block_size) continue;
        if (u8* memory = mod_malloc_heap(size, heap)) return memory;
    }
    return nullptr;
}

// False: what its header says can't be, and it stays as it is.
static bool give_block(ShmHeap& heap, u8* block, u32* flags, u32* size) {
    const mpi_guard guard(&heap.lock);
    *flags = shm_read(block + BLOCK_FLAGS);
    *size = shm_read(block + BLOCK_USED_SIZE);
    if (!(*flags & BUSY) || *size > heap.m_block_size) return false;
    shm_write(block + BLOCK_USED_SIZE, 0);
    shm_write(block + BLOCK_FLAGS, *flags & ~BUSY);
    heap.next = heap.index_of(block) + 1;
    return true;
}

void mod_free(void* address) {
    auto* memory = static_cast<u8*>(address);
    if (!pshm_control_area || !memory) return;
    ShmHeap* heap = heap_of(memory);
    if (!heap) {
        kprintf("%s: ptr[%p], not in the range[%p - %p]\n", "mod_free", memory, all_blocks, all_blocks_end);
        return;
    }
    u8* block = memory - BLOCK_HEADER;
    const u32 magic = load_be32(block + BLOCK_MAGIC);
    if (magic != BLOCK_MAGIC_VALUE || block != heap->block(heap->index_of(memory))) {
        kprintf("%s: ptr[%p], wrong signature[0x%x]\n", "mod_free", memory, magic);
        return;
    }
    u32 flags, size;
    const bool in_order = give_block(*heap, block, &flags, &size);
    if (!(flags & BUSY))
        kprintf("%s: ptr[%p], wrong flag[0x%x]\n", "mod_free", memory, flags);
    else if (!in_order)
        kprintf("%s: ptr[%p], size too big[%d > %d]\n", "mod_free", memory, size, heap->m_block_size);
}

u32 shm_block_room(u32 address) {
    const u32 start = to_address(all_blocks);
    if (address < start || address >= start + (all_blocks_end - all_blocks)) return 0;
    const u8* memory = all_blocks + (address - start);
    const ShmHeap* heap = heap_of(memory);
    return memory == heap->block(heap->index_of(memory)) + BLOCK_HEADER ? heap->m_block_size : 0;
}

// ---- What the console shows

int print_heap(u32 pool) {
    if (pool > SHM_POOLS) {
        kprintf("Wrong pool number[%d], range[0 -- %d]\n", pool, SHM_POOLS);
        return -1;
    }
    const ShmHeap& heap = heaps[pool];
    u32 busy = 0;
    for (u32 i = 0; i < heap.blocks; ++i) busy += heap.busy(i);
    kprintf("%s: number[%d], head[%p],end[%p], block size[%d]\n", "print_heap", heap.blocks, heap.first,
            heap.end, heap.blocks ? 1u << heap.order : 0);
    kprintf("free[%d], busy[%d]\n", heap.blocks - busy, busy);
    return 0;
}

int print_all_heaps() {
    for (u32 i = 0; i < SHM_POOLS; ++i) print_heap(i);
    return 0;
}

}  // namespace mv
