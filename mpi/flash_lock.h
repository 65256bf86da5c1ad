// The flash locks that both cores share. The flash lock is held around each flash driver call and the loading
// of the FPGAs, the big one while images are read or a converter is upgraded. Neither is recursive.
#pragma once
#include "lib/util/lock_scope.h"

namespace mv {

void mpi_flash_lock();  // waits as long as it takes
void mpi_flash_unlock();
using mpi_flash_guard = LockScope<mpi_flash_lock, mpi_flash_unlock>;

void mpi_flash_big_lock();
void mpi_flash_big_unlock_delayed();  // 5 s later

}  // namespace mv
