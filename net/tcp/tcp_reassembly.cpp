// Segments that have come out of order. They wait in buffers that hold their data alone and don't overlap;
// m_pktlen is the sequence number of the first byte.
#include "lib/util/number.h"
#include "net/tcp/tcpcb.h"

namespace mv {

// The buffers that one connection may keep, and all of them. What is dropped for want of room comes again.
constexpr u32 MOST_OF_ONE = 16, MOST_OF_ALL = 32;
static u32 kept_by_all;

static u32& begin_of(mbuf* m) { return m->m_pktlen; }
static u32 end_of(mbuf* m) { return begin_of(m) + u32(m->m_len); }
static bool has_fin(const mbuf* m) { return m->m_flags & M_LAST_SEGMENT; }

// Nothing is cut if seq lies before the buffer, and at most all of it: 100 bytes at 1000 cut
// before 1040 leave 60 at 1040, cut before 1200 none at 1100.
static void cut_before(mbuf* m, u32 seq) {
    const u32 n = min(seq_latest(seq, begin_of(m)) - begin_of(m), u32(m->m_len));
    m_adj(m, s32(n));
    begin_of(m) += n;
}

static void remove(mbuf** link) {
    mbuf* const m = *link;
    *link = m->m_nextpkt;
    m_freem(m);
    --kept_by_all;
}

static bool has_room(const tcpcb* tp) {
    u32 kept = 0;
    for (const mbuf* m = tp->seg_next; m; m = m->m_nextpkt) ++kept;
    return kept < MOST_OF_ONE && kept_by_all < MOST_OF_ALL;
}

// Keeps the list sorted and without overlaps. Between 1000-1100 and 1150-1250, a segment 1050-1200
// becomes 1100-1200 and its successor 1200-1250.
static void insert(tcpcb* tp, mbuf* m) {
    mbuf** link = &tp->seg_next;
    mbuf* before = nullptr;
    for (; *link && !seq_before(begin_of(m), begin_of(*link)); link = &before->m_nextpkt) before = *link;
    if (before && !seq_before(end_of(before), end_of(m))) {
        // The FIN follows the last byte, so it may move to a buffer with the same end. A lone FIN
        // at 1100 thus becomes a mark on 1000-1100.
        if (end_of(before) == end_of(m)) before->m_flags |= m->m_flags & M_LAST_SEGMENT;
        return m_freem(m);
    }
    if (before) cut_before(m, end_of(before));
    while (*link && !seq_before(end_of(m), end_of(*link))) {
        if (end_of(*link) == end_of(m)) m->m_flags |= (*link)->m_flags & M_LAST_SEGMENT;
        remove(link);
    }
    if (*link) cut_before(*link, end_of(m));
    m->m_nextpkt = *link;
    *link = m;
    ++kept_by_all;
}

void tcp_deliver(tcpcb* tp, const u8* data, u32 length) {
    socket_t* const so = tp->so();
    if (!length) return;
    // Moves on even if the reader is gone: the bytes are thrown away but still acknowledged, or
    // the peer would repeat them.
    tp->rcv_nxt += length;
    tp->t_flags |= TF_DELACK;
    if (so->so_state & SS_CANTRCVMORE) return;
    sbappend(&so->so_rcv, data, length);
    sorwakeup(so);
}

bool tcp_reass(tcpcb* tp, const tcp_segment* segment, mbuf* m) {
    const bool connected = tp->t_state >= ESTABLISHED;
    // The segment that comes next in order is taken even when the limits are reached, as it goes
    // straight on and may free those behind it.
    if (segment && ((connected && !seq_before(tp->rcv_nxt, segment->seq)) || has_room(tp))) {
        m->m_data += segment->data - m->m_data;
        m->m_len = s32(segment->length);
        m->m_flags = segment->has(FLAG_FIN) ? M_LAST_SEGMENT : 0;
        begin_of(m) = segment->seq;
        insert(tp, m);
    } else {
        m_freem(m);
    }
    // Stops at the first gap: with rcv_nxt 1000, 1000-1100 and 1100-1200 are delivered and 1300
    // stays.
    while (connected && tp->seg_next && !seq_before(tp->rcv_nxt, begin_of(tp->seg_next))) {
        mbuf* const first = tp->seg_next;
        cut_before(first, tp->rcv_nxt);
        tcp_deliver(tp, mtod(first), u32(first->m_len));
        if (has_fin(first)) {
            // Nothing can follow a FIN, so the rest is dropped along with this buffer.
            tcp_reass_flush(tp);
            return true;
        }
        remove(&tp->seg_next);
    }
    return false;
}

void tcp_reass_flush(tcpcb* tp) {
    while (tp->seg_next) remove(&tp->seg_next);
}

}  // namespace mv
