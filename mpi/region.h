// Named regions: blocks of the shared pools that both cores find by name. A handle is the same number on both
// cores. What the other core wrote into the region table is never trusted: copies stay inside the pool area.
#pragma once
#include "lib/util/types.h"

namespace mv {

struct Mpi_mutex;

enum region_error : int {
    REGION_BAD_HANDLE = -1,  // or a length of 0, or no free entry
    REGION_TOO_SHORT = -2,   // or the offset lies outside
    REGION_NO_BLOCK = -4,
    REGION_NOT_OPENED = -5,
    REGION_NO_MEMORY = -6,
    REGION_NOT_UPDATED = -7,
    REGION_NO_BUFFER = -8,
    REGION_NOT_LISTED = -9,
};

// Finds or creates a region of at least `length` bytes and tells
// its length. Names count up to 31 characters and are stored cut.
int mpi_shm_open(const char* name, u32* length);
int mpi_shm_close(int handle);      // the last core to close it frees it
void* mpi_shm_get_mem(int handle);  // null unless this core has opened it

// Both return the bytes copied. The mutex is the one that both cores take for this region; a read with
// `check` is refused until the other core has written again.
int mpi_shm_send(int handle, const void* data, u32 length, Mpi_mutex* mutex);
int mpi_shm_get(int handle, void* buffer, u32 size, int check, Mpi_mutex* mutex);
bool mpi_shm_unread(int handle);  // the other core has not read yet what this one wrote

// At an offset of the caller's choice, under the pool-control lock or none.
int mpi_shm_send_offset(int handle, const void* data, u32 length, u32 offset);
int mpi_shm_send_offset_nolock(int handle, const void* data, u32 length, u32 offset);
int mpi_shm_get_offset(int handle, void* buffer, u32 size, int check, u32 offset);
int mpi_shm_get_offset_nolock(int handle, void* buffer, u32 size, int check, u32 offset);

}  // namespace mv
