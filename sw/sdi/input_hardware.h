// The card-wide registers of the video inputs.
#pragma once
#include "lib/util/types.h"

namespace mv {

u32 hw_get_input_reg2_bit0(u32 input);  // the field of the current interrupt
u32 hw_get_input_reg5(u32 input);       // its status; 0 while it has no signal
void hw_pulse_input_reg1(u32 input);    // clears its count of RTP errors
void hw_reset_input_xcvr(u32 input);    // sleeps 20 us

}  // namespace mv
