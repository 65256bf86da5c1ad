// The status of every input, taken once at the start of each of the renderer's passes, so that all objects
// and data drivers of a pass see the same. They are built with all displays' locks held, and read with one.
#pragma once
#include "libvisin/input_status.h"

namespace mv {

void prot_umd_input_states_build();
// From 0. Null for an input that the card lacks.
const input_status_t* umd_input_state(u32 input);

}  // namespace mv
