// Stands in for management by the other core: its two channels are not open.
// Whoever builds one takes its names out of here.
#pragma once
#include "lib/util/types.h"

namespace mv {

constexpr void varid_client_init() {}
constexpr void trap_shm_init() {}

}  // namespace mv
