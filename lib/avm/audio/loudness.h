// The loudness of an input's sound in LKFS, and whether it is silent or over by the levels of those faults.
// Each channel is a programme of its own. Only "aud_meter" calls: a bank measures one input at a time.
#pragma once
#include "lib/util/types.h"

namespace mv {

void avm_loudness_init();
void avm_loudness_poll(u32 input);
void avm_loudness_reset_energy(u32 input);  // no channel has a loudness

}  // namespace mv
