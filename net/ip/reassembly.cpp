#include "net/ip/reassembly.h"

#include <new>

#include "net/ip/ip.h"
#include "net/net_lock.h"

namespace mv {
namespace {

constexpr u8 LIFE_TICKS = 20;
constexpr u32 MAX_DATAGRAM = 0xFFFF;
constexpr u32 BUFFER_LIMIT = 48;  // for all together; the longest datagram has 45 full fragments

// A datagram that is not whole yet. It lives in a buffer of its own.
struct ipq {
    ipq* next;  // a younger one
    u32 source, destination;
    u16 id;
    u8 protocol;
    u8 ticks_left;
    u32 header_length;  // of the fragment at offset 0, whose buffer has it in front of m_data
    mbuf* fragments;    // chained by offset, without their headers and without overlap
};

ipq* oldest;

// Ends the wait of a datagram and returns what there is of it.
mbuf* take_out(ipq** link) {
    ipq* const q = *link;
    mbuf* const fragments = q->fragments;
    *link = q->next;
    m_freem(dtom(q));
    return fragments;
}

void make_room() {
    u32 buffers = 0;
    for (const ipq* q = oldest; q; q = q->next) buffers += 1 + m_count(q->fragments);
    if (buffers >= BUFFER_LIMIT) m_freem(take_out(&oldest));
}

// The link to the datagram that a fragment belongs to; it holds null when there is no buffer for a new one.
ipq** find_or_begin(const u8* ip) {
    const ipq wanted = {.next = nullptr,
                        .source = ip_source(ip),
                        .destination = ip_destination(ip),
                        .id = load_be16(ip + IPH_ID),
                        .protocol = ip[IPH_PROTOCOL],
                        .ticks_left = LIFE_TICKS,
                        .header_length = 0,
                        .fragments = nullptr};
    ipq** link = &oldest;
    for (; ipq* const q = *link; link = &q->next) {
        if (q->id == wanted.id && q->source == wanted.source && q->destination == wanted.destination &&
            q->protocol == wanted.protocol)
            return link;
    }
    if (mbuf* const home = m_get()) *link = new (mtod(home)) ipq(wanted);
    return link;
}

u32 end_of(const mbuf* fragment) { return fragment->m_offset + u32(fragment->m_len); }

// Takes off what lies before an offset. False, and the fragment is freed, when that is all of it.
bool trim_to(mbuf* fragment, u32 offset) {
    if (offset <= fragment->m_offset) return true;
    if (offset >= end_of(fragment)) {
        fragment->m_next = nullptr;
        m_freem(fragment);
        return false;
    }
    m_adj(fragment, s32(offset - fragment->m_offset));
    fragment->m_offset = u16(offset);
    return true;
}

void insert(ipq* q, mbuf* m, u32 header_length) {
    mbuf** link = &q->fragments;
    u32 covered = 0;
    for (; *link && (*link)->m_offset <= m->m_offset; link = &(*link)->m_next) covered = end_of(*link);
    if (!trim_to(m, covered)) return;
    if (m->m_offset == 0) q->header_length = header_length;

    mbuf* later = *link;
    while (later) {
        mbuf* const next = later->m_next;
        if (trim_to(later, end_of(m))) break;
        later = next;
    }
    m->m_next = later;
    *link = m;
}

// The length of the payload, or 0 while a part of it is missing.
u32 whole_length(const ipq* q) {
    u32 length = 0;
    for (const mbuf* m = q->fragments; m && m->m_offset == length; m = m->m_next) {
        length = end_of(m);
        if (!m->m_next && !(m->m_flags & M_MORE_FRAGMENTS)) return length;
    }
    return 0;
}

// Turns the header into the buffer's offset and flag. False when it can't be part of any datagram.
bool strip_header(mbuf* m, u32 header_length) {
    const u16 field = load_be16(mtod(m) + IPH_FRAGMENT);
    m->m_offset = u16((field & FRAGMENT_OFFSET) * 8);
    if (field & FRAGMENT_MORE) m->m_flags |= M_MORE_FRAGMENTS;
    m_adj(m, s32(header_length));
    return (m->m_len || !(field & FRAGMENT_MORE)) && IP_HEADER_SIZE + end_of(m) <= MAX_DATAGRAM;
}

mbuf* restore_header(mbuf* m, u32 header_length, u32 length) {
    m->m_pktlen = header_length + length;
    if (m->m_pktlen > MAX_DATAGRAM) {
        m_freem(m);
        return nullptr;
    }
    u8* const ip = m_prepend(m, header_length);
    store_be16(ip + IPH_LENGTH, u16(m->m_pktlen));
    store_be16(ip + IPH_FRAGMENT, load_be16(ip + IPH_FRAGMENT) & FRAGMENT_FORBIDDEN);
    return m;
}

}  // namespace

void ip_reassembly_init() { oldest = nullptr; }

mbuf* ip_reassemble(mbuf* fragment) {
    const u8* const ip = mtod(fragment);
    const u32 own_header_length = ip_header_length(ip);
    make_room();
    ipq** const link = strip_header(fragment, own_header_length) ? find_or_begin(ip) : nullptr;
    if (!link || !*link) {
        m_freem(fragment);
        return nullptr;
    }
    insert(*link, fragment, own_header_length);
    const u32 header_length = (*link)->header_length, length = whole_length(*link);
    return length ? restore_header(take_out(link), header_length, length) : nullptr;
}

void ip_slowtimo() {
    const net_guard guard;
    for (ipq** link = &oldest; *link;) {
        if (--(*link)->ticks_left == 0)
            m_freem(take_out(link));
        else
            link = &(*link)->next;
    }
}

}  // namespace mv
