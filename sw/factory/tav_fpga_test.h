// The factory's tests of the card, for FPGAs that hold the test design. They block their thread and report on
// the console only. init_fpga_test takes the card over for good, and nothing in the runtime calls it; without
// it the tests know of no port, interlink or interrupt.
#pragma once
#include "lib/util/types.h"

namespace mv {

constexpr u32 FPGA_TEST_ROUNDS = 1'000'000;
constexpr u32 FPGA_TEST_MEMORY_K = 0x200000;  // the size of each memory
constexpr u32 FPGA_TEST_SDI_PORTS = 18;       // of a bank, on the rear panel

void init_fpga_test();  // panics on a card that it does not know, and when the FPGAs differ
void fpga_test_irq_handler(void*);

// All tests in turn; the operator is asked for the SDI signals.
void fpga_test_automated(u32 rounds = FPGA_TEST_ROUNDS, u32 memory_k = FPGA_TEST_MEMORY_K);

// ---- The FPGAs
void fpga_test_interrupts();
void fpga_test_pcie(u32 rounds = FPGA_TEST_ROUNDS);
void fpga_test_interlinks(u32 rounds = FPGA_TEST_ROUNDS);
void fpga_test_memory(u32 memory_k = FPGA_TEST_MEMORY_K);

// ---- Data ports. `port` is 8 × bank + the pair within that bank, `side` is 0 for A and 1 for B.
void fpga_test_xge();  // takes more than ten minutes
void fpga_test_line_loopback(u32 port, u32 side, u32 enable);
void fpga_test_xge_port_status(u32 port, u32 side);
void fpga_test_set_retimer_rate(u32 mode, u32 rate_select, u32 receive_side, u32 count);

// ---- Video
enum : u32 { SDI_IN_SD, SDI_IN_HD, SDI_IN_3G };  // and two faster rates
enum : u32 { SDI_OUT_HD, SDI_OUT_3G };           // likewise
enum : u32 { SDI_OUT_60, SDI_OUT_59_94, SDI_OUT_50 };
// At most 20 of a bank, and once the set-up has run no more than it has; names the others. Takes two minutes.
void fpga_test_sdi_inputs(u32 rate, u32 ports_per_bank);
// Patterns: 0 colour bars, 1 checkfield, 2 PLL, 3 equalizer.
void fpga_test_set_sdi_output(u32 video_rate, u32 frame_rate, u32 pattern);
void fpga_test_setup_raster(u32 bank, u32 index);  // 0: 2160p60, 1: 2160p30, 2: 1080p60

}  // namespace mv
