#include "net/ip/ip.h"

#include <assert.h>

#include <cstring>

#include "net/ifmgr.h"
#include "net/ip/reassembly.h"
#include "net/ip/route.h"
#include "net/net_lock.h"
#include "net/netutil.h"
#include "net/tcp/tcp.h"
#include "net/udp.h"
#include "zyk/kprintf.h"

namespace mv {

constexpr u8 PLAIN_HEADER = 0x45;  // version 4, five words

void ip_init(ifnet* interface) {
    assert(interface);
    interface->if_address.ifa_ifp = interface;
}

// ---- Input

static bool is_sound(const u8* ip, u32 received) {
    if (received < IP_HEADER_SIZE) {
        puts("ip_input: too short to be an ip packet");
        return false;
    }
    const u32 header_length = ip_header_length(ip), total = load_be16(ip + IPH_LENGTH);
    if (header_length < IP_HEADER_SIZE || header_length > received) {
        puts("ip_input: too short, headers incomplete");
        return false;
    }
    if (const u16 error = u16(~in_cksum(ip, header_length))) {
        kprintf("ip_input: checksum failed: %04x\n", error);
        return false;
    }
    return total >= header_length && total <= received;
}

static bool is_for_us(const mbuf* m) {
    const Ifmgr& interfaces = Ifmgr::instance();
    const bool one_has_no_address = interfaces.Is_local_addr(0);
    if (one_has_no_address || (m->mh_if && m->mh_if->if_accept_all)) return true;
    const u32 to = ip_destination(mtod(m));
    return interfaces.Is_local_addr(to) || to == LOOPBACK_ADDRESS || to == BROADCAST_ADDRESS || !to ||
           interfaces.Is_net_broadcast(to) || interfaces.Is_subnet_broadcast(to);
}

// An answer to a broadcast address would go to every host.
static bool is_from_a_host(const u8* ip) {
    const Ifmgr& interfaces = Ifmgr::instance();
    const u32 from = ip_source(ip);
    return !is_multicast(from) && (!interfaces.Is_broadcast(from) || interfaces.Is_local_addr(from));
}

void ip_input(mbuf* m) {
    assert(m);
    const bool wanted = is_sound(mtod(m), u32(m->m_len)) && is_from_a_host(mtod(m)) && is_for_us(m);
    if (!wanted) return m_freem(m);
    m->m_pktlen = load_be16(mtod(m) + IPH_LENGTH);
    m->m_len = s32(m->m_pktlen);
    if (load_be16(mtod(m) + IPH_FRAGMENT) & (FRAGMENT_MORE | FRAGMENT_OFFSET)) m = ip_reassemble(m);
    if (!m) return;

    const u8 protocol = mtod(m)[IPH_PROTOCOL];
    const u32 header_length = ip_header_length(mtod(m));
    if (protocol == PROTOCOL_UDP)
        udp_input(m, header_length);
    else if (protocol == PROTOCOL_TCP && !m->m_next)
        tcp_input(m, header_length);
    else if (protocol == PROTOCOL_ICMP && !m->m_next)
        icmp_input(m, header_length);
    else
        m_freem(m);
}

void ip_stripoptions(mbuf* m) {
    const u32 options = ip_header_length(mtod(m)) - IP_HEADER_SIZE;
    std::memmove(mtod(m) + options, mtod(m), IP_HEADER_SIZE);
    m_adj(m, s32(options));
    m->m_pktlen -= options;
    u8* const ip = mtod(m);
    ip[IPH_VERSION] = PLAIN_HEADER;
    store_be16(ip + IPH_LENGTH, u16(load_be16(ip + IPH_LENGTH) - options));
}

// ---- Output

void ip_fill_header(mbuf* m, u8 protocol, u32 source, u32 destination) {
    u8* const ip = mtod(m);
    ip[IPH_SERVICE] = 0;
    store_be16(ip + IPH_LENGTH, u16(m->m_len));
    store_be16(ip + IPH_FRAGMENT, 0);
    ip[IPH_TTL] = DEFAULT_TIME_TO_LIVE;
    ip[IPH_PROTOCOL] = protocol;
    store_be32(ip + IPH_SOURCE, source);
    store_be32(ip + IPH_DESTINATION, destination);
}

static void complete_header(u8* ip, u32 default_source) {
    static u16 next_id;
    ip[IPH_VERSION] = PLAIN_HEADER;
    store_be16(ip + IPH_ID, next_id++);
    store_be16(ip + IPH_FRAGMENT, load_be16(ip + IPH_FRAGMENT) & FRAGMENT_FORBIDDEN);
    if (!ip_source(ip)) store_be32(ip + IPH_SOURCE, default_source);
    in_cksum_store(ip, IP_HEADER_SIZE, IPH_CHECKSUM);
}

static int unreachable(mbuf* m) {
    m_freem(m);
    return NET_UNREACHABLE;
}

static int send(mbuf* m, ifnet* interface, u32 next_hop) {
    if (!interface) return unreachable(m);
    m->mh_if = interface;
    complete_header(mtod(m), interface->if_softc->address);
    const sockaddr_in neighbour = socket_address(next_hop);
    return ether_output(m, &neighbour);
}

static int send_by_route(mbuf* m, u32 to, route* cache) {
    route once = {};
    if (!cache) cache = &once;
    cache->ro_dst = socket_address(to);
    if (Routemgr::instance().Lookup(cache) != ROUTE_OK) return unreachable(m);
    const rtentry* const found = cache->ro_rt;
    return send(m, found->rt_ifp, found->rt_gateway ? found->rt_gateway : to);
}

int ip_output(mbuf* m, route* cache) {
    net_lock_check(__FILE__, __LINE__);
    Ifmgr& interfaces = Ifmgr::instance();
    const u32 to = ip_destination(mtod(m));
    u32 unit;
    if (is_multicast(to)) return send(m, m->mh_if, to);
    if (is_loopback(to)) {
        complete_header(mtod(m), to);
        m->m_flags |= M_PKTHDR;
        ip_input(m);
        return 0;
    }
    if (!interfaces.Is_broadcast(to) && interfaces.Is_local_addr(to, &unit)) {
        complete_header(mtod(m), to);
        if (!m->mh_if) m->mh_if = interfaces.Get_ifnet(unit);
        return ether_loopback(m);
    }
    if (interfaces.Find_on_link(to, &unit)) return send(m, interfaces.Get_ifnet(unit), to);
    return send_by_route(m, to, cache);
}

}  // namespace mv
