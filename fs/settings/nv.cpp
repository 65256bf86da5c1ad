// The store below nvcfg. Changed settings wait in memory until they fall due; then their records go to the
// active one of two flash blocks. When that is full, everything moves to the other.
#include <assert.h>

#include <cstring>
#include <initializer_list>
#include <utility>

#include "fs/flash/flash.h"
#include "fs/settings/nv_block.h"
#include "fs/settings/nv_cache.h"
#include "fs/settings/nvcfg.h"
#include "lib/util/number.h"
#include "zyk/clock.h"
#include "zyk/kmutex.h"
#include "zyk/kprintf.h"
#include "zyk/kthread.h"
#include "zyk/timebase.h"

namespace mv {

constexpr u32 RETRY_PAUSE_MS = 10'000;  // after the flash has refused a block

static nv_block blocks[2];
static int active_block, next_block;
static int nv_file = -1;
static kmutex_t nv_mutex;
static bool writes_held;
static procure_object nv_changed;

// ---- Loading

// A damaged record leaves the older one of its id in force.
static void nv_load_record(nv_block& from, u32 offset, const nv_record& r) {
    u8* data = nv_next_data();  // the cache fills no faster than the block: there is room
    if (r.id == 0 || !from.read_data(offset, data, r.size)) return;
    if (nv_record_sum(r.id, data, r.size) != r.sum) return;
    if (nv_t* p = nv_cache_alloc(r.id, r.size)) {
        std::memmove(nv_data(p), data, r.size);
        p->flash_offset = offset;
    }
}

// Returns the offset behind the last record, or the block's size when something else follows.
static u32 nv_load_records(nv_block& from) {
    u32 offset = NV_FIRST_RECORD;
    while (offset + NV_HEADER_SIZE <= from.size) {
        const nv_record r = from.read_record(offset);
        if (r.state == NV_RECORD_FREE && from.is_blank(offset)) return offset;
        const u32 end = offset + NV_HEADER_SIZE + (r.state == NV_RECORD_HEADER ? 0 : r.size);
        if (end > from.size) return from.size;
        switch (r.state) {
            case NV_RECORD_VALID:
                nv_load_record(from, offset, r);
                break;
            case NV_RECORD_DELETED:
                if (nv_t* p = nv_find(r.id)) nv_discard(p);
                break;
            case NV_RECORD_HEADER:
            case NV_RECORD_DATA:
                break;
            default:
                return from.size;
        }
        offset = end;
    }
    return offset;
}

static u32 nv_bytes_in(nv_block& b) {
    nv_cache_clear();
    nv_load_records(b);
    return nv_bytes_without(nullptr);
}

// The block that the settings are in, or come to.
static int nv_choose_block() {
    // Two active ones: the power went while one was being erased, which leaves little or nothing in it.
    if (blocks[0].state == NV_BLOCK_ACTIVE && blocks[1].state == NV_BLOCK_ACTIVE)
        return nv_bytes_in(blocks[1]) > nv_bytes_in(blocks[0]);
    for (const nv_block_state best : {NV_BLOCK_ACTIVE, NV_BLOCK_FREE, NV_BLOCK_FILLING})
        for (int i = 0; i < 2; ++i)
            if (blocks[i].state == best) return i;
    return 0;
}

static void nv_load(u32 base, void* cache, u32 block_size) {
    const mutex_guard guard(&nv_mutex);
    nv_cache_init(cache, block_size);
    if (block_size == 0) return;

    bf_close(nv_file);
    nv_file = bf_open("nv");
    for (u32 i = 0; i < 2; ++i) blocks[i].open(nv_file, base + i * block_size, block_size);
    active_block = nv_choose_block();
    next_block = !active_block;

    nv_cache_clear();
    nv_block &active = blocks[active_block], &next = blocks[next_block];
    if (active.state == NV_BLOCK_FILLING) active.set_state(NV_BLOCK_ACTIVE);
    if (active.has_records()) active.last_offset = nv_load_records(active);
    if (next.state != NV_BLOCK_FREE || !next.is_blank(0)) next.count_as_full();
}

// ---- Writing

static void nv_forget(nv_t* p) {
    nv_dirty_remove(p);
    nv_discard(p);
}

// Behind the block's last record.
static bool nv_write_record(nv_block& b, const nv_t* p) {
    return b.append_record(p->id, nv_data(p), p->size);
}

// False when the entry needs another block: this one is full or refuses.
static bool nv_write_here(nv_t* p) {
    nv_block& b = blocks[active_block];
    if (b.last_offset == b.size) return false;
    if (p->size == 0 && p->flash_offset == b.size) {
        nv_forget(p);
        return true;
    }
    if (!b.has_records() && !b.start_empty()) return false;
    if (p->size == 0) {
        if (!b.delete_record(p->flash_offset)) return false;
        nv_forget(p);
        return true;
    }
    const u32 offset = b.last_offset;
    if (!nv_write_record(b, p)) return false;
    p->flash_offset = offset;
    nv_dirty_remove(p);
    return true;
}

// The other block has every live record now.
static void nv_settle() {
    std::swap(active_block, next_block);
    u32 offset = NV_FIRST_RECORD;
    for (nv_t& p : nv_entries) {
        if (p.id == 0) continue;
        if (p.size == 0) {
            nv_forget(&p);
            continue;
        }
        nv_dirty_remove(&p);
        p.flash_offset = offset;
        offset += NV_HEADER_SIZE + p.size;
    }
}

// Until the old block is retired it stays in force, here and for a start; from then on it is the new one.
static bool nv_switch_blocks() {
    nv_block &from = blocks[active_block], &to = blocks[next_block];
    if (from.state == NV_BLOCK_FILLING && !from.set_state(NV_BLOCK_ACTIVE)) return false;
    if (to.state != NV_BLOCK_FREE && !to.erase()) return false;
    if (!to.set_state(NV_BLOCK_FILLING)) return false;
    for (const nv_t& p : nv_entries)
        if (p.size && !nv_write_record(to, &p)) return false;
    if (!from.set_state(NV_BLOCK_RETIRED)) return false;
    to.set_state(NV_BLOCK_ACTIVE);
    nv_settle();
    return true;
}

static s32 ms_until(u32 time) { return s32(time - tb_now_ms32()); }

// What is due, or everything. False when the flash refuses: the rest stays dirty.
static bool nv_write_due(bool force) {
    for (;;) {
        const mutex_guard guard(&nv_mutex);
        nv_t* p = nv_first_dirty();
        if (!p || (!force && ms_until(nv_time(p)) > 0)) return true;
        if (writes_held || (!nv_write_here(p) && !nv_switch_blocks())) return false;
    }
}

static bool nv_is_dirty(timeout_t* until_due) {
    const mutex_guard guard(&nv_mutex);
    const nv_t* const next = nv_first_dirty();
    if (next) timeout_in_ms(until_due, u64(max(ms_until(nv_time(next)), 0)));
    return next;
}

// Until the first entry falls due or another one changes.
static void nv_wait() {
    timeout_t limit;
    if (nv_is_dirty(&limit))
        procure_until(&nv_changed, &limit, "p1:nv");
    else
        procure_one(&nv_changed, "p1:nv");
}

static u32 nv_thread(void*) {
    for (;;) {
        nv_wait();
        if (!nv_write_due(false)) sleep_ms(RETRY_PAUSE_MS);
    }
}

// ---- Calls

u32 nv_default_base(u32 block_size) { return block_size > 0x8000 ? flash_size() - 2 * block_size : 0x10000; }

void nv_start(int priority, void* cache, u32 block_size, u32 base) {
    static kthread_t thread;
    mutex_init(&nv_mutex);
    procure_object_init(&nv_changed, 0);
    nv_reinit(cache, block_size, base);
    kthread_create(&thread, "preset", priority, nv_thread, nullptr);
}

void nv_reinit(void* cache, u32 block_size, u32 base) {
    nv_load(base ? base : nv_default_base(block_size), cache, block_size);
}

static bool nv_change(u16 id, const void* data, int size, u32 delay_ms, u32 max_delay_ms) {
    const mutex_guard guard(&nv_mutex);
    nv_t* const p = nv_cache_alloc(id, u16(size));
    if (!p) return false;
    if (size) std::memcpy(nv_data(p), data, u32(size));
    const u32 now = tb_now_ms32();
    p->due = now + delay_ms;
    if (!p->dirty_next) p->deadline = now + max_delay_ms;
    nv_dirty_remove(p);
    nv_dirty_insert(p);
    return true;
}

int nv_store(u16 id, const void* data, int size, u32 delay_ms, u32 max_delay_ms) {
    assert_in("int nv_store(short unsigned int, const void*, int, unsigned int, unsigned int)",
              size < (1 << 16));
    if (id == 0 || size < 0 || !nv_change(id, data, size, delay_ms, max_delay_ms)) return -1;
    procure_signal_one(&nv_changed);
    return 0;
}

int nv_delete(u16 id, u32 delay_ms, u32 max_delay_ms) {
    return nv_store(id, nullptr, 0, delay_ms, max_delay_ms);
}

int nv_recall_size(u16 id, void* buffer, int size) {
    const mutex_guard guard(&nv_mutex);
    const nv_t* p = nv_find(id);
    if (!p || p->size == 0) return -1;
    if (size > 0) std::memcpy(buffer, nv_data(p), u32(min(size, int(p->size))));
    return p->size;
}

int nv_recall(u16 id, void* buffer, int size) { return min(nv_recall_size(id, buffer, size), max(size, 0)); }

void nv_hold_writes(bool held) {
    const mutex_guard guard(&nv_mutex);
    writes_held = held;
}

int nv_flush() { return nv_write_due(true) ? 0 : -1; }

u32 nv_next_due() {
    const mutex_guard guard(&nv_mutex);
    const nv_t* p = nv_first_dirty();
    return p ? nv_time(p) : 0x7FFFFFFF;
}

void nv_erase_block(u32 offset, u32 size) { bf_erase_at(0, size, offset); }

int nv_list_ids(u16* ids) {
    const mutex_guard guard(&nv_mutex);
    return nv_cache_ids(ids);
}

static void nv_print(nv_t* nv_t::*next) {
    const mutex_guard guard(&nv_mutex);
    kprintf("active_block: %d next_block: %d state[0]: 0x%02x state[1]: 0x%02x\n", active_block, next_block,
            blocks[0].state, blocks[1].state);
    nv_print_cache();
    kprintf("last_offset[0]: 0x%x last_offset[1]: 0x%x\n", blocks[0].last_offset, blocks[1].last_offset);
    nv_print_entries(next);
}
void nv_dump() { nv_print(&nv_t::dirty_next); }
void nv_dump_active() { nv_print(&nv_t::active_next); }

void nv_dump_cache_contents(int data) {
    const mutex_guard guard(&nv_mutex);
    puts("nv_dump_cache_contents");
    if (data) nv_print_data();
}

}  // namespace mv
