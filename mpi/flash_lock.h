// The flash lock that both cores share. Held around each flash
// driver call and the loading of the FPGAs; not recursive.
#pragma once

namespace mv {

void mpi_flash_lock();  // waits as long as it takes
void mpi_flash_unlock();

}  // namespace mv
