// The start of the flash file store (fs/sffs/file_handler.h) and its thread "sffs", which reclaims space. It
// needs the settings, where one byte marks the region as formatted. The runtime leaves the store idle.
#pragma once
#include "lib/util/types.h"

namespace mv {

// Once. The first four are sf2_init's; without the mark the region is formatted. Returns as kthread_create.
int sffs_init(u32 total_size, u32 erase_block_size, u32 unused_size, u32 base_offset, int priority,
              u32 nv_id);
int sffs_init_128k(u32 total_size, u32 base_offset, int priority, u32 nv_id);
void sffs_format();  // every file is lost, open ones too
bool sffs_is_suspended();
void sffs_set_suspended(bool suspended);

}  // namespace mv
