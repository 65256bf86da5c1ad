// Temperatures in the FPGAs and on the board, in degrees Celsius. One thread reads the sensors; the others
// get what it stored last, 0 before that. An FPGA above 100 degrees stops the card.
#pragma once
#include "lib/util/types.h"

namespace mv {

void hw_update_fpga_temperature(u32 bank);
int hw_get_fpga_temperature(u32 bank);

void hw_read_temp_u63();  // next to the processor
void hw_read_temp_u88();  // top rear
void hw_read_temp_u40();  // middle rear
int hw_get_temp_u63();
int hw_get_temp_u88();
int hw_get_temp_u40();

}  // namespace mv
