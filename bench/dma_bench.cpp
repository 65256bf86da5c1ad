#include <benchmark/benchmark.h>

#include <utility>

#include "board/host/card_folder.h"
#include "bsp/dma.h"
#include "bsp/spartan.h"
#include "sw/cardinfo.h"
#include "sw/sdi/pci_drivers.h"
#include "sw/tav_dma.h"
#include "tests/support/card_slot.h"
#include "zyk/kernel.h"

namespace mv {
namespace {

void start_fpgas() {
    if (static bool started; std::exchange(started, true)) return;
    boot_envp = board::card_low_copy(board::card_environment(board::card_options()));
    board_identity_init();
    static space_t local_bus{"lbc", 0xE0100000, 0x07F00000};
    space_init(&local_bus);
    spartan_map(&local_bus);
    scan_pci();
    PCI::tag_t tag;
    for (u32 n = 0; pci_find_device(&tag, 0x0004, 0x1172, n) == 0; ++n) fpga_pci_attach(tag);
    dma_init({11, 6, 11, 11});
}

void display_frame_1920x1080_sent_by_descriptors(benchmark::State& state) {
    static u32 canvas[1080][1920];
    start_fpgas();
    for (auto _ : state) {
        for (u32 line = 0; line < 1080; ++line)
            dma0_add_desc(line, 0, canvas[line], line, 0, sizeof canvas[0]);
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
