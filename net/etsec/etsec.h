// The driver of the processor's four Ethernet controllers (eTSEC) and their PHYs. Once attached, a port is
// driven through its ether_ops and by three interrupt threads; its link comes up with the slow ticks. Ports
// count in the order of their attachment, and the first one's management interface serves all PHYs.
#pragma once
#include "net/ether/ether.h"

namespace mv {

struct etsec_softc;

// A read or a write of a PHY's register. It is its submitter's again when `done` is called.
struct mii_request {
    mii_request* next;
    etsec_softc* port;
    bool read;
    u16 address;  // the PHY's << 8 | the register
    u16 value;    // to be written
    void (*done)(mii_request* request, u32 events, u16 value_read);
};

// Buffer descriptors, which the controller reads and writes in place, and the buffers that they stand for.
template <u32 N>
struct etsec_ring {
    static constexpr u32 SIZE = N;
    alignas(8) u8 descriptors[N][8];
    mbuf* buffers[N];
    u32 put, done;  // buffers given to the controller and taken back; they count on past N
    kmutex_t lock;
};

enum etsec_link_state : u32 {
    LINK_IDLE,
    LINK_READING_STATUS,
    LINK_STOPPING,
    LINK_STOPPING_RX,  // the transmitter has stopped
    LINK_STOPPING_TX,
    LINK_READING_SPEED,
    LINK_READING_PARTNER,
    LINK_READING_GIGABIT,
    LINK_UNUSABLE,
};

struct etsec_softc : ether_softc {
    u32 unit;
    u32 registers;
    int vectors[3];      // transmit, receive, error
    u32 interrupt_mask;  // what IMASK holds
    etsec_ring<32> tx;
    etsec_ring<64> rx;

    u32 phy, config_phy;  // addresses: of the one that carries the link, and of the one that sets the delays
    u32 phy_id, config_phy_id;
    kmutex_t link_lock;  // taken before the rings' locks
    etsec_link_state link_state;
    bool link_up;
    u16 advertised, gigabit_control, partner_abilities, gigabit_status;  // as read from the PHY
    mii_request link_request;

    kmutex_t mii_lock;       // the first port's only
    mii_request* mii_queue;  // its head is under way
};

// Attaches a controller with the MAC that the boot environment has for it. Null: there is none.
etsec_softc* etsec_setup(u32 unit, int interrupt_priority);
// A negative `phy` is the port's number, a negative `config_phy` is `phy`. Null: four are attached.
etsec_softc* etsec_attach(u32 registers, const int (&sources)[3], int interrupt_priority, const u8* mac,
                          bool rgmii_delay, int phy, int config_phy);

void etsec_start(ether_softc* port);
void etsec_slowtick(ether_softc* port);
void etsec_rx_pause(ether_softc* port, bool pause);

void etsec_mii_submit(etsec_softc* first_port, mii_request* request);
u16 etsec_mii_read(u32 unit, u32 phy, u32 reg);  // waits for it

}  // namespace mv
