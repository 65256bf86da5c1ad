// The Ethernet layer between the protocols and a port's driver: framing, and a queue in each direction. The
// driver fills and drains the queues from its interrupt threads; all else runs under the net lock.
#pragma once
#include "net/address.h"
#include "net/mbuf.h"
#include "zyk/kmutex.h"

namespace mv {

constexpr u32 MAC_SIZE = 6;
inline constexpr u8 BROADCAST_MAC[MAC_SIZE] = {0xFF, 0xFF, 0xFF, 0xFF, 0xFF, 0xFF};

enum : u32 { ETHER_DESTINATION = 0, ETHER_SOURCE = 6, ETHER_TYPE = 12 };
constexpr u32 ETHER_HEADER_SIZE = 14;
enum : u16 { ETHER_TYPE_IP = 0x0800, ETHER_TYPE_ARP = 0x0806 };

// What a driver does. All but the first may be null.
struct ether_ops {
    void (*start)(ether_softc* port);     // a packet is queued
    void (*slowtick)(ether_softc* port);  // every 1/2 s
    int (*control)(ether_softc* port, u32 request, void* argument);
    void (*rx_pause)(ether_softc* port, bool pause);  // keeps rx_paused; the port's lock is held
};

// A port. Its driver's state is derived from it.
struct ether_softc {
    kmutex_t lock;  // of the queues
    mbuf_queue tx_queue, rx_queue;
    bool rx_paused;
    const ether_ops* ops;
    ifnet* interface;
    void (*wakeup)(void* argument);  // a frame is queued; null: the network thread takes it
    void* wakeup_argument;

    u8 hwaddr[MAC_SIZE];
    u32 address;              // 0: none
    u32 net_mask, broadcast;  // of the address's class; the latter can be replaced
    u32 subnet_mask, subnet_broadcast;
    bool address_set;
    bool gratuitous_arp;  // while the link is up

    u32 keep_alive_ticks;  // so many slow ticks without a frame, and one is sent; 0: never
    u32 idle_ticks;
};

void ether_softc_init(ether_softc* port);
// Both announce the address once there is one and the link is up.
void set_if_address(ether_softc* port, u32 address, u32 mask);
void ether_set_garp(ether_softc* port, bool on);

// Datagrams, on the interface in their mh_if. These return 0 or a net_error.
int ether_output(mbuf* m, const sockaddr_in* next_hop);
int ether_loopback(mbuf* m);  // it comes back as if received
int ether_input(mbuf* m);     // a received frame

// Adds the header and queues the frame.
void ether_send(ether_softc* port, mbuf* m, const u8* destination, u16 type);
int ether_tx_enqueue(ether_softc* port, mbuf* m);
mbuf* ether_tx_dequeue(ether_softc* port);
void ether_rx_enqueue(ether_softc* port, mbuf* m);
mbuf* ether_rx_dequeue(ether_softc* port);
void ether_set_rx_enable(bool on);  // for all ports; off at first

void ether_driver_slowtimo(ether_softc* port);
int ether_control(ether_softc* port, u32 request, void* argument);  // -1: the driver has none
bool ether_same_mac(const ether_softc* port, const u8* mac);

// One line about a frame, unless it is ARP; the second form adds its interface and its IP addresses.
void ether_print(const char* label, const char* detail, const mbuf* frame);
void ether_print_if(const char* label, const char* detail, const mbuf* frame);

}  // namespace mv
