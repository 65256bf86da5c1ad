#include "net/ether/arp.h"

#include <assert.h>

#include <cstring>
#include <utility>

#include "lib/util/bytes.h"
#include "net/ifmgr.h"
#include "net/net_lock.h"
#include "zyk/kprintf.h"

namespace mv {

// ---- The table

constexpr s32 OUTSTANDING_TICKS = 2, RESOLVED_TICKS = 1800;

static arpentry arptable[256];

static void release(arpentry* entry) {
    m_freem(entry->ae_m);
    *entry = {};
}

// A free entry, or the one that would be free first.
static arpentry* entry_to_reuse() {
    arpentry* oldest = arptable;
    for (arpentry& entry : arptable) {
        if (!entry.ae_timer) return &entry;
        if (!(entry.ae_flags & ARP_OUTSTANDING) && entry.ae_timer < oldest->ae_timer) oldest = &entry;
    }
    return oldest->ae_flags & ARP_OUTSTANDING ? nullptr : oldest;
}

arpentry* arp_lookup(u32 address, bool create) {
    arp_lock_check(__FILE__, __LINE__);
    for (arpentry& entry : arptable)
        if (entry.ae_timer && entry.ae_address == address) return &entry;
    arpentry* const entry = create ? entry_to_reuse() : nullptr;
    if (entry) *entry = {address, {}, 0, -1, nullptr};
    return entry;
}

int arp_delete(u32 address) {
    if (!address) return 0;
    const arp_guard guard;
    if (arpentry* const entry = arp_lookup(address, false)) release(entry);
    return 1;
}

void arp_timer() {
    const arp_guard guard;
    for (arpentry& entry : arptable)
        if (entry.ae_timer > 0 && --entry.ae_timer == 0) release(&entry);
}

// ---- Packets

enum : u32 {
    HARDWARE_TYPE = 0,
    PROTOCOL_TYPE = 2,
    HARDWARE_LENGTH = 4,
    PROTOCOL_LENGTH = 5,
    OPERATION = 6,
    SENDER_MAC = 8,
    SENDER = 14,
    TARGET_MAC = 18,
    TARGET = 24,
    PACKET_SIZE = 28,
};
constexpr u16 HARDWARE_ETHERNET = 1;
constexpr u8 ADDRESS_SIZE = 4;

static void fill_packet(u8* packet, arp_operation operation, const u8* sender_mac, u32 sender,
                        const u8* target_mac, u32 target) {
    store_be16(packet + HARDWARE_TYPE, HARDWARE_ETHERNET);
    store_be16(packet + PROTOCOL_TYPE, ETHER_TYPE_IP);
    packet[HARDWARE_LENGTH] = MAC_SIZE;
    packet[PROTOCOL_LENGTH] = ADDRESS_SIZE;
    store_be16(packet + OPERATION, operation);
    std::memcpy(packet + SENDER_MAC, sender_mac, MAC_SIZE);
    store_be32(packet + SENDER, sender);
    std::memcpy(packet + TARGET_MAC, target_mac, MAC_SIZE);
    store_be32(packet + TARGET, target);
}

void arp_output(ether_softc* port, const u8* destination, arp_operation operation, const u8* sender_mac,
                u32 sender, const u8* target_mac, u32 target) {
    mbuf* const m = m_get_packet(PACKET_SIZE);
    if (!m) return;
    fill_packet(mtod(m), operation, sender_mac, sender, target_mac, target);
    ether_send(port, m, destination, ETHER_TYPE_ARP);
}

void arp_request(u32 address, ether_softc* port) {
    constexpr u8 UNKNOWN[MAC_SIZE] = {};
    if (!port) port = Ifmgr::instance().Get_default();
    if (port) arp_output(port, BROADCAST_MAC, ARP_REQUEST, port->hwaddr, port->address, UNKNOWN, address);
}

void arp_announce(ether_softc* port, const u8* destination, const u8* target_mac, u32 target) {
    arp_output(port, destination, ARP_REPLY, port->hwaddr, port->address, target_mac, target);
}

// ---- Asking

enum resolution { KNOWN, NOT_KNOWN, TO_BE_ASKED };

// Whoever makes the card answer many silent neighbours must not get the whole pool for it.
static void park(arpentry* entry, mbuf* m) {
    constexpr u32 MOST_PARKED = 32;
    m_freem(std::exchange(entry->ae_m, nullptr));
    u32 parked = 0;
    for (const arpentry& other : arptable) parked += other.ae_m != nullptr;
    if (parked < MOST_PARKED)
        entry->ae_m = m;
    else
        m_freem(m);
}

static resolution look_up_or_park(mbuf* m, u32 address, u8* mac) {
    const arp_guard guard;
    arpentry* const entry = arp_lookup(address, true);
    if (!entry) {
        puts("arpresolve: no free table entries");
        m_freem(m);
        return NOT_KNOWN;
    }
    if (entry->ae_flags & ARP_RESOLVED) {
        std::memcpy(mac, entry->ae_mac, MAC_SIZE);
        return KNOWN;
    }
    park(entry, m);
    if (entry->ae_flags & ARP_OUTSTANDING) return NOT_KNOWN;
    entry->ae_flags = ARP_OUTSTANDING;
    entry->ae_timer = OUTSTANDING_TICKS;
    return TO_BE_ASKED;
}

bool arpresolve(mbuf* m, u32 next_hop, u8* mac) {
    ether_softc* const port = m->mh_if ? m->mh_if->if_softc : Ifmgr::instance().Get_default();
    if (next_hop == BROADCAST_ADDRESS || means_network(next_hop, port->address, port->subnet_mask)) {
        std::memcpy(mac, BROADCAST_MAC, MAC_SIZE);
        return true;
    }
    if (!next_hop) {
        m_freem(m);
        return false;
    }
    const resolution result = look_up_or_park(m, next_hop, mac);
    if (result == TO_BE_ASKED) arp_request(next_hop, port);
    return result == KNOWN;
}

// ---- Hearing

static bool is_sound(const u8* packet, u32 length) {
    if (length < SENDER_MAC || length < SENDER_MAC + 2u * (packet[HARDWARE_LENGTH] + packet[PROTOCOL_LENGTH]))
        return false;
    const u16 hardware = load_be16(packet + HARDWARE_TYPE);
    if (hardware != HARDWARE_ETHERNET || packet[HARDWARE_LENGTH] != MAC_SIZE) {
        kprintf("hardware type/length is wrong %u/%u\n", hardware, packet[HARDWARE_LENGTH]);
        return false;
    }
    if (load_be16(packet + PROTOCOL_TYPE) != ETHER_TYPE_IP || packet[PROTOCOL_LENGTH] != ADDRESS_SIZE) {
        puts("protocol type/length is wrong");
        return false;
    }
    return true;
}

// Returns the packet that has waited for this neighbour, if any.
static mbuf* learn(u32 address, const u8* mac, bool create) {
    const arp_guard guard;
    arpentry* const entry = arp_lookup(address, create);
    if (!entry) return nullptr;
    std::memcpy(entry->ae_mac, mac, MAC_SIZE);
    entry->ae_flags = ARP_RESOLVED;
    entry->ae_timer = RESOLVED_TICKS;
    return std::exchange(entry->ae_m, nullptr);
}

void arp_input(mbuf* m) {
    assert(m->mh_if && m->mh_if->if_softc);
    ether_softc* const port = m->mh_if->if_softc;
    u8* const packet = mtod(m);
    if (!is_sound(packet, u32(m->m_len))) return m_freem(m);

    const sockaddr_in sender = socket_address(load_be32(packet + SENDER));
    u8 sender_mac[MAC_SIZE];
    std::memcpy(sender_mac, packet + SENDER_MAC, MAC_SIZE);
    const bool for_us = load_be32(packet + TARGET) == port->address;
    mbuf* const waiting = learn(sender.address, sender_mac, for_us);

    if (for_us && load_be16(packet + OPERATION) == ARP_REQUEST) {
        fill_packet(packet, ARP_REPLY, port->hwaddr, port->address, sender_mac, sender.address);
        ether_send(port, m, sender_mac, ETHER_TYPE_ARP);
    } else {
        m_freem(m);
    }
    if (!waiting) return;
    waiting->mh_if = port->interface;
    ether_output(waiting, &sender);
}

}  // namespace mv
