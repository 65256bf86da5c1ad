// The boot flash, by byte offset: the device itself and descriptors on it. Each call to the device takes the
// lock that the other core shares (mpi/flash_lock.h): don't hold it.
#pragma once
#include "lib/util/types.h"

namespace mv {

// ---- The device. Without one, all return 0.
void flash_init(u32 base, u32 size);  // finds the driver
u32 flash_size();
u32 flash_block_start(u32 offset);  // the erase block that holds the offset
u32 flash_block_size(u32 offset);
u32 flash_region_start(u32 offset);  // the region that can be programmed in one go
u32 flash_region_size(u32 offset);
// These return less than 0 when the chips report an error.
int flash_unlock_block(u32 block_start);
int flash_erase_block(u32 block_start);
int flash_program(u32 offset, const void* data, u32 n);  // only clears bits
int flash_program_byte(u32 offset, u8 value);
int flash_lock_block(u32 block_start);
int flash_block_locked(u32 offset);      // -1 without a device
const u8* flash_map(u32 offset, u32 n);  // where n bytes can be read
int flash_unmap(const void* address, u32 n);

// ---- Descriptors: a position on the whole flash. Calls return -1 for one that is not open.
constexpr int MAX_BF_FILE = 4;
void bf_init();
int bf_open(const char* name, int flags = 0);  // any name; -1 when all are in use
int bf_close(int d);
int bf_seek(int d, u32 position);
int bf_tell(int d);
int bf_size(int d);
int bf_read(int d, void* buffer, u32 n);
int bf_blank(int d, u32 n);                    // 1: all 0xFF
int bf_write(int d, const void* data, u32 n);  // without erasing
int bf_erase(int d, u32 n);                    // only blocks that begin inside the n bytes
int bf_erase_at(int d, u32 n, u32 offset);
int bf_write_at(int d, const void* data, u32 n, u32 offset);
// These erase each block before they write to its start.
int bf_update(int d, const void* data, u32 n, u32 offset, u32 block_size);
int bf_update_128k(int d, const void* data, u32 n, u32 offset);

}  // namespace mv
