/*
 * Puts a mutex and a ready flag in front of the settings store, and works on the two flash blocks
 * directly for erase, export and import. Stores and reads go to the nv_ functions, which are given
 * the configured delays where something has to be written later. Work on the raw blocks must keep
 * the store from writing meanwhile and make it load again once they have changed.
 */
#include "fs/settings/nvcfg.h"

#include <cstring>

#include "fs/flash/flash.h"
#include "lib/util/number.h"
#include "zyk/kmutex.h"
#include "zyk/kprintf.h"

namespace mv {

constexpr u32 COPY_PIECE = 1024;

static struct {
    u32 base, block_size;
    void* cache;
    void* compare;
    u32 delay_ms, max_delay_ms;
} config;
static int ready, verbose;
static kmutex_t nvcfg_mutex;

void nvcfg_init(int priority, void* cache, u32 block_size, void* compare, u32 delay_ms, u32 max_delay_ms,
                u32 base) {
    // Keeps the resolved base, not the 0 a caller may pass, because erase and copy compute flash
    // addresses from it.
    config = {base ? base : nv_default_base(block_size), block_size, cache, compare, delay_ms, max_delay_ms};
    bf_init();
    nv_start(priority, cache, block_size, base);
    mutex_init(&nvcfg_mutex);
    // Set last: until then the calls that check it return before they touch the mutex.
    ready = 1;
    kprintf("nvcfg_init  nv_base:%08x nv_cache_size:%08x \n", base, block_size);
}

void nvcfg_set_ready(int to) { ready = to; }
void nvcfg_set_verbose(int to) { verbose = to; }
int nvcfg_get_verbose() { return verbose; }
void nvcfg_lock() { mutex_lock(&nvcfg_mutex); }
void nvcfg_unlock() { mutex_unlock(&nvcfg_mutex); }

int nvcfg_store(u16 id, const void* data, int size) {
    if (!ready) return -1;
    const mutex_guard guard(&nvcfg_mutex);
    // Fetches the stored record into the compare buffer, which all callers share and the mutex
    // therefore guards. Without that buffer the capacity is 0 and only the size is of use, for the
    // message below.
    const int previous = nv_recall_size(id, config.compare, config.compare ? int(config.block_size) : 0);
    // Equal sizes are checked first, so memcmp never runs past the stored record. A match returns
    // before nv_store and so leaves the delays of a pending write alone.
    if (config.compare && size > 0 && previous == size && !std::memcmp(config.compare, data, u32(size)))
        return 0;
    if (verbose) kprintf("Storing id:%d data to nv flash of size:%d (prev size:%d)\n", id, size, previous);
    return nv_store(id, data, size, config.delay_ms, config.max_delay_ms);
}

int nvcfg_read(u16 id, void* buffer, int size) {
    if (!ready) return -1;
    const mutex_guard guard(&nvcfg_mutex);
    return nv_recall(id, buffer, size);
}

int nvcfg_delete(u16 id) {
    if (!ready) return -1;
    const mutex_guard guard(&nvcfg_mutex);
    return nv_delete(id, config.delay_ms, config.max_delay_ms);
}

int nvcfg_flush() {
    if (!ready) return -1;
    const mutex_guard guard(&nvcfg_mutex);
    return nv_flush();
}

static void nvcfg_reload() { nv_reinit(config.cache, config.block_size, config.base); }
static void nvcfg_unload() { nv_reinit(config.cache, 0, config.base); }  // an empty store writes nothing

void nvcfg_erase() {
    if (!ready) return;
    const mutex_guard guard(&nvcfg_mutex);
    // The store is emptied first so that it can't write into a block being erased, and reloaded
    // even if an erase failed.
    nvcfg_unload();
    const int size = int(config.block_size);
    for (int i = 0; i < 2; ++i) {
        const u32 start = config.base + u32(i * size);
        kprintf("---> Erasing nv flash block %d, Start addr:%08x size:%u \n", i, start, size);
        if (bf_erase_at(0, u32(size), start) < size) kprintf("bf erased failed for block %d\n", i);
    }
    nvcfg_reload();
    puts("Low level NVs have been erased.");
}

// Moves both blocks through a buffer: `fill` puts up to so many bytes there, `empty` takes them. Each returns
// how many.
template <class Fill, class Empty>
static int copy_blocks(Fill fill, Empty empty) {
    u8 buffer[COPY_PIECE];
    const int d = bf_open("nv");
    bf_seek(d, config.base);
    u32 left = 2 * config.block_size;
    while (left) {
        const int n = fill(d, buffer, min(left, COPY_PIECE));
        // The order matters: a negative n must be caught before the cast to unsigned, and a
        // callback that claims more than it was offered must not make `left` wrap. Short pieces
        // are fine: with 65,536-byte blocks, 131,072 bytes take 128 full rounds, or more short
        // ones.
        if (n < 1 || u32(n) > min(left, COPY_PIECE) || empty(d, buffer, u32(n)) < 1) break;
        left -= u32(n);
    }
    bf_close(d);
    // Whatever ended the loop early leaves a remainder, and that alone tells failure from success.
    return left ? -1 : 0;
}

int nvcfg_export(nvcfg_copy take, void* context) {
    if (!ready) return -1;
    const mutex_guard guard(&nvcfg_mutex);
    nv_flush();  // else the blocks could change places meanwhile
    return copy_blocks([](int d, u8* buffer, u32 n) { return bf_read(d, buffer, n); },
                       [=](int, u8* buffer, u32 n) { return take(context, n, buffer); });
}

int nvcfg_import(nvcfg_copy give, void* context) {
    if (!ready) return -1;
    const mutex_guard guard(&nvcfg_mutex);
    // Held until after the reload; otherwise the store could write records by its old picture of
    // the blocks into the new contents.
    nv_hold_writes(true);
    bool written = false;
    const int result = copy_blocks([=](int, u8* buffer, u32 n) { return give(context, n, buffer); },
                                   [&](int d, u8* buffer, u32 n) {
                                       // Set before the write, as a failed one may have changed
                                       // the flash too. If the very first piece can't be had,
                                       // nothing is reloaded and unsaved settings survive.
                                       written = true;
                                       return bf_write(d, buffer, n) == int(n) ? 1 : -1;
                                   });
    if (written) nvcfg_reload();
    nv_hold_writes(false);
    return result;
}

void nvcfg_dump() {
    if (!ready) return;
    const mutex_guard guard(&nvcfg_mutex);
    nv_dump();
}
void nvcfg_dump_active() {
    if (!ready) return;
    const mutex_guard guard(&nvcfg_mutex);
    nv_dump_active();
}
void nvcfg_dump_contents() {
    if (!ready) return;
    const mutex_guard guard(&nvcfg_mutex);
    nv_dump_cache_contents(1);
}

}  // namespace mv
