// FAT12, FAT16 and FAT32 volumes on a medium. Every call on a volume runs under the mutex of its mount point.
// An open file's record stays where it is until it is closed. Calls return 0 or a count, or less than 0; the
// reason, a net_error, goes to `err`, which may be null.
#pragma once
#include "lib/util/types.h"

namespace mv {

struct media;

// An open file or directory.
struct fatfs_file {
    u32 first;        // cluster; 0: an empty file, 0xFFFFFFFF: the fixed root directory of FAT12 and FAT16
    u32 size;         // in bytes
    u32 parent;       // first cluster of the directory with the file's entry; 0xFFFFFFFE: it has none
    u32 entry;        // index of that entry
    u32 chain_index;  // the last place looked up in the cluster chain
    u32 chain_cluster;
    u32 buffered_index;  // place in the chain of the cluster in `buffer`
    u32 buffer_state;    // bit 0: valid, bit 1: dirty
    bool changed;        // the directory entry is out of date
    fatfs_file* next_open;
    alignas(32) u8 buffer[0x8000];
};

enum fat_type : u32 { FAT12, FAT16, FAT32 };

struct fatfs_volume {
    struct media* media;
    u32 start;    // first sector on the medium
    u32 sectors;  // of the partition, or of the whole medium
    u32 ratio;    // medium sectors in one of the volume's
    fat_type type;
    u32 entry_width;  // in the allocation table, in units of 4 bits
    u32 BytsPerSec, SecPerClus, RsvdSecCnt, NumFATs, FATSz, RootEntCnt, RootDirSectors, TotSec, RootClus;
    u32 FirstRootDirSec, FirstDataSector, DataSec;
    u32 CountOfClusters;  // numbered from 2 on
    u32 free_info;        // FAT32: the sector that counts the free clusters; 0: none, or it says "unknown"
    u32 next_free;        // where the next search for a free cluster begins
    u32 allocated;        // how many were given out
    fatfs_file* open_files;
    char refusal[64];  // why it could not be mounted
    // A window of the allocation table.
    u32 cache_state;  // 0: empty, 1: as on the medium, 2: changed
    u32 cache_sector, cache_count;
    u8 cache_dirty[64];  // by sector
    alignas(32) u8 cache[0x8000];
    fatfs_file directory;  // the one that the current call works on
};

struct fatfs_dirent {
    char name[25];
    u32 size;
    u16 creation_time, creation_date, access_date;  // as stored
    u32 created, accessed;                          // seconds since 1970
};

// With `check` it prints what is wrong with the allocation table, which takes long.
int fatfs_mount(media* m, fatfs_volume* fs, int check, int* err);
int fatfs_format(media* m, int* err);  // while it is not mounted

// Paths begin in the root directory, without a '/'.
int fatfs_open(fatfs_volume* fs, fatfs_file* f, const char* path, int* err);
int fatfs_create(fatfs_volume* fs, fatfs_file* f, const char* path, int* err);  // or opens one with size 0
int fatfs_close(fatfs_volume* fs, fatfs_file* f, int* err);
int fatfs_mkdir(fatfs_volume* fs, const char* path, int* err);
int fatfs_remove(fatfs_volume* fs, const char* path, int* err);  // a file or an empty directory

// These return the bytes moved before the end or a failure.
int fatfs_read(fatfs_volume* fs, fatfs_file* f, u32 position, void* buffer, u32 count, int* err);
int fatfs_write(fatfs_volume* fs, fatfs_file* f, u32 position, const void* data, u32 count, int* err);

// Lists the files of the directory that the path names up to its last '/'. fatfs_readdir returns how far to
// move the position for the next entry; 0: the end.
int fatfs_opendir(fatfs_volume* fs, fatfs_file* dir, const char* path, int* err);
int fatfs_readdir(fatfs_volume* fs, fatfs_file* dir, u32 position, fatfs_dirent* entry, int* err);
int fatfs_closedir(fatfs_volume* fs, fatfs_file* dir, int* err);

}  // namespace mv
