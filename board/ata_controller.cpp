/*
 * Makes the controller's PCI function at the first call, from a table of its six address windows,
 * each with plain registers of the window's size.
 */
#include "board/ata_controller.h"

namespace board {

struct Bar {
    unsigned reg;
    uint32_t kind;
    uint64_t size;
};
// clang-format off
static constexpr Bar bars[] = {
    {0x10, PciFunction::IO,      8},  // channel 0: command block
    {0x14, PciFunction::IO,      4},  //            control block
    {0x18, PciFunction::IO,      8},  // channel 1
    {0x1C, PciFunction::IO,      4},
    {0x20, PciFunction::IO,     16},  // bus master
    {0x24, PciFunction::MEMORY, 256},
};
// clang-format on

PciFunction& ata_controller() {
    // Made once and never freed, so the reference stays good until the process ends.
    static PciFunction* function;
    if (function) return *function;
    function = new PciFunction(0x1095, 0x0680, 0x010485);
    for (const Bar& bar : bars) function->add_bar(bar.reg, bar.kind, bar.size, plain_registers(bar.size));
    function->wire_interrupt(1, 12);
    return *function;
}

}  // namespace board
