// The FPGA registers that need a value or a line only.
#include "board/fpga/fpga_rules.h"

#include "board/fpga/fpga_design.h"

namespace board {

static constexpr uint64_t text(const char (&t)[5]) {
    return uint64_t(uint8_t(t[0])) << 24 | uint8_t(t[1]) << 16 | uint8_t(t[2]) << 8 | uint8_t(t[3]);
}

constexpr uint64_t BUILD_DATE = 2025 | 3 << 12 | 14 << 18 | 9 << 24 | uint64_t(26) << 30 | uint64_t(53) << 36;

void fpga_identity(RuleRegisters& bank) {
    const FpgaDesign& design = fpga_design();
    bank.add({
        {9, design.inputs},
        {10, design.scalers},
        {11, design.outputs},
        {221, design.encoders},
        {222, design.data_ports},
        {227, BUILD_DATE},
        {228, text("lab1") << 32 | text("fpga")},  // server and builder
        {279, 0xFACE0105},                         // the type
    });
}

void fpga_health(RuleRegisters& bank) {
    constexpr uint64_t ALIGNED = 0xFFFFFFFF, VALID = 0x100;
    bank.add({
        {6, 0xF},                  // all four memories are up
        {12, VALID | (40 + 128)},  // degrees
        {16, ALIGNED},             // links between the banks: video,
        {17, ALIGNED},             // registers,
        {38, ALIGNED},             // transport streams,
        {225, ALIGNED},            // audio
        {15, 0},                   // no arbiter has overflowed
    });
    // The counters of the four memories: free cycles, then requests and transfers to write and to read.
    bank.add({{0x12, 250'000'000}, {0x13, 0}, {0x14, 0}, {0x15, 0}, {0x16, 0}}, 4, 5);
}

// Writing the sixth register of a data port clears what its first and second count.
static void clear_link_errors(RuleRegisters& bank, uint32_t index, uint64_t value) {
    if (!value) return;
    bank.show(index - 5, 0);
    bank.show(index - 4, 0);
}

void fpga_data_ports(RuleRegisters& bank) {
    constexpr unsigned MOST_DATA_PORTS = 12;
    bank.add(
        {
            {0x20000, 0},  // the link is up
            {0x20001, 0},  // its errors
            {0x20002, 0},
            {0x20006, 0, clear_link_errors},
            {0x20007, 0},  // errors of the stream that was asked for, and not busy
        },
        MOST_DATA_PORTS, 0x800);
    for (uint32_t rate = 0x200C7; rate <= 0x200D2; ++rate) bank.add({{rate, 0}}, MOST_DATA_PORTS, 0x800);
}

}  // namespace board
