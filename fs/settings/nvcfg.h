// The card's settings: records of up to 65,535 bytes under 16-bit ids (not 0), together at most 64 KB. Reads
// and stores work on a copy in memory; a changed record reaches the flash 20 s after its last store, 60 s
// after the first at the latest, or with nvcfg_flush. Calls return -1 when they fail.
#pragma once
#include "lib/util/types.h"

namespace mv {

// `cache` has block_size bytes, and `compare` too: with it, storing an unchanged record writes nothing. The
// two flash blocks begin at `base`; 0 names their default place.
void nvcfg_init(int priority, void* cache, u32 block_size, void* compare, u32 delay_ms, u32 max_delay_ms,
                u32 base);
int nvcfg_store(u16 id, const void* data, int size);
int nvcfg_read(u16 id, void* buffer, int size);  // returns the bytes copied
int nvcfg_delete(u16 id);
int nvcfg_flush();
void nvcfg_erase();  // every record

// Copies both blocks out or in, 1024 bytes a call; a result below 1 ends it.
using nvcfg_copy = int (*)(void* context, u32 count, void* buffer);
int nvcfg_export(nvcfg_copy take, void* context);
int nvcfg_import(nvcfg_copy give, void* context);  // into erased blocks; replaces unsaved settings

void nvcfg_lock();
void nvcfg_unlock();
void nvcfg_set_ready(int ready);
void nvcfg_set_verbose(int verbose);
int nvcfg_get_verbose();
void nvcfg_dump();
void nvcfg_dump_active();
void nvcfg_dump_contents();

// ---- The store below, for callers with delays of their own.
int nv_store(u16 id, const void* data, int size, u32 delay_ms, u32 max_delay_ms);
int nv_delete(u16 id, u32 delay_ms, u32 max_delay_ms);
int nv_recall(u16 id, void* buffer, int size);       // returns the bytes copied
int nv_recall_size(u16 id, void* buffer, int size);  // returns the whole record's size
int nv_flush();
void nv_hold_writes(bool held);  // while somebody else writes the blocks
u32 nv_next_due();               // on the 32-bit millisecond clock; 0x7FFFFFFF: nothing to write
void nv_start(int priority, void* cache, u32 block_size, u32 base);
void nv_reinit(void* cache, u32 block_size, u32 base);  // forgets what was not written; size 0: everything
u32 nv_default_base(u32 block_size);
void nv_erase_block(u32 offset, u32 size);
void nv_dump();
void nv_dump_active();
void nv_dump_cache_contents(int data);
int nv_list_ids(u16* ids);  // room for 128

}  // namespace mv
