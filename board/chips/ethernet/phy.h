// The four Ethernet PHYs, at the management addresses 0 to 3. Tests change what they are and what their cable
// leads to; at first none has a cable.
#pragma once
#include <cstdint>
#include <utility>
#include <vector>

namespace board {

constexpr unsigned ETHERNET_PORTS = 4;

struct Phy {
    uint32_t id = 0x01410CC2;
    bool link = false;
    uint16_t partner = 0x01E1, gigabit_partner = 0x0C00;  // registers 5 and 10
    std::vector<std::pair<unsigned, uint16_t>> written;   // register and value

    uint16_t read(unsigned reg) const;
    void write(unsigned reg, uint16_t value) { written.emplace_back(reg, value); }
    bool gigabit() const;  // whether both ends can
};
Phy& phy(unsigned address);

}  // namespace board
