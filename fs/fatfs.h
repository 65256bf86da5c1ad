// FAT volumes. Every call runs under the mutex of the volume's mount point.
#pragma once
#include "lib/util/types.h"

namespace mv {

// An open file or directory.
struct fatfs_file {
    u32 first;        // cluster; 0: an empty file, 0xFFFFFFFF: the fixed root directory of FAT12 and FAT16
    u32 size;         // in bytes
    u32 parent;       // first cluster of the directory with the file's entry
    u32 entry;        // index of that entry
    u32 chain_index;  // the last place looked up in the cluster chain
    u32 chain_cluster;
    u32 buffered_index;  // place in the chain of the cluster in `buffer`
    u32 buffer_state;    // bit 0: valid, bit 1: dirty
    alignas(32) u8 buffer[0x8000];
};

}  // namespace mv
