// The processor's DMA controller: four channels that move blocks between memory and the FPGAs. Memory gets
// every byte as it is; a register's value is a 64-bit number in memory, as the processor would have read it.
#pragma once
#include "board/processor/device.h"

namespace board {

Device& dma();
void dma_start_chain();  // the one that channel 0 has ready: an FPGA starts it

void dma_fail_next_transfer(unsigned channel);  // for tests: it moves nothing and ends with an error

}  // namespace board
