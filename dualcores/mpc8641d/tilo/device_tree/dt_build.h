// The older way to boot Linux, which no boot uses: the loader builds the board's whole device tree itself.
#pragma once
#include "dualcores/mpc8641d/tilo/memory_map.h"

namespace tilo {

int dt_build(mem_region* region, const mem_region* initrd);  // allocates the region
int load_linux_built_dt(const char* kernel, const char* rootfs);

}  // namespace tilo
