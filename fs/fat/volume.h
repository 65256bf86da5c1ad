// What the parts of the FAT code share: sectors, the allocation table, a file's cluster buffer and directory
// entries. A failed read or write of the table stops what needs it, so nothing is built on unread data.
#pragma once
#include "fs/fat/fatfs.h"
#include "net/netutil.h"

namespace mv {

constexpr u32 FATFS_DMA_ALIGNMENT = 32;
constexpr u32 LARGEST_CLUSTER = 0x8000;  // bytes; also that of a window of the allocation table

inline bool dma_aligned(const void* buffer) {
    return reinterpret_cast<uintptr_t>(buffer) % FATFS_DMA_ALIGNMENT == 0;
}
inline int fail(int* err, net_error why) {
    if (err) *err = why;
    return -1;
}

// ---- Sectors of the medium and of the volume; all return the sectors moved.
int fatfs_media_read(media* m, u64 sector, void* buffer, u32 count, int* err);
int fatfs_media_write(media* m, u64 sector, const void* data, u32 count, int* err);
int sector_read(fatfs_volume* fs, u32 sector, void* buffer, u32 count, int* err);
int sector_write(fatfs_volume* fs, u32 sector, const void* data, u32 count, int* err);

// ---- The allocation table
constexpr u32 NOT_CACHED = 0xFFFFFFFF;
inline bool valid_link(const fatfs_volume* fs, u32 cluster) {
    return cluster >= 2 && cluster < fs->CountOfClusters + 2;
}
bool is_chain_end(const fatfs_volume* fs, u32 value);
// The byte offset of the cluster's entry in the cache, or NOT_CACHED when it could not be read.
u32 validate_fat_cache(fatfs_volume* fs, u32 cluster, int* err);
bool fatfs_get_entry(fatfs_volume* fs, u32 cluster, u32* value, int* err);
// Returns the value, or 0 when nothing was set.
u32 fatfs_set_entry(fatfs_volume* fs, u32 cluster, u32 value, int* err);
int fatfs_flush_table(fatfs_volume* fs, int* err);  // 0 or -2
void FATNumSecM(fatfs_volume* fs);

// The cluster at a place in the file's chain, or 0; `allocate` makes the chain as long as that takes.
u32 fatfs_cluster_of(fatfs_volume* fs, fatfs_file* f, u32 index, bool allocate, int* err);
void fatfs_free_chain(fatfs_volume* fs, u32 first, int* err);

// ---- Files and directories
constexpr u32 FIXED_ROOT = 0xFFFFFFFF;      // as a directory's first cluster
constexpr u32 NO_PARENT = 0xFFFFFFFE;       // of a directory, and of an open file that was removed
constexpr u32 DIRECTORY_SIZE = 0x0FFFFFFF;  // its end is found by its entries
// Writes a changed cluster buffer back: 0, -1 when its cluster is not in the chain, -2 when the write failed.
int fatfs_flush(fatfs_volume* fs, fatfs_file* f, int* err);

}  // namespace mv
