// The FPGAs and their DMA, started once for all benchmarks.
#pragma once
#include <utility>

#include "board/host/card_folder.h"
#include "bsp/spartan.h"
#include "sw/cardinfo.h"
#include "sw/sdi/fpga/pci_drivers.h"
#include "sw/tav_dma.h"
#include "tests/support/storage/card_slot.h"
#include "zyk/kernel.h"

namespace mv {

inline void start_fpgas() {
    // Each benchmark may call this; exchange returns true from the second call on, so the bus and
    // the DMA are set up once.
    if (static bool started; std::exchange(started, true)) return;
    boot_envp = board::card_low_copy(board::card_environment(board::card_options()));
    board_identity_init();
    static space_t local_bus{"lbc", 0xE0100000, 0x07F00000};
    space_init(&local_bus);
    spartan_map(&local_bus);
    scan_pci();
    PCI::tag_t tag;
    // n picks the n-th device with these ids. The loop ends when the search returns nonzero, so
    // any number of them is attached.
    for (u32 n = 0; pci_find_device(&tag, 0x0004, 0x1172, n) == 0; ++n) fpga_pci_attach(tag);
    dma_init({11, 6, 11, 11});
}

}  // namespace mv
