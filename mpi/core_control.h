// The other core as hardware: whether it may run, and its reset lines.
#pragma once
#include "lib/util/types.h"

namespace mv {

u32 ecm_enable_core(u32 core);  // returns the register's value from before
void ecm_set_core_enable(u32 core, int disable);

// Both leave the other core held in reset.
void hreset_peer();
void sreset_peer();

}  // namespace mv
