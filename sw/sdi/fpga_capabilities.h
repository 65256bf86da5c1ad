// What the loaded FPGA design says that it is and has.
#pragma once
#include "lib/util/types.h"

namespace mv {

u32 hw_fpga_num_inputs();  // on all banks together
u32 hw_fpga_num_scalers();
u32 hw_fpga_num_outputs();
u32 hw_fpga_num_data_ports();
u32 hw_fpga_num_encoders();

u32 hw_fpga_type_a(u32 fpga);
u32 hw_fpga_type_b(u32 fpga);
u32 hw_fpga_type_magic(u32 fpga);
bool fpga_type_check();  // whether each bank's design is one for this card; tells what it found

}  // namespace mv
