// Where the FPGAs' registers and buffer memory are. The start-up fills this in; who only wants a register takes
// fpga_reg_if.h.
#pragma once
#include "bsp/pci/pci.h"
#include "zyk/memory/mm.h"

namespace mv {

using fpga_reg_t = u32;  // effective address of a register window; 0: none

namespace FPGA {
void map_space(u32 fpga, fpga_reg_t space);
void map_buffer(u32 fpga, u32 buffer);
void set_tag(u32 fpga, PCI::tag_t tag);
// What other bus masters call the windows: physical addresses.
mm_paddr_t get_page_local(u32 fpga, u32 page);  // of 4 KiB, in the buffer memory
mm_paddr_t get_reg_local(u32 fpga);
bool check_space(u32 fpga);  // prints the address; false: none
bool check_buffer(u32 fpga);
}  // namespace FPGA

}  // namespace mv
