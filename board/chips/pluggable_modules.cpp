#include "board/chips/pluggable_modules.h"

#include <bit>
#include <cstring>

#include "board/fpga/fpga_design.h"

namespace board {

constexpr unsigned CAGES = 32;

static void insert_fibre(PluggableModule& m) {
    m.present = true;
    m.a0.bytes[0] = 3;  // SFP
    m.a0.bytes[2] = 7;  // LC connector
    std::memcpy(m.a0.bytes + 20, "MULTIVIEWER     ", 16);
    std::memcpy(m.a0.bytes + 40, "SFP-10G-SR      ", 16);
    m.a2.bytes[96] = 35;          // degrees
    m.a2.bytes[98] = 33000 >> 8;  // supply in 0.1 mV
    m.a2.bytes[99] = 33000 & 0xFF;
    m.a2.bytes[104] = 5000 >> 8;  // received power in 0.1 uW
    m.a2.bytes[105] = 5000 & 0xFF;
}

PluggableModule& pluggable_module(unsigned cage) {
    static auto* const modules = [] {
        auto* m = new PluggableModule[CAGES];
        for (unsigned c = 0; c < fpga_design().data_ports; ++c) insert_fibre(m[c]);
        return m;
    }();
    return modules[cage % CAGES];
}

// Each of a word's fields selects a part of the cages: the bank, one pair of four, and one of its two sides
// in the lower or the upper half of the bank.
I2cSlave* pluggable_module_slave(uint32_t select, uint8_t address) {
    const unsigned bank = select >> 8 & 1, pairs = ~select >> 4 & 15, sides = select & 15;
    if (!std::has_single_bit(pairs) || !std::has_single_bit(sides)) return nullptr;
    const unsigned pair = std::countr_zero(pairs), side = std::countr_zero(sides);
    PluggableModule& m = pluggable_module(bank << 4 | (side >> 1) << 3 | pair << 1 | (side & 1));
    if (!m.present) return nullptr;
    return address == 0xA0 ? &m.a0 : address == 0xA2 ? &m.a2 : address == 0xA8 ? &m.a8 : nullptr;
}

}  // namespace board
