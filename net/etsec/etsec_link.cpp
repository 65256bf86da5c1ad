// A port's PHY: its set-up, and the machine that follows its link, one register at a time.
#include "net/etsec/etsec_private.h"
#include "zyk/kprintf.h"

namespace mv::etsec {
namespace {

enum phy_register : u32 {
    CONTROL = 0,
    STATUS = 1,
    ID_HIGH = 2,
    ID_LOW = 3,
    ADVERTISED = 4,
    PARTNER = 5,
    GIGABIT_CONTROL = 9,
    GIGABIT_STATUS = 10,
    MARVELL_EXTENDED_CONTROL = 20,
    VENDOR_SHADOW = 28,
};
enum : u16 { CONTROL_RESET = 0x8000, CONTROL_NEGOTIATE = 0x0200, STATUS_LINK = 0x0004 };
constexpr u32 MARVELL_88E1111 = 0x01410CC0, SHADOWED_PHY = 0x002060B0, REVISION = 0xF;

// ---- What a PHY can do, as one word: the bits of ADVERTISED, and those of GIGABIT_CONTROL above them.

struct link_mode {
    u32 ability;
    u32 speed;
    bool full_duplex;
    const char* name;
};
// clang-format off
constexpr link_mode modes[] = {  // the best first
    {0x0200'0000, 1000, true,  "1000base-T FD"},
    {0x0100'0000, 1000, false, "1000base-T HD"},
    {0x0000'0100, 100,  true,  "100base-TX FD"},
    {0x0000'0080, 100,  false, "100base-TX HD"},
    {0x0000'0040, 10,   true,  "10base-T FD"},
    {0x0000'0020, 10,   false, "10base-T HD"},
};
// clang-format on
constexpr u16 TEN_MEGABIT = 0x0060;

u32 own_abilities(const etsec_softc* port) { return u32(port->gigabit_control) << 16 | port->advertised; }
u32 gigabit_abilities(u16 gigabit_status) { return u32(gigabit_status >> 2) << 16; }

void print_modes(u32 abilities) {
    for (const link_mode& mode : modes)
        if (abilities & mode.ability) kprintf(" %s", mode.name);
    putchar('\n');
}

link_mode best_mode(u32 abilities) {
    for (const link_mode& mode : modes)
        if (abilities & mode.ability) return mode;
    return {};
}

// ---- The set-up

struct phy_access {
    u32 unit, phy;
    u16 get(u32 reg) const { return etsec_mii_read(unit, phy, reg); }
    void set(u32 reg, u32 value) const { mii_write(unit, phy, reg, u16(value)); }
    u32 id() const {
        const u32 high = get(ID_HIGH);
        return high << 16 | get(ID_LOW);
    }
};

void refuse(etsec_softc* port, u32 id) {
    kprintf("etsec%u: unrecognized phy id 0%08x, interface unusable\n", port->unit, id);
    port->link_state = LINK_UNUSABLE;
}

void set_rgmii_delays(etsec_softc* port, phy_access phy) {
    constexpr u16 DELAYS = 0x0082;
    if ((port->config_phy_id & ~REVISION) != MARVELL_88E1111) return refuse(port, port->config_phy_id);
    const u16 before = phy.get(MARVELL_EXTENDED_CONTROL);
    phy.set(MARVELL_EXTENDED_CONTROL, before | DELAYS);
    kprintf("etsec%u: marvell 88e1111, register 20 updated from 0x%04x to 0x%04x\n", port->unit, before,
            before | DELAYS);
    phy.set(CONTROL, phy.get(CONTROL) | CONTROL_RESET);
    while (phy.get(CONTROL) & CONTROL_RESET) {
    }
    kprintf("etsec%u: marvell 88e1111, reset\n", port->unit);
}

// ---- The link

void ask(etsec_softc* port, phy_register reg, etsec_link_state next) {
    const auto done = [](mii_request* request, u32 events, u16 value) {
        link_event(request->port, events, value);
    };
    port->link_state = next;
    port->link_request = {nullptr, port, true, mii_address(port->phy, reg), 0, done};
    etsec_mii_submit(port_of(0), &port->link_request);
}

void bring_up(etsec_softc* port, u32 speed) {
    port->link_state = LINK_IDLE;
    if (!speed) return;
    mac_start(port, speed);
    ether_set_garp(port, true);
}

void status_read(etsec_softc* port, u16 status) {
    if (bool(status & STATUS_LINK) == port->link_up) {
        port->link_state = LINK_IDLE;
    } else if (port->link_up) {
        ether_set_garp(port, false);
        kprintf("etsec%u: status %04x: link loss detected\n", port->unit, status);
        port->link_state = LINK_STOPPING;
        mac_begin_stop(port);
    } else {
        kprintf("etsec%u: status %04x: link detected\n", port->unit, status);
        ask(port, PARTNER, LINK_READING_PARTNER);
    }
}

void partner_read(etsec_softc* port, u16 abilities) {
    port->partner_abilities = abilities;
    kprintf("etsec%u: link partner ability %04x", port->unit, abilities);
    print_modes(abilities);
    ask(port, GIGABIT_STATUS, LINK_READING_GIGABIT);
}

void gigabit_read(etsec_softc* port, u16 status) {
    port->gigabit_status = status;
    kprintf("etsec%u: 1000base-T status %04x", port->unit, status);
    print_modes(gigabit_abilities(status));
    const link_mode mode =
        best_mode(own_abilities(port) & (gigabit_abilities(status) | port->partner_abilities));
    kprintf("etsec%u: speed=%u duplex=%u\n", port->unit, mode.speed, mode.full_duplex);
    bring_up(port, mode.speed);
}

// For a PHY that tells the speed that it has settled on.
void speed_read(etsec_softc* port, u16 status) {
    constexpr u32 speeds[] = {10, 100, 1000, 1000};
    kprintf("etsec%u: status %04x: link speed %u detected\n", port->unit, status, speeds[status >> 14]);
    bring_up(port, speeds[status >> 14]);
}

void stopped(etsec_softc* port, u32 events) {
    const bool tx = (events & GTSC) || port->link_state == LINK_STOPPING_RX;
    const bool rx = (events & GRSC) || port->link_state == LINK_STOPPING_TX;
    if (tx && rx) mac_end_stop(port);
    port->link_state = tx && rx ? LINK_IDLE : tx ? LINK_STOPPING_RX : LINK_STOPPING_TX;
}

}  // namespace

void phy_init(etsec_softc* port, bool rgmii_delay) {
    const phy_access config_phy = {port->unit, port->config_phy}, phy = {port->unit, port->phy};
    port->config_phy_id = config_phy.id();
    port->phy_id = phy.id();
    if (rgmii_delay) set_rgmii_delays(port, config_phy);

    const u32 model = port->phy_id & ~REVISION;
    if (model == SHADOWED_PHY) {
        for (const u32 setting : {0x8801, 0xA413, 0xB4E0, 0xB8E3}) phy.set(VENDOR_SHADOW, setting);
    } else if (model != MARVELL_88E1111) {
        refuse(port, port->phy_id);
    }

    phy.set(ADVERTISED, phy.get(ADVERTISED) & ~TEN_MEGABIT);
    phy.set(CONTROL, phy.get(CONTROL) | CONTROL_NEGOTIATE);
    port->advertised = phy.get(ADVERTISED);
    port->gigabit_control = phy.get(GIGABIT_CONTROL);
    kprintf("etsec%u: advertise", port->unit);
    print_modes(own_abilities(port));
}

void link_event(etsec_softc* port, u32 events, u16 value_read) {
    const mutex_guard guard(&port->link_lock);
    const etsec_link_state state = port->link_state;
    if (!events) {
        if (state == LINK_IDLE) ask(port, STATUS, LINK_READING_STATUS);
    } else if (events & STOP_EVENTS) {
        if (state == LINK_STOPPING || state == LINK_STOPPING_RX || state == LINK_STOPPING_TX)
            stopped(port, events);
    } else if (state == LINK_READING_STATUS) {
        status_read(port, value_read);
    } else if (state == LINK_READING_PARTNER) {
        partner_read(port, value_read);
    } else if (state == LINK_READING_GIGABIT) {
        gigabit_read(port, value_read);
    } else if (state == LINK_READING_SPEED) {
        speed_read(port, value_read);
    }
}

}  // namespace mv::etsec
