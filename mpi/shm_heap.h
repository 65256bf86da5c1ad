// The pools of blocks behind mod_malloc and mod_free; for the code that sets up or attaches to the shared
// memory.
#pragma once
#include "mpi/mpi.h"
#include "mpi/shm.h"

namespace mv {

// Lays the pools one behind the other. False when a pool's lock is bound already, and then none is.
bool shm_heaps_init(const u32 (&blocks)[SHM_POOLS], u8* first_block);
void shm_heaps_format();  // writes the header of every block

}  // namespace mv
