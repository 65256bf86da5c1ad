/*
 * Keeps the settings' data packed in one buffer and threads their entries on two lists: the active
 * list in order of buffer offset, the dirty list in order of write time. New or grown data goes to
 * the end of the part in use; when the end is reached, the gaps are closed by moving data down
 * along the active list. An entry must leave the dirty list before it is discarded.
 */
#include "fs/settings/nv_cache.h"

#include <assert.h>

#include <cstring>

#include "board/door.h"
#include "fs/settings/nv_block.h"
#include "zyk/kprintf.h"

namespace mv {

nv_t nv_entries[NV_ENTRIES];
// Neither end is an entry of the table. Since an entry on a list has a neighbour on both sides,
// inserting and removing need no case for an empty list.
static nv_t list_head, list_tail;  // the ends of both lists

static u32 NV_BLOCK_SIZE;  // of the buffer and of a flash block; the console knows it by this name
static u8* cache;
static u32 cache_offset;  // the end of the part in use

// ---- The active list

static void nv_active_check_order() {
    // Offsets must rise strictly: nv_cache_gc walks this list and would overwrite data it has yet
    // to move if the order broke.
    u32 o = 0;
    for (const nv_t* p = list_head.active_next; p != &list_tail; p = p->active_next) {
        assert_in("void nv_active_check_order()", p->offset + p->size <= NV_BLOCK_SIZE);
        assert_in("void nv_active_check_order()", p->offset > o);
        o = p->offset;
    }
}

static void nv_active_append(nv_t* p) {
    p->active_prev = list_tail.active_prev;
    p->active_next = &list_tail;
    p->active_prev->active_next = list_tail.active_prev = p;
    nv_active_check_order();
}

static void nv_active_remove(nv_t* p) {
    p->active_prev->active_next = p->active_next;
    p->active_next->active_prev = p->active_prev;
    nv_active_check_order();
}

// With null, counts all entries. Entries of 10 and 20 bytes make 4 + 16 + 26 = 46; leaving out the
// second gives 20. Gaps in the buffer don't count, but an entry of size 0 still costs its header.
u32 nv_bytes_without(const nv_t* one) {
    u32 bytes = NV_FIRST_RECORD;
    for (const nv_t* p = list_head.active_next; p != &list_tail; p = p->active_next)
        if (p != one) bytes += NV_HEADER_SIZE + p->size;
    return bytes;
}

int nv_cache_ids(u16* ids) {
    int count = 0;
    for (const nv_t* p = list_head.active_next; p != &list_tail; p = p->active_next) ids[count++] = p->id;
    return count;
}

// ---- The dirty list

u32 nv_time(const nv_t* p) { return s32(p->deadline - p->due) < 0 ? p->deadline : p->due; }
nv_t* nv_first_dirty() { return list_head.dirty_next == &list_tail ? nullptr : list_head.dirty_next; }

// The signed difference keeps the order when the clock wraps: 0xFFFFFFF0 against 0x10 gives -32,
// so the former stays ahead. It holds while the times lie less than 2^31 ms apart. Among equal
// times the new entry goes last.
void nv_dirty_insert(nv_t* p) {
    nv_t* next = list_head.dirty_next;
    while (next != &list_tail && s32(nv_time(next) - nv_time(p)) <= 0) next = next->dirty_next;
    p->dirty_prev = next->dirty_prev;
    p->dirty_next = next;
    p->dirty_prev->dirty_next = next->dirty_prev = p;
}

void nv_dirty_remove(nv_t* p) {
    // Null links mark a clean entry; on the list, even the last entry points to list_tail.
    if (!p->dirty_next) return;
    p->dirty_prev->dirty_next = p->dirty_next;
    p->dirty_next->dirty_prev = p->dirty_prev;
    p->dirty_prev = p->dirty_next = nullptr;
}

// ---- Entries and their data

void nv_cache_init(void* buffer, u32 size) {
    cache = static_cast<u8*>(buffer);
    NV_BLOCK_SIZE = size;
    nv_cache_clear();
}

void nv_cache_clear() {
    for (nv_t& p : nv_entries) {
        p = {};
        // An offset equal to the block's size can't be a record's, so it stands for having none.
        p.flash_offset = NV_BLOCK_SIZE;
    }
    list_head.active_next = list_head.dirty_next = &list_tail;
    list_tail.active_prev = list_tail.dirty_prev = &list_head;
    cache_offset = NV_FIRST_RECORD;
}

static nv_t* nv_entry_with(u16 id) {
    for (nv_t& p : nv_entries)
        if (p.id == id) return &p;
    return nullptr;
}
// Id 0 marks free entries, so looking it up in the table would return one of those as if it were a
// setting.
nv_t* nv_find(u16 id) { return id ? nv_entry_with(id) : nullptr; }

u8* nv_data(const nv_t* p) { return cache + p->offset; }
u8* nv_next_data() { return cache + cache_offset + NV_HEADER_SIZE; }

// Closes the gaps that entries have left.
static void nv_cache_gc() {
    u32 o = NV_FIRST_RECORD;
    for (nv_t* p = list_head.active_next; p != &list_tail; p = p->active_next) {
        o += NV_HEADER_SIZE;
        assert_in("void nv_cache_gc()", o <= p->offset);
        // Source and target may overlap, hence memmove. With data of 8 bytes at offset 10 and the
        // next at 40, the second moves to 18 + 6 = 24.
        std::memmove(cache + o, cache + p->offset, p->size);
        p->offset = o;
        o += p->size;
    }
    cache_offset = o;
}

nv_t* nv_cache_alloc(u16 id, u16 size) {
    nv_t* p = nv_find(id);
    // Shrinking stays in place and keeps the data; this is also how an entry can get size 0, which
    // a new one is refused.
    if (p && size <= p->size) {
        p->size = size;
        return p;
    }
    const u32 needed = NV_HEADER_SIZE + size;
    // Tested before anything changes, so that a refusal leaves the old entry and its data intact.
    if (size == 0 || nv_bytes_without(p) + needed > NV_BLOCK_SIZE) return nullptr;
    if (p) {
        nv_active_remove(p);
    } else if (!(p = nv_entry_with(0))) {
        return nullptr;
    }
    // The entry is off the active list by now, so its old bytes count as a gap. Compaction brings
    // cache_offset down to the sum tested above, which guarantees room for the new data.
    if (cache_offset + needed > NV_BLOCK_SIZE) nv_cache_gc();
    p->id = id;
    p->size = size;
    p->offset = cache_offset + NV_HEADER_SIZE;
    cache_offset += needed;
    nv_active_append(p);
    return p;
}

// Leaves the data in the buffer as a gap, which the next nv_cache_gc closes.
void nv_discard(nv_t* p) {
    assert_in("void nv_discard(nv_t*)", p->dirty_prev == NULL);
    assert_in("void nv_discard(nv_t*)", p->dirty_next == NULL);
    nv_active_remove(p);
    p->id = p->size = 0;
    p->flash_offset = NV_BLOCK_SIZE;
}

// ---- Diagnostics

void nv_print_cache() {
    kprintf("&cache[]: 0x%08x, cache_offset: 0x%x cache_size: 0x%x\n", to_address(cache), cache_offset,
            NV_BLOCK_SIZE);
}

// The member pointer picks the list, active_next or dirty_next; both run from list_head to
// list_tail.
void nv_print_entries(nv_t* nv_t::*next) {
    kprintf("&list_head: 0x%08x &list_tail: 0x%08x\n", to_address(&list_head), to_address(&list_tail));
    puts(" #    addr    id   sz   offset  flsh_off act_prv  act_next dirt_prv dirt_nxt");
    puts("--- -------- ---- ---- -------- -------- -------- -------- -------- --------");
    for (const nv_t* p = list_head.*next; p != &list_tail; p = p->*next)
        kprintf("%03d %08x %04x %04x %08x %08x %08x %08x %08x %08x\n", int(p - nv_entries), to_address(p),
                p->id, p->size, p->offset, p->flash_offset, to_address(p->active_prev),
                to_address(p->active_next), to_address(p->dirty_prev), to_address(p->dirty_next));
}

void nv_print_data() {
    for (const nv_t* p = list_head.active_next; p != &list_tail; p = p->active_next) {
        for (u32 i = 0; i < p->size; ++i) {
            if (i % 16 == 0) kprintf("%s%06x:", i ? "\n" : "", p->offset + i);
            kprintf(" %02x", cache[p->offset + i]);
        }
        putchar('\n');
    }
}

}  // namespace mv
