// Stands in for the services that the other core reaches over the link: none of their channels is open.
// Whoever builds one takes its names out of here.
#pragma once
#include "lib/util/types.h"

namespace mv {

constexpr void json_rpc_shm_init(int /*priority*/) {}
constexpr void prot_shm_init(int /*priority*/) {}
constexpr void thumb_shm_init(int /*priority*/) {}
constexpr void varid_client_init() {}
constexpr void rbt_shm_init() {}
constexpr void trap_shm_init() {}

constexpr u8 umd_reader_protocols[4] = {8, 8, 8, 8};  // none

}  // namespace mv
