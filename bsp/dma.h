// The processor's DMA controller: four channels that move blocks between memory and the FPGAs. Who uses a
// channel holds its lock from the start of a transfer until dma_wait has told how it ended.
#pragma once
#include "lib/util/lock_scope.h"
#include "zyk/memory/mm.h"

namespace mv {

constexpr u32 DMA_CHANNELS = 4;

void dma_channel_init(u32 channel, int priority);  // of its interrupt
void dma_lock(u32 channel);
void dma_unlock(u32 channel);
using dma_guard = LockScope<dma_lock, dma_unlock, u32>;

// Both wait until the channel is free, start and return at once. Addresses are physical.
enum dma_mode : u32 {
    DMA_TO_BLOCK = 0x08000000,
    DMA_TO_ONE_REGISTER = 0x08032000,  // all of it goes to the destination's first 8 bytes
};
void dma_direct(u32 channel, mm_paddr_t source, mm_paddr_t destination, u32 byte_count,
                dma_mode mode = DMA_TO_BLOCK);
void dma_chain_start(u32 channel, mm_paddr_t first_descriptor, u32 fpga);  // the FPGA that sets the pace

// The word before an address, in a channel's registers and in descriptors: plain memory accesses.
constexpr u32 dma_attributes(mm_paddr_t address) { return 0x00040000 | (u32(address >> 32) & 0xF); }

bool dma_wait(u32 channel);  // for the end of the last transfer; false: it failed
u32 dma_status(u32 channel);

// The entry points that every DMA driver has; this one's panic.
[[noreturn]] void dmastart();
[[noreturn]] void dmawait();

}  // namespace mv
