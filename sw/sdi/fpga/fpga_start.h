// Brings the FPGAs up: the Spartan first, which holds the lines to the others, then the video FPGAs and all
// that is on the PCI bus. Once each, from the thread "init"; what the card can't run without is an assertion.
#pragma once
#include "lib/util/types.h"

namespace mv {

s32 fpga_spartan_init();  // 0
s32 fpga_init();          // as fpga_load: after a failed load the links still decide

u32 fpga_switch_port(u32 fpga);  // where it hangs on the PCI Express switch
u32 fpga_ddr3_check();           // names the memories that did not come up; returns the number of banks

}  // namespace mv
