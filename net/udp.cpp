/*
 * Keeps the attached endpoints in one linked list and gives each a bounded queue of received
 * packets. udp_input looks an endpoint up by port and address and queues the packet whole; the
 * receive calls take it off, read the sender from its headers and only then cut them away. Sending
 * fills in both headers in front of the payload and hands the packet to ip_output. The list and
 * the queues are shared with the stack and are worked on under the net lock, which the waiting
 * calls take only once their wait is over.
 */
#include "net/udp.h"

#include <cstring>

#include "lib/util/number.h"
#include "net/ifmgr.h"
#include "net/ip/ip.h"
#include "net/net_lock.h"
#include "net/netutil.h"
#include "zyk/kprintf.h"
#include "zyk/timebase.h"

namespace mv {

enum : u32 { SOURCE_PORT = 0, DESTINATION_PORT = 2, LENGTH = 4, CHECKSUM = 6, UDP_HEADER_SIZE = 8 };
constexpr u32 HEADERS = IP_HEADER_SIZE + UDP_HEADER_SIZE;
constexpr u32 QUEUE_BYTES = 16383, QUEUE_BUFFERS = 32;  // what an endpoint keeps at most

static udp_endpoint* endpoints;

// ---- Endpoints

void udp_init() { endpoints = nullptr; }

// What the record held before doesn't matter: udp_detach finds it in the list by its address
// alone, and frees its queue only if it was there. The net lock is taken a second time inside, so
// it has to nest.
int udp_attach(udp_endpoint* e) {
    const net_guard guard;
    udp_detach(e);  // twice in the list, it would close it to a ring
    *e = {};
    // The tail is the link where the next datagram goes, at first the head itself, so an attached
    // endpoint must not be moved or copied.
    e->rcvq_tail = &e->rcvq_head;
    procure_object_init(&e->rcv_wait, 0);
    e->next = endpoints;
    endpoints = e;
    return 0;
}

static mbuf* dequeue(udp_endpoint* e) {
    mbuf* const m = e->rcvq_head;
    if (!m) return nullptr;
    e->rcvq_head = m->m_nextpkt;
    if (!e->rcvq_head) e->rcvq_tail = &e->rcvq_head;
    m->m_nextpkt = nullptr;
    // m_pktlen must still be what enqueue added, so headers are cut off only after this.
    e->rcvq_bytes -= m->m_pktlen;
    e->rcvq_buffers -= m_count(m);
    return m;
}

int udp_detach(udp_endpoint* e) {
    const net_guard guard;
    udp_endpoint** link = &endpoints;
    while (*link && *link != e) link = &(*link)->next;
    e->flags = 0;
    if (!*link) return 0;  // nothing else of it means anything
    *link = e->next;
    while (mbuf* const m = dequeue(e)) m_freem(m);
    return 0;
}

// ---- Ports

namespace {
// Ports that are tried in turn, upwards or downwards, and round again.
struct port_range {
    u16 first, last, cursor;
    u16 next() {
        const u16 port = cursor;
        cursor = port == last ? first : first < last ? port + 1 : port - 1;
        return port;
    }
};
}  // namespace

// Addresses don't count: a port is taken even when its holder is bound to another address. The
// endpoint that asks is passed over, so it can be bound again to its own port.
static bool is_taken(u16 port, const udp_endpoint* asking) {
    const udp_endpoint* e = endpoints;
    while (e && (e == asking || e->local.port != port)) e = e->next;
    return e;
}

static u16 free_port(port_range* range, const udp_endpoint* asking) {
    const u16 begin = range->cursor;
    do {
        const u16 port = range->next();
        if (!is_taken(port, asking)) return port;
    } while (range->cursor != begin);
    puts("udp: no port available");
    return 0;
}

static int bind_within(port_range* range, udp_endpoint* e, const sockaddr_in* address, u32 length) {
    const net_guard guard;
    // endpoint_for passes over an endpoint without this flag, so one whose binding fails receives
    // nothing.
    e->flags &= ~UDP_BOUND;
    if (address->family != FAMILY_IPV4) return -1;
    sockaddr_in local = {};
    std::memcpy(&local, address, min<u32>(length, sizeof local));
    e->local = local;
    if (!local.port) e->local.port = free_port(range, e);
    if (!e->local.port || is_taken(e->local.port, e)) return -1;
    e->flags |= UDP_BOUND;
    return 0;
}

int udp_bind(udp_endpoint* e, const sockaddr_in* address, u32 length) {
    static port_range ephemeral = {49152, 65535, 49152};
    return bind_within(&ephemeral, e, address, length);
}

int udp_bind_reserved(udp_endpoint* e, const sockaddr_in* address, u32 length) {
    // With a remainder of 100 the search runs 612, 611 and on down to 1.
    const u16 first = u16(512 + tb_now() % 512);
    port_range reserved = {first, 1, first};
    return bind_within(&reserved, e, address, length);
}

// ---- Sending

mbuf* udp_mget() {
    // The header space is taken along and cut off at the front, so that m_prepend finds it there
    // in udp_msend.
    mbuf* const m = m_get_packet(HEADERS + UDP_MAX_PAYLOAD);
    if (m) m_adj(m, HEADERS);
    return m;
}

int udp_msend(udp_endpoint* e, mbuf* m, int, const sockaddr_in* to) {
    const net_guard guard;
    const s32 n = m->m_len;
    if (u32(n) > UDP_MAX_PAYLOAD) {
        m_freem(m);
        return -1;
    }
    u8* const udp = m_prepend(m, HEADERS) + IP_HEADER_SIZE;
    store_be16(udp + SOURCE_PORT, e->local.port);
    store_be16(udp + DESTINATION_PORT, to->port);
    store_be16(udp + LENGTH, u16(UDP_HEADER_SIZE + n));
    store_be16(udp + CHECKSUM, 0);
    ip_fill_header(m, PROTOCOL_UDP, e->local.address, to->address);
    return ip_output(m) ? -1 : n;
}

int udp_sendto(udp_endpoint* e, const void* data, u32 n, int flags, const sockaddr_in* to, u32) {
    mbuf* const m = n <= UDP_MAX_PAYLOAD ? udp_mget() : nullptr;
    if (!m) return -1;
    if (n) std::memcpy(mtod(m), data, n);
    m->m_len = s32(n);
    return udp_msend(e, m, flags, to);
}

// ---- Receiving

static udp_endpoint* endpoint_for(u32 address, u16 port) {
    for (udp_endpoint* e = endpoints; e; e = e->next) {
        if (!(e->flags & UDP_BOUND) || e->local.port != port) continue;
        if (!e->local.address || e->local.address == address || Ifmgr::instance().Is_broadcast(address))
            return e;
    }
    return nullptr;
}

static bool enqueue(udp_endpoint* e, mbuf* m) {
    const u32 buffers = m_count(m);
    // Lengths include the headers: ten packets of 1500 bytes are kept, and an eleventh would make
    // 16500. The limit on buffers stops many small ones.
    if (e->rcvq_bytes + m->m_pktlen > QUEUE_BYTES || e->rcvq_buffers + buffers > QUEUE_BUFFERS) {
        kprintf("%s: input queue %s port %u overflow %u + %u\n", "udp_input", inet_ntoa(e->local.address),
                e->local.port, e->rcvq_bytes, m->m_pktlen);
        return false;
    }
    e->rcvq_bytes += m->m_pktlen;
    e->rcvq_buffers += buffers;
    *e->rcvq_tail = m;
    e->rcvq_tail = &m->m_nextpkt;
    procure_signal_one(&e->rcv_wait);
    return true;
}

void udp_input(mbuf* m, u32 header_length) {
    net_lock_check(__FILE__, __LINE__);
    if (!(m->m_flags & M_PKTHDR)) {
        kprintf("%s: not PKTHDR\n", "udp_input");
        return m_freem(m);
    }
    // The headers are read straight from the first buffer, so they must lie in it whole.
    if (u32(m->m_len) < header_length + UDP_HEADER_SIZE) return m_freem(m);
    const u8* const ip = mtod(m);
    udp_endpoint* const e =
        endpoint_for(ip_destination(ip), load_be16(ip + header_length + DESTINATION_PORT));
    if (!e || !enqueue(e, m)) m_freem(m);
}

mbuf* udp_mrecv_nowait(udp_endpoint* e, int, sockaddr_in* from, u32*) {
    const net_guard guard;
    mbuf* const m = dequeue(e);
    if (!m) return nullptr;
    const u8* const ip = mtod(m);
    const u32 header_length = ip_header_length(ip);
    if (from) *from = socket_address(ip_source(ip), load_be16(ip + header_length + SOURCE_PORT));
    m_adj(m, s32(header_length + UDP_HEADER_SIZE));
    m->m_pktlen -= header_length + UDP_HEADER_SIZE;
    return m;
}

mbuf* udp_mrecv(udp_endpoint* e, int flags, sockaddr_in* from, u32* length) {
    // Waits without the net lock, since udp_input needs it to queue anything. Null comes back if
    // someone else took the datagram in between.
    procure_one(&e->rcv_wait, "p:udpmrecv");
    return udp_mrecv_nowait(e, flags, from, length);
}

void udp_mfree(udp_endpoint*, mbuf* m) { m_freem(m); }

int udp_recvfrom_nowait(udp_endpoint* e, void* buffer, u32 n, int flags, sockaddr_in* from, u32* length) {
    mbuf* const m = udp_mrecv_nowait(e, flags, from, length);
    if (!m) return 0;
    n = min(n, m->m_pktlen);
    m_copydata(m, 0, n, buffer);
    m_freem(m);
    return int(n);
}

int udp_recvfrom(udp_endpoint* e, void* buffer, u32 n, int flags, sockaddr_in* from, u32* length) {
    procure_one(&e->rcv_wait, "p:udprecv");
    return udp_recvfrom_nowait(e, buffer, n, flags, from, length);
}

}  // namespace mv
