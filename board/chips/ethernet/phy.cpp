/*
 * Answers the management registers of the four PHYs from a few fields and from the list of earlier
 * writes, so tests can change a PHY or its cable at any time and the next read shows it.
 */
#include "board/chips/ethernet/phy.h"

namespace board {

enum : unsigned {
    CONTROL,
    STATUS,
    ID_HIGH,
    ID_LOW,
    ADVERTISED,
    PARTNER,
    GIGABIT_CONTROL = 9,
    GIGABIT_STATUS
};
constexpr uint16_t SELF_CLEARING = 0x8200;  // of CONTROL: reset, and negotiate anew
constexpr uint16_t ABILITIES = 0x7949, NEGOTIATED = 0x0020, LINK = 0x0004;  // of STATUS

uint16_t Phy::read(unsigned reg) const {
    const auto kept = [&](uint16_t value) {
        // Runs through all writes, so the latest one to the register wins; without any, the given
        // default stands.
        for (const auto& [to, what] : written)
            if (to == reg) value = what;
        return value;
    };
    switch (reg) {
        case CONTROL:
            // A reset is over at once: after writing 0x9140 the register reads 0x1140.
            return kept(0x1140) & ~SELF_CLEARING;
        case STATUS:
            return link ? ABILITIES | NEGOTIATED | LINK : ABILITIES;
        case ID_HIGH:
            return uint16_t(id >> 16);
        case ID_LOW:
            return uint16_t(id);
        case ADVERTISED:
            return kept(0x01E1);
        case PARTNER:
            return partner;
        case GIGABIT_CONTROL:
            return kept(0x0300);
        case GIGABIT_STATUS:
            return gigabit_partner;
        default:
            return kept(0);
    }
}

// The partner's two abilities lie two bits above our own: 0x0C00 shifted gives 0x0300, which meets
// the default 0x0300. If the firmware clears these bits, the result is false.
bool Phy::gigabit() const { return read(GIGABIT_CONTROL) & gigabit_partner >> 2 & 0x0300; }

Phy& phy(unsigned address) {
    static Phy* phys = new Phy[ETHERNET_PORTS];
    return phys[address];
}

}  // namespace board
