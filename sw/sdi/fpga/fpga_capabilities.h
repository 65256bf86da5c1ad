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

// ---- When and from what the design of a bank was built
struct fpga_build_date {
    u32 date[3], time[3];  // in the order in which they are shown
};
u32 hw_get_fpga_build_word(u32 bank);
fpga_build_date hw_get_fpga_build_date(u32 bank);
u32 hw_get_fpga_version_lo(u32 bank);  // the builder, four characters
u32 hw_get_fpga_version_hi(u32 bank);  // the build server, likewise

}  // namespace mv
