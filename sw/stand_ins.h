// Stands in for what the firmware's core and the hardware layer don't do yet. Whoever builds a piece of it
// takes its names out of here.
#pragma once
#include "lib/util/types.h"

namespace mv {

constexpr void oisr_init() {}
constexpr void oisr_enable() {}
struct SourceManager {
    static void init() {}
};
constexpr void vidcfg_init(u32 /*inputs*/) {}

// ---- The hardware layer
constexpr void tav_reference_init() {}

}  // namespace mv
