// Stands in for the scalers, which the card doesn't use yet. Whoever builds them deletes this.
#pragma once
#include "lib/util/types.h"

namespace mv {

constexpr int scaler_container_init() { return 0; }  // else it failed

// For the inputs' interrupts. Those of sw/sources/input_scaler.h and lib/scale/uc_scaler.h need the
// container.
static constexpr void input_counters_clear() {}
static constexpr void ivisr_scaler_work(u32 /*input*/, u32 /*page*/) {}
static constexpr void uc_scaler_isr(u32 /*bank*/) {}

}  // namespace mv
