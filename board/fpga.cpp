/*
 * Builds two identical PCI functions on the first call of fpga() and keeps them from then on.
 * Plain registers stand behind both memory windows. `bank` must be below fpga_banks(), as nothing
 * checks it.
 */
#include "board/fpga.h"

namespace board {

constexpr uint64_t REGISTERS_BYTES = 2 << 20, BUFFER_BYTES = uint64_t(2) << 30;

unsigned fpga_banks() { return 2; }

static PciFunction& make() {
    auto& function = *new PciFunction(0x1172, 0x0004, 0xFF0000);
    function.add_bar(0x10, PciFunction::MEMORY, REGISTERS_BYTES, plain_registers(REGISTERS_BYTES));
    function.add_bar(0x18, PciFunction::MEMORY_64 | PciFunction::PREFETCHABLE, BUFFER_BYTES,
                     plain_registers(BUFFER_BYTES));
    return function;
}

PciFunction& fpga(unsigned bank) {
    static PciFunction* const functions[] = {&make(), &make()};
    return *functions[bank];
}

}  // namespace board
