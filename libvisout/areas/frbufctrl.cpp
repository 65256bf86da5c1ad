#include "libvisout/areas/frbufctrl.h"

#include <assert.h>

#include "lib/util/number.h"
#include "libvisout/areas/asid_master.h"
#include "zyk/kprintf.h"

namespace mv {

// The fields of a command to the frame buffers' link, in bits, and the largest block's exponent.
constexpr u32 PLI_MALLOC_LSID_WIDTH = 11, PLI_MALLOC_ASID_WIDTH = 7, PLI_MALLOC_BASE_WIDTH = 15;
constexpr u32 MAX_PLINK_BUFFER_SIZE = 15;

// ---- The blocks, in a list by their bases between two empty ones

enum : u16 { HEAD = MAX_NUM_ASIDS, TAIL, ASID_INVALID = 0xFFFF };
struct asid_block {
    u16 prev, next;  // ASID_INVALID: it has no space
    u16 base, lsid;
    u8 size;  // the exponent
};
static asid_block asid_alloc_table[TAIL + 1];
static u32 free_space;
static bool _initialised;

static u32 end_of(u32 index) {
    return index == HEAD ? 0 : asid_alloc_table[index].base + (1u << asid_alloc_table[index].size);
}

static void list_insert_before(u32 index, u32 next) {
    asid_block& block = asid_alloc_table[index];
    assert(block.prev == ASID_INVALID && block.next == ASID_INVALID);
    block.prev = asid_alloc_table[next].prev;
    block.next = next;
    asid_alloc_table[block.prev].next = asid_alloc_table[next].prev = index;
}

static void list_remove(u32 index) {
    asid_block& block = asid_alloc_table[index];
    assert(block.prev != ASID_INVALID && block.next != ASID_INVALID);
    asid_alloc_table[block.prev].next = block.next;
    asid_alloc_table[block.next].prev = block.prev;
    block.prev = block.next = ASID_INVALID;
}

void init_asid_space() {
    assert(!_initialised);
    for (asid_block& block : asid_alloc_table) block = {ASID_INVALID, ASID_INVALID, 0, 0, 0};
    asid_alloc_table[HEAD].next = TAIL;
    asid_alloc_table[TAIL].prev = HEAD;
    asid_alloc_table[TAIL].base = free_space = ASID_SPACE_TOTAL;
    _initialised = true;
}

s32 asid_space_base(u32 asid) {
    const bool has_space =
        _initialised && asid < MAX_NUM_ASIDS && asid_alloc_table[asid].next != ASID_INVALID;
    return has_space ? asid_alloc_table[asid].base : -1;
}

// ---- The link. This card has none: only the fields are checked.

static void pli_mfree(u32 lsid, u32 asid) {
    assert((1U << PLI_MALLOC_LSID_WIDTH) > lsid);
    assert((1U << PLI_MALLOC_ASID_WIDTH) > asid);
}

static void pli_malloc(u32 lsid, u32 asid, u32 base, u32 size) {
    assert((1U << PLI_MALLOC_LSID_WIDTH) > lsid);
    assert((1U << PLI_MALLOC_ASID_WIDTH) > asid);
    assert((1U << PLI_MALLOC_BASE_WIDTH) > base);
    assert(MAX_PLINK_BUFFER_SIZE >= size);
    assert(0 == (base & ((1 << size) - 1)));
}

// ---- Allocation

// The block behind the smallest gap that has room, or ASID_INVALID.
static u32 allocate_loop(u32 units) {
    u32 best = ASID_INVALID, best_gap = UINT32_MAX, best_count = 0;
    for (u32 index = HEAD; index != TAIL; index = asid_alloc_table[index].next, ++best_count) {
        assert_in("void allocate_loop()", best_count <= MAX_NUM_ASIDS);
        const u32 next = asid_alloc_table[index].next, from = end_of(index), to = asid_alloc_table[next].base;
        if (round_up(from, units) + units <= to && to - from < best_gap) {
            best = next;
            best_gap = to - from;
        }
    }
    return best;
}

int allocate_asid_space(u32 lsid, u32 asid, u32 width, u32 height, u32 pages) {
    assert(_initialised);
    const double bytes = 2.0 * width * height * pages;
    if (asid_space_base(asid) >= 0 || bytes > ASID_SPACE_UNIT * ASID_SPACE_TOTAL) return -1;
    u32 size = 0;
    while ((ASID_SPACE_UNIT << size) < bytes) ++size;
    const u32 next = allocate_loop(1u << size);
    if (next == ASID_INVALID) return -1;

    const u32 base = round_up(end_of(asid_alloc_table[next].prev), 1u << size);
    pli_malloc(lsid, asid, base, size);
    asid_block& block = asid_alloc_table[asid];
    block.base = base;
    block.lsid = lsid;
    block.size = size;
    list_insert_before(asid, next);
    free_space -= 1u << size;
    return 0;
}

void free_asid_space(u32 lsid, u32 asid) {
    assert(_initialised);
    pli_mfree(lsid, asid);
    assert(lsid == asid_alloc_table[asid].lsid);
    list_remove(asid);
    free_space += 1u << asid_alloc_table[asid].size;
}

void print_free_asid_space() { kprintf("Free Asid space = %u\n", free_space); }

void print_asid_list() {
    assert(_initialised);
    u32 n = 0;
    for (u32 asid = asid_alloc_table[HEAD].next; asid != TAIL; asid = asid_alloc_table[asid].next)
        kprintf("ASID 0x%02x BASE 0x%07x IDX %u\n", asid, asid_alloc_table[asid].base, n++);
}

}  // namespace mv
