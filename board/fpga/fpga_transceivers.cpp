// Which transceiver carries which port: the firmware asks for one port after the other.
#include <algorithm>

#include "board/fpga/fpga_design.h"
#include "board/fpga/fpga_rules.h"

namespace board {

enum Kind : unsigned { DATA_PORT, INTERLINK, OUTPUT, INPUT };
enum : uint32_t { QUERY = 95, ANSWER = 223 };
constexpr unsigned TRANSCEIVERS = 36, PCI_EXPRESS = 18, NONE = 0xFF;

unsigned FpgaDesign::interlinks() const {
    const unsigned left = TRANSCEIVERS - 1 - data_ports - inputs;
    return banks < 2 ? 0 : std::min(scalers + encoders + 2, left);
}

// Receivers lie in a row around the one of PCI Express: data ports, inputs, interlinks. An output sends on
// the transceiver of the input with its number.
static unsigned transceiver(const FpgaDesign& d, unsigned kind, unsigned port) {
    struct Row {
        unsigned first, count;
    };
    const Row rows[] = {{0, d.data_ports},
                        {d.data_ports + d.inputs, d.interlinks()},
                        {d.data_ports, d.outputs},
                        {d.data_ports, d.inputs}};
    if (kind > INPUT || port >= rows[kind].count) return NONE;
    const unsigned place = rows[kind].first + port;
    return place < PCI_EXPRESS ? place : place + 1;
}

static void answer(RuleRegisters& bank, uint32_t, uint64_t query) {
    const FpgaDesign& d = fpga_design();
    bank.show(ANSWER, transceiver(d, query >> 6 & 7, query & 63) | d.data_ports << 8 | d.interlinks() << 16 |
                          d.outputs << 24 | uint64_t(d.inputs) << 32);
}

void fpga_transceivers(RuleRegisters& bank) {
    bank.add({{QUERY, 0, answer}, {ANSWER, 0}});
    answer(bank, QUERY, 0);
}

}  // namespace board
