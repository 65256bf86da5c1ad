// The allocation table through one window in memory, and the cluster chains in it.
#include <assert.h>

#include <cstring>

#include "fs/fat/volume.h"
#include "lib/util/bytes.h"
#include "lib/util/number.h"

namespace mv {

enum : u32 { CACHE_EMPTY, CACHE_CLEAN, CACHE_DIRTY };
constexpr u32 WINDOW = sizeof fatfs_volume::cache;
constexpr u32 end_marks[] = {0xFF8, 0xFFF8, 0x0FFFFFF8};  // by type

bool is_chain_end(const fatfs_volume* fs, u32 value) { return value >= end_marks[fs->type]; }

// ---- The window

// The first sector of the window with a cluster's entry.
static u32 window_sector(const fatfs_volume* fs, u32 N) {
    const u32 secnum = fs->RsvdSecCnt + N * fs->entry_width / (2 * WINDOW) * (WINDOW / fs->BytsPerSec);
    assert_in("FATNumSecM", secnum < fs->RsvdSecCnt + fs->FATSz);
    return secnum;
}

void FATNumSecM(fatfs_volume* fs) {
    for (u32 N = 0; N < fs->CountOfClusters + 2; N += 256) window_sector(fs, N);
}

// The count of free clusters on the medium is not kept up, so it must say "unknown" before the table changes.
static void forget_free_count(fatfs_volume* fs, int* err) {
    alignas(FATFS_DMA_ALIGNMENT) u8 info[4096];
    if (sector_read(fs, fs->free_info, info, 1, err) != 1) return;
    const bool genuine = load_le32(info) == 0x41615252 && load_le32(info + 484) == 0x61417272;
    if (genuine && load_le64(info + 488) != ~u64(0)) {
        store_le64(info + 488, ~u64(0));
        if (sector_write(fs, fs->free_info, info, 1, err) != 1) return;
    }
    fs->free_info = 0;
}

int fatfs_flush_table(fatfs_volume* fs, int* err) {
    if (fs->cache_state != CACHE_DIRTY) return 0;
    if (fs->free_info) forget_free_count(fs, err);
    for (u32 copy = 0; copy < fs->NumFATs; ++copy) {
        for (u32 i = 0; i < fs->cache_count;) {
            u32 run = 0;
            while (i + run < fs->cache_count && fs->cache_dirty[i + run]) ++run;
            const u32 sector = fs->cache_sector + copy * fs->FATSz + i;
            if (run && sector_write(fs, sector, fs->cache + i * fs->BytsPerSec, run, err) != int(run))
                return -2;  // everything stays dirty for another try
            i += run + 1;
        }
    }
    memset(fs->cache_dirty, 0, sizeof fs->cache_dirty);
    fs->cache_state = CACHE_CLEAN;
    return 0;
}

u32 validate_fat_cache(fatfs_volume* fs, u32 N, int* err) {
    assert(N < fs->CountOfClusters + 2);
    const u32 offset = N * fs->entry_width / 2 % WINDOW;
    const u32 secnum = window_sector(fs, N);
    if (fs->cache_state != CACHE_EMPTY && fs->cache_sector == secnum) return offset;
    if (fatfs_flush_table(fs, err) < 0) return NOT_CACHED;

    const u32 count = min(WINDOW / fs->BytsPerSec, fs->RsvdSecCnt + fs->FATSz - secnum);
    fs->cache_state = CACHE_EMPTY;
    if (sector_read(fs, secnum, fs->cache, count, err) != int(count)) return NOT_CACHED;
    fs->cache_state = CACHE_CLEAN;
    fs->cache_sector = secnum;
    fs->cache_count = count;
    return offset;
}

// ---- Entries

bool fatfs_get_entry(fatfs_volume* fs, u32 N, u32* value, int* err) {
    const u32 offset = validate_fat_cache(fs, N, err);
    if (offset == NOT_CACHED) return false;
    const u8* at = fs->cache + offset;
    switch (fs->type) {
        case FAT12:
            *value = N % 2 ? load_le16(at) >> 4 : load_le16(at) & 0xFFF;
            break;
        case FAT16:
            *value = load_le16(at);
            break;
        case FAT32:
            *value = load_le32(at) & 0x0FFFFFFF;
    }
    return true;
}

u32 fatfs_set_entry(fatfs_volume* fs, u32 N, u32 value, int* err) {
    if (N >= fs->CountOfClusters + 2) return 0;
    const u32 offset = validate_fat_cache(fs, N, err);
    if (offset == NOT_CACHED) return 0;
    u8* at = fs->cache + offset;
    switch (fs->type) {
        case FAT12:
            store_le16(at, N % 2 ? u16((load_le16(at) & 0xF) | value << 4)
                                 : u16((load_le16(at) & 0xF000) | (value & 0xFFF)));
            break;
        case FAT16:
            store_le16(at, u16(value));
            break;
        case FAT32:
            store_le32(at, value);
    }
    const u32 last = offset + (fs->type == FAT32 ? 3 : 1);
    fs->cache_dirty[offset / fs->BytsPerSec] = fs->cache_dirty[last / fs->BytsPerSec] = 1;
    fs->cache_state = CACHE_DIRTY;
    return value;
}

// ---- Chains

// A free cluster that is a chain of its own now, or 0.
static u32 allocate_cluster(fatfs_volume* fs, int* err) {
    u32 cluster = fs->next_free;
    for (u32 tries = 0; tries < fs->CountOfClusters; ++tries) {
        const u32 next = cluster + 1 < fs->CountOfClusters + 2 ? cluster + 1 : 2;
        u32 value;
        if (!fatfs_get_entry(fs, cluster, &value, err)) return 0;
        if (value == 0) {
            fs->next_free = next;
            ++fs->allocated;
            return fatfs_set_entry(fs, cluster, end_marks[fs->type], err) ? cluster : 0;
        }
        cluster = next;
    }
    fail(err, NET_NO_SPACE);
    return 0;
}

static u32 start_chain(fatfs_volume* fs, fatfs_file* f, int* err) {
    f->first = allocate_cluster(fs, err);
    f->changed = true;
    for (fatfs_file* o = fs->open_files; o; o = o->next_open) {
        const bool same = o->parent == f->parent && o->entry == f->entry && f->parent != NO_PARENT;
        if (same) o->first = f->first;
    }
    return f->first;
}

u32 fatfs_cluster_of(fatfs_volume* fs, fatfs_file* f, u32 index, bool allocate, int* err) {
    if (index >= fs->CountOfClusters) {
        if (allocate) fail(err, NET_NO_SPACE);
        return 0;
    }
    const bool known = f->chain_cluster && f->chain_index <= index;
    u32 at = known ? f->chain_index : 0;
    u32 cluster = known ? f->chain_cluster : f->first;
    if (!cluster && allocate) cluster = start_chain(fs, f, err);
    for (; at < index; ++at) {
        u32 next;
        if (!valid_link(fs, cluster) || !fatfs_get_entry(fs, cluster, &next, err)) return 0;
        if (is_chain_end(fs, next)) {
            next = allocate ? allocate_cluster(fs, err) : 0;
            if (!next || !fatfs_set_entry(fs, cluster, next, err)) return 0;
        }
        cluster = next;
    }
    if (!valid_link(fs, cluster)) return 0;
    f->chain_index = index;
    f->chain_cluster = cluster;
    return cluster;
}

void fatfs_free_chain(fatfs_volume* fs, u32 cluster, int* err) {
    u32 next;
    for (; valid_link(fs, cluster) && fatfs_get_entry(fs, cluster, &next, err); cluster = next)
        fatfs_set_entry(fs, cluster, 0, err);
}

}  // namespace mv
