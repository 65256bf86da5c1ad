// What moves between memory and the FPGAs by DMA: blocks of registers, frame memory, and the lines of the
// displays. Buffers may lie on a thread's stack; align them to 32 bytes, so that they share no cache line.
//     alignas(32) u64 registers[16];
//     if (!dma0_reg_read(registers, hw_out_reg(output, 0x100), sizeof registers)) return false;
#pragma once
#include "sw/fpga_reg_if.h"

namespace mv {

void dma_init(const int (&priorities)[4]);  // of the channels' interrupts

// ---- Blocks. Each call returns when the transfer has ended; false: it failed, and what arrived is worth
// nothing.
[[nodiscard]] bool dma0_reg_read(void* destination, hw_reg first, u32 byte_count);
bool dma0_reg_write(hw_reg first, const void* source, u32 byte_count);
[[nodiscard]] bool dma0_read(void* destination, u32 offset, u32 byte_count, u32 bank);  // frame memory

// Moves on by `step` until the address is a multiple of `alignment`: for buffers whose size is known at run
// time only.
void* dma_align(void* address, u32 step, u32 alignment);

// ---- Displays. An output has a list of descriptors, one for each run of pixels. Fill it from 0 on, mark the
// last one and start: the list is sent while the caller goes on. The pixels must stay until then.
constexpr u32 MAX_DMA_DESCS_PER_OUTPUT = 115200;
void dma0_add_desc(u32 desc_num, u32 output_num, const void* source, u32 line, u32 x, u32 byte_count);
void dma0_last_desc(u32 desc_num, u32 output_num);
void dma0_desc_gen(const void* source, u32 bytes_per_line, u32 height, u32 output_num);  // every line alike
void dma0_start(u32 output_num);  // does nothing unless descriptors were added since the last start

// Places where a build with other displays would have something to do.
constexpr void dma0_noop_a(u32 /*output*/) {}  // a wait for the output's pixels to have left
constexpr void dma0_noop_b() {}                // before and
constexpr void dma0_noop_c() {}                // after dma0_start
constexpr void dma0_noop_d(const void* /*commands*/, u32 /*count*/) {}  // window commands of either buffer
constexpr void dma0_noop_e(const void* /*commands*/, u32 /*count*/) {}

bool any_output_interlaced();

}  // namespace mv
