#include "net/ether/ether.h"

#include <assert.h>

#include <cstring>

#include "lib/util/bytes.h"
#include "net/ether/arp.h"
#include "net/ifmgr.h"
#include "net/ip/ip.h"
#include "net/net_lock.h"
#include "net/netproc.h"
#include "net/netutil.h"
#include "zyk/kprintf.h"

namespace mv {

void ether_softc_init(ether_softc* port) {
    *port = {};
    mutex_init(&port->lock);
}

int ether_control(ether_softc* port, u32 request, void* argument) {
    return port->ops->control ? port->ops->control(port, request, argument) : -1;
}

bool ether_same_mac(const ether_softc* port, const u8* mac) {
    return !std::memcmp(port->hwaddr, mac, MAC_SIZE);
}

// ---- The address

static void announce(ether_softc* port) {
    if (!port->gratuitous_arp || !port->address_set) return;
    kprintf("@%p sending gratuitous arp\n", port);
    arp_request(port->address, port);
    arp_announce(port, BROADCAST_MAC, port->hwaddr, port->address);
}

void set_if_address(ether_softc* port, u32 address, u32 mask) {
    port->address = address;
    port->net_mask = class_mask(address);
    port->broadcast = address | ~port->net_mask;
    port->subnet_mask = mask;
    port->subnet_broadcast = address | ~mask;
    port->address_set = true;
    announce(port);
}

void ether_set_garp(ether_softc* port, bool on) {
    port->gratuitous_arp = on;
    announce(port);
}

// ---- Sending

static void add_header(const ether_softc* port, mbuf* m, const u8* destination, u16 type) {
    u8* const frame = m_prepend(m, ETHER_HEADER_SIZE);
    std::memcpy(frame + ETHER_DESTINATION, destination, MAC_SIZE);
    std::memcpy(frame + ETHER_SOURCE, port->hwaddr, MAC_SIZE);
    store_be16(frame + ETHER_TYPE, type);
}

void ether_send(ether_softc* port, mbuf* m, const u8* destination, u16 type) {
    add_header(port, m, destination, type);
    ether_tx_enqueue(port, m);
}

int ether_output(mbuf* m, const sockaddr_in* next_hop) {
    constexpr s32 MIN_PAYLOAD = 46;
    assert(m->mh_if && m->mh_if->if_softc);
    if (next_hop->family != FAMILY_IPV4) {
        puts(" ether_output: wrong sa family");
        m_freem(m);
        return NET_FAMILY_NOT_SUPPORTED;
    }
    u8 destination[MAC_SIZE];
    if (!arpresolve(m, next_hop->address, destination)) return 0;
    while (m->m_len < MIN_PAYLOAD) m->m_data[m->m_len++] = 0;
    ether_send(m->mh_if->if_softc, m, destination, ETHER_TYPE_IP);
    return 0;
}

int ether_loopback(mbuf* m) {
    ether_softc* const port = m->mh_if->if_softc;
    add_header(port, m, port->hwaddr, ETHER_TYPE_IP);
    ether_rx_enqueue(port, m);
    return 0;
}

int ether_tx_enqueue(ether_softc* port, mbuf* m) {
    {
        const mutex_guard guard(&port->lock);
        port->tx_queue.push(m);
    }
    port->ops->start(port);
    port->idle_ticks = 0;
    return 0;
}

mbuf* ether_tx_dequeue(ether_softc* port) {
    const mutex_guard guard(&port->lock);
    return port->tx_queue.pop();
}

// An empty frame to an address that no bridge passes on.
static void send_keep_alive(ether_softc* port) {
    constexpr u8 SLOW_PROTOCOLS[MAC_SIZE] = {0x01, 0x80, 0xC2, 0x00, 0x00, 0x02};
    constexpr u32 SIZE = 64;
    const net_guard guard;
    mbuf* const m = m_get_packet(SIZE);
    if (!m) return;
    std::memset(mtod(m), 0, SIZE);
    ether_send(port, m, SLOW_PROTOCOLS, 0);
}

void ether_driver_slowtimo(ether_softc* port) {
    if (port->ops->slowtick) port->ops->slowtick(port);
    ++port->idle_ticks;
    if (port->keep_alive_ticks && port->idle_ticks > port->keep_alive_ticks) send_keep_alive(port);
}

// ---- Receiving

constexpr u32 RX_QUEUE_LIMIT = 33, RX_PAUSE_AT = 29, RX_RESUME_AT = 7;  // frames that wait

static bool rx_enabled;

void ether_set_rx_enable(bool on) { rx_enabled = on; }

static void set_paused(ether_softc* port, bool pause) {
    if (!port->ops->rx_pause) {
        port->rx_paused = pause;
        return;
    }
    kprintf("@%p rx %s %u\n", port, pause ? "pause" : "resume", port->rx_queue.count());
    port->ops->rx_pause(port, pause);
}

static bool queue_received(ether_softc* port, mbuf* m) {
    const mutex_guard guard(&port->lock);
    if (port->rx_queue.count() >= RX_QUEUE_LIMIT) return false;
    if (port->rx_queue.count() >= RX_PAUSE_AT && !port->rx_paused) set_paused(port, true);
    port->rx_queue.push(m);
    return true;
}

void ether_rx_enqueue(ether_softc* port, mbuf* m) {
    m->m_flags |= M_PKTHDR;
    m->m_pktlen = u32(m->m_len);
    m->m_rcv_softc = port;
    m->mh_if = port->interface;
    if (!rx_enabled || !queue_received(port, m)) return m_freem(m);
    port->wakeup ? port->wakeup(port->wakeup_argument) : netproc_wakeup();
}

mbuf* ether_rx_dequeue(ether_softc* port) {
    const mutex_guard guard(&port->lock);
    mbuf* const m = port->rx_queue.pop();
    if (m && port->rx_paused && port->rx_queue.count() <= RX_RESUME_AT) set_paused(port, false);
    return m;
}

int ether_input(mbuf* m) {
    const u16 type = m->m_len >= s32(ETHER_HEADER_SIZE) ? load_be16(mtod(m) + ETHER_TYPE) : 0;
    m_adj(m, ETHER_HEADER_SIZE);
    if (type == ETHER_TYPE_IP)
        ip_input(m);
    else if (type == ETHER_TYPE_ARP)
        arp_input(m);
    else
        m_freem(m);
    return 0;
}

}  // namespace mv
