// The entries of a directory, found by name or one after the other.
#pragma once
#include "fs/fat/names.h"
#include "fs/fat/volume.h"
#include "lib/util/bytes.h"

namespace mv {

constexpr u32 MOST_ENTRIES = 65536;  // a damaged directory may never end

void fatfs_attach(fatfs_file* f, u32 first, u32 size, u32 parent, u32 entry);
void fatfs_attach_directory(fatfs_file* dir, u32 first);
u32 fatfs_root(const fatfs_volume* fs);  // first cluster of the root directory

int fatfs_read_entry(fatfs_volume* fs, fatfs_file* dir, u32 index, directory_entry* e, int* err);
int fatfs_write_entry(fatfs_volume* fs, fatfs_file* dir, u32 index, const directory_entry& e, int* err);
directory_entry new_entry(u8 attribute, u32 cluster);  // without a name
// 0: none. What is no cluster's number becomes 1, where every chain ends.
u32 entry_cluster(const fatfs_volume* fs, const directory_entry& e);
void set_entry_cluster(directory_entry* e, u32 cluster);
void set_entry_created(directory_entry* e);  // now
inline u32 entry_size(const directory_entry& e) { return load_le32(e.bytes + 28); }
inline void set_entry_size(directory_entry* e, u32 size) { store_le32(e->bytes + 28, size); }

// Goes from one file or directory to the next.
struct directory_cursor {
    u32 index = 0;  // of the entry to read next
    directory_entry entry;
    long_name full;
    int error = 0;

    bool next(fatfs_volume* fs, fatfs_file* dir);
};

// Makes `dir` the directory that holds the path's last component and returns that component, or null.
const char* fatfs_walk_path(fatfs_volume* fs, fatfs_file* dir, const char* path, int* err);
// Both return the index of the name's 8.3 entry, or -1. After a -2 the new entry may be there all the same.
int fatfs_dir_find(fatfs_volume* fs, fatfs_file* dir, const char* name, directory_entry* e, int* err);
int fatfs_dir_add(fatfs_volume* fs, fatfs_file* dir, const char* name, directory_entry* e, u8 attribute,
                  u32 cluster, int* err);
int fatfs_dir_delete(fatfs_volume* fs, fatfs_file* dir, u32 index, int* err);

}  // namespace mv
