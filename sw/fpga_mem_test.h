// An early test of the memory behind the first FPGA bank, which prints each access. Words go into a buffer
// that is committed as a block, and a block is read back word by word.
#pragma once
#include "lib/util/types.h"

namespace mv {

void fpga_mem_write_data(u32 value);
void fpga_mem_commit_block(u32 address);  // sleeps 1 ms
void fpga_mem_start_read(u32 address);
void fpga_mem_wait();  // before the first word
u32 fpga_mem_read_data();

void fpga_mem_block_test();
void fpga_mem_dq_toggle_test();
inline void fpga_dq_test_entry() { fpga_mem_dq_toggle_test(); }

}  // namespace mv
