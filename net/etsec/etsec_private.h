// What the driver's source files share: the controller's registers and each other's calls.
#pragma once
#include "board/door.h"
#include "net/etsec/etsec.h"

namespace mv::etsec {

enum reg : u32 {
    IEVENT = 0x010,
    IMASK = 0x014,
    EDIS = 0x018,
    ECNTRL = 0x020,
    DMACTRL = 0x02C,
    TBIPA = 0x030,
    TCTRL = 0x100,
    TSTAT = 0x104,
    TQUEUE = 0x114,
    TBASE0 = 0x204,  // and seven more, 8 bytes apart
    RCTRL = 0x300,
    RSTAT = 0x304,
    RQUEUE = 0x314,
    MRBLR = 0x340,
    RBASE0 = 0x404,  // likewise
    MACCFG1 = 0x500,
    MACCFG2 = 0x504,
    MIIMCFG = 0x520,
    MIIMCOM = 0x524,
    MIIMADD = 0x528,
    MIIMCON = 0x52C,
    MIIMSTAT = 0x530,
    MACSTNADDR1 = 0x540,
    MACSTNADDR2 = 0x544,
    ATTR = 0xBF8,
};
enum : u32 {  // IEVENT and IMASK
    BSY = 0x20000000,
    GTSC = 0x02000000,
    TXB = 0x00200000,
    TXF = 0x00100000,
    RXB = 0x00008000,
    MMRD = 0x00000400,
    MMWR = 0x00000200,
    GRSC = 0x00000100,
    RXF = 0x00000080,
    TX_EVENTS = TXB | TXF,
    RX_EVENTS = RXB | RXF,
    MII_EVENTS = MMRD | MMWR,
    STOP_EVENTS = GTSC | GRSC,
    ALL_BITS = 0xFFFFFFFF,
};

inline u32 read(const etsec_softc* port, u32 reg) { return io_read32(port->registers + reg); }
inline void write(const etsec_softc* port, u32 reg, u32 value) { io_write32(port->registers + reg, value); }

// ---- etsec.cpp
etsec_softc* port_of(u32 unit);
u32 port_count();

// ---- etsec_mac.cpp
void enable_events(etsec_softc* port, u32 events, bool on);
void mac_reset(etsec_softc* port);
void mac_start(etsec_softc* port, u32 speed);  // the link is up from here on
void mac_begin_stop(etsec_softc* port);        // and down from here on; GTSC and GRSC follow
void mac_end_stop(etsec_softc* port);
void refill_if_up(etsec_softc* port);
void tx_interrupt(void* port);
void rx_interrupt(void* port);

// ---- etsec_mii.cpp
constexpr u16 mii_address(u32 phy, u32 reg) { return u16(phy << 8 | reg); }
void mii_write(u32 unit, u32 phy, u32 reg, u16 value);  // waits for it
void mii_interrupt(etsec_softc* port, u32 events);

// ---- etsec_link.cpp
void phy_init(etsec_softc* port, bool rgmii_delay);
void link_event(etsec_softc* port, u32 events, u16 value_read = 0);  // no events: the slow tick

}  // namespace mv::etsec
