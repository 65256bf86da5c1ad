// The flash driver of the file store: one region near the end of the boot flash, by byte offset. Any thread
// may call it after sf2_init. Failures are printed.
#pragma once
#include "lib/util/types.h"

namespace mv {

constexpr u32 SF2_BLOCK_SIZE = 0x80000;  // what the store erases at a time

// The region begins `base_offset` below the end of the flash, at one of its erase blocks.
void sf2_init(u32 total_size, u32 erase_block_size, u32 unused_size, u32 base_offset);
void sf2_release();
void sf2_format();  // erases it all, in steps of erase_block_size
void sf2_geometry(u32* size, u32* block_size);
bool sf2_program(u32 offset, const void* source, u32 length);  // false: not all of it went in
void sf2_read(u32 offset, void* destination, u32 size);

// These take any offset in the block. On this flash an erase is over when its start returns.
void sf2_erase(u32 offset);
void sf2_erase_start(u32 offset);
int sf2_erase_done();  // 0: it still runs
void sf2_erase_suspend(u32 offset);
void sf2_erase_resume(u32 offset);

}  // namespace mv
