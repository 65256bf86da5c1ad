// The serial links between the two FPGA banks: registers, scaled video, transport streams and audio. A card
// with one bank has none.
#pragma once
#include "lib/util/types.h"

namespace mv {

void hw_check_interlinks();  // aligns them all and switches them on; takes a while
u32 hw_num_interlink_channels();

void hw_interlink_reset_pulse(u32 bank);
void hw_interlink_rx_reset();
void hw_interlink_pulse();

}  // namespace mv
