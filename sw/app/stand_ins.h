// Stands in for what the firmware's core doesn't do yet. Whoever builds a piece of it
// takes its names out of here.
#pragma once
#include "lib/util/types.h"

namespace mv {

constexpr void oisr_init() {}
constexpr void oisr_enable() {}
constexpr void oisr_run(u32) {}

}  // namespace mv
