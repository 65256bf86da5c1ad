// The FPGA design of the factory's tests, in which many registers mean other things. A test loads it before
// the firmware looks at them, on a card without its video threads. It starts healthy; faults are put in here,
// or with `show` at the registers.
#pragma once
#include <cstdint>

namespace board {

void fpga_load_test_design();  // into all banks

struct MemoryFaults {
    uint64_t address_lines = 0;  // that stay low
    uint64_t word = 0;           // whose bits are stuck,
    uint64_t low = 0, high = 0;  // and which
};
struct TestDesignFaults {
    MemoryFaults memories[4];
    unsigned silent_interrupts = 0;  // a bit for each of the bank's three
};
TestDesignFaults& test_design_faults(unsigned bank);

}  // namespace board
