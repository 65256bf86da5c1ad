// Stands in for the control protocols with their stores of labels, tallies and names, and for the clocks that
// they set. Whoever builds a piece of them takes its names out of here.
#pragma once
#include "lib/util/types.h"

namespace mv {

constexpr void ltc_init() {}
constexpr void names_init() {}
constexpr void sntp_set_enabled(int /*on*/) {}
constexpr void global_timers_init() {}
constexpr void umd_store_init() {}
constexpr void vgpi_store_init() {}
constexpr void vgpi_store_clear() {}

}  // namespace mv
