// Configures an FPGA from a file of the boot monitor, byte by byte through the CPLD. No boot needs it.
#pragma once

namespace tilo {

// 0: loaded. 1: the file or the FPGA refuses. -1: no file, or INIT does not follow. `name` is for messages.
int cpld_fpga_load(const char* name, const char* path);

}  // namespace tilo
