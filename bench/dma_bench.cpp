/*
 * Times two DMA transfers between memory and the FPGAs: a whole canvas, sent as a chain of one
 * descriptor per line, and a block of registers read in one go. Both start the FPGAs first, which
 * does nothing the second time.
 */
#include <benchmark/benchmark.h>

#include "bench/fpgas.h"
#include "bsp/dma.h"
#include "sw/tav_dma.h"

namespace mv {
namespace {

void display_frame_1920x1080_sent_by_descriptors(benchmark::State& state) {
    static u32 canvas[1080][1920];
    start_fpgas();
    for (auto _ : state) {
        for (u32 line = 0; line < 1080; ++line)
            dma0_add_desc(line, 0, canvas[line], line, 0, sizeof canvas[0]);
        // The chain has to be closed at descriptor 1079, the last line, before it is started.
        dma0_last_desc(1079, 0);
        dma0_start(0);
        if (!dma_wait(0)) state.SkipWithError("the transfer failed");
    }
    state.SetBytesProcessed(s64(state.iterations()) * sizeof canvas);
}
BENCHMARK(display_frame_1920x1080_sent_by_descriptors);

void block_of_143_registers_read(benchmark::State& state) {
    alignas(32) u64 block[143];
    start_fpgas();
    for (auto _ : state)
        if (!dma0_reg_read(block, hw_in_reg(0, 0x22E), sizeof block))
            state.SkipWithError("the transfer failed");
}
BENCHMARK(block_of_143_registers_read);

}  // namespace
}  // namespace mv
