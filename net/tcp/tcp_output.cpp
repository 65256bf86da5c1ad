// What a connection sends, and when.
#include <assert.h>

#include "lib/util/number.h"
#include "net/ifmgr.h"
#include "net/netutil.h"
#include "net/tcp/tcpcb.h"

namespace mv {

// Sends what a connection has due, one segment per turn of the loop in tcp_output(). next_piece()
// measures the segment against both windows, is_worth_sending() may hold it back, and send_piece()
// builds the header, moves the numbers and starts the timers. Callers ask for something special
// beforehand, through TF_ACKNOW, t_force or a changed state. tcp_respond() stands apart and sends
// single segments without moving a connection's numbers. This table gives the flags for each state
// and is indexed by t_state, so it must keep the order of the states.
constexpr u8 STATE_FLAGS[] = {
    FLAG_RST | FLAG_ACK,  // CLOSED
    0,                    // LISTEN
    FLAG_SYN,             // SYN_SENT
    FLAG_SYN | FLAG_ACK,  // SYN_RECEIVED
    FLAG_ACK,             // ESTABLISHED
    FLAG_ACK,             // CLOSE_WAIT
    FLAG_FIN | FLAG_ACK,  // FIN_WAIT_1
    FLAG_FIN | FLAG_ACK,  // CLOSING
    FLAG_FIN | FLAG_ACK,  // LAST_ACK
    FLAG_ACK,             // FIN_WAIT_2
    FLAG_ACK,             // TIME_WAIT
};

// An offer of 0 means that the peer's is not known: the result is then what we announce, and
// t_maxseg is only lowered, never raised above an earlier offer. On the local link an offer of
// 9000 gives 1460 and one of 10 gives 32. The congestion window starts at one segment either way.
u32 tcp_mss(tcpcb* tp, u32 offer) {
    constexpr u32 LOCAL_MSS = 1460, MIN_MSS = 32;
    u32 unit;
    u32 mss = Ifmgr::instance().Find_on_link(tp->t_inpcb->inp_faddr, &unit) ? LOCAL_MSS : DEFAULT_MSS;
    if (offer) mss = clamp(offer, MIN_MSS, mss);
    if (offer || mss < tp->t_maxseg) tp->t_maxseg = mss;
    return tp->snd_cwnd = mss;
}

// ---- Whether to send

namespace {
// The next segment.
struct piece {
    u32 offset, length;  // in the send ring
    u8 flags;
    bool last;  // nothing is behind it in the ring
    bool more;  // the windows allow another
};
}  // namespace

static bool is_timed(const tcpcb* tp) { return tp->t_timer[TCPT_REXMT] || tp->t_timer[TCPT_PERSIST]; }

static void stop_persisting(tcpcb* tp) { tp->t_timer[TCPT_PERSIST] = tp->t_rxtshift = tp->t_shut = 0; }

static piece next_piece(tcpcb* tp) {
    u32 window = min(tp->snd_wnd, tp->snd_cwnd);
    if (tp->t_force && window) stop_persisting(tp);
    // A forced call sends one byte into a closed window, so that the peer has to state its window
    // again.
    if (tp->t_force && !window) window = 1;
    if (!window && tp->snd_nxt != tp->snd_una) {  // it has closed on what was sent: that is sent again
        tp->t_timer[TCPT_REXMT] = 0;
        tp->snd_nxt = tp->snd_una;
    }
    const u32 held = sb_cc(&tp->so()->so_snd), offset = tp->snd_nxt - tp->snd_una;
    // Taking the maximum with offset keeps the subtraction from wrapping when the window has
    // shrunk below what is out. With 5000 held, a window of 4000 and 1460 already out, 2540 are
    // allowed: a segment of 1460 goes, and more is set.
    const u32 allowed = max(min(held, window), offset) - offset, length = min(allowed, tp->t_maxseg);
    const bool last = offset + length >= held;
    // The FIN is held back until the segment reaches the end of the ring, since it must come after
    // the last byte.
    return {offset, length, u8(STATE_FLAGS[tp->t_state] & ~(last ? 0 : FLAG_FIN)), last, allowed > length};
}

static u32 room_to_offer(const tcpcb* tp) {
    return min(sbspace(&tp->so()->so_rcv), MAX_WINDOW << tp->rcv_scale);
}

static bool window_has_opened(const tcpcb* tp) {
    // Tells the peer of new room only for two segments or half the ring, so that a reader who
    // takes single bytes does not cause a segment for each.
    const u32 growth = max(room_to_offer(tp), tp->offered()) - tp->offered();
    return growth >= 2 * tp->t_maxseg || 2 * growth >= tp->so()->so_rcv.sb_size;
}

// Small segments wait while others are under way.
static bool is_worth_sending(const tcpcb* tp, const piece& p, bool idle) {
    // Half the largest window seen also suffices, as a peer with a small buffer might never allow
    // a full segment. Below snd_max it is a repetition, which does not wait.
    const bool data_due = p.length == tp->t_maxseg || (p.last && (idle || tp->t_flags & TF_NODELAY)) ||
                          p.length >= tp->max_sndwnd / 2 || seq_before(tp->snd_nxt, tp->snd_max);
    const bool fin_due = !(tp->t_flags & TF_SENTFIN) || tp->snd_nxt == tp->snd_una;
    return (p.length && data_due) || (p.flags & FLAG_FIN && fin_due) || p.flags & (FLAG_SYN | FLAG_RST) ||
           tp->t_force || tp->t_flags & TF_ACKNOW || window_has_opened(tp) ||
           seq_before(tp->snd_una, tp->snd_up);
}

// ---- Sending

// A sliver is not offered, and nothing that was offered is taken back.
static u32 window_to_offer(const tcpcb* tp) {
    const u32 room = room_to_offer(tp);
    const bool sliver = room < tp->so()->so_rcv.sb_size / 4u && room < tp->t_maxseg;
    return max(sliver ? 0 : room, tp->offered());
}

// A FIN behind 100 bytes makes 101. No state has both SYN and FIN, so one is enough.
static u32 sequence_length(const piece& p) { return p.length + bool(p.flags & (FLAG_SYN | FLAG_FIN)); }

static tcp_header make_header(tcpcb* tp, const piece& p) {
    assert(tp->t_template != 0);
    if (p.flags & FLAG_SYN) tp->snd_nxt = tp->iss;
    // The state's flags keep the FIN in later segments too. One sent again must have its old
    // number: with the FIN at 2000, snd_nxt goes from 2001 back to 2000.
    if (p.flags & FLAG_FIN && tp->t_flags & TF_SENTFIN && tp->snd_nxt == tp->snd_max) --tp->snd_nxt;
    tcp_header header = *tp->t_template;
    // A bare acknowledgement goes out at snd_max, because snd_nxt may have been set back and the
    // peer would take the number for an old one.
    header.seq = sequence_length(p) || tp->t_timer[TCPT_PERSIST] ? tp->snd_nxt : tp->snd_max;
    header.ack = tp->rcv_nxt;
    header.flags = p.flags | (p.length && p.last ? FLAG_PUSH : 0);
    header.window = u16(window_to_offer(tp) >> tp->rcv_scale);
    if (seq_before(tp->snd_nxt, tp->snd_up)) {
        header.flags |= FLAG_URG;
        header.urgent = u16(tp->snd_up - tp->snd_nxt);
    } else {
        tp->snd_up = tp->snd_una;
    }
    return header;
}

static void count_as_sent(tcpcb* tp, const piece& p) {
    // Must follow make_header(), which may still move snd_nxt.
    const u32 begin = tp->snd_nxt, end = begin + sequence_length(p);
    const bool is_new = seq_before(tp->snd_max, end);
    if (is_new) tp->snd_max = end;
    if (p.flags & FLAG_FIN) tp->t_flags |= TF_SENTFIN;
    if (tp->t_force && tp->t_timer[TCPT_PERSIST]) return;  // a probe may well be refused
    tp->snd_nxt = end;
    // One segment is timed at a time, and only when it has new numbers; an answer to a repeated
    // one could belong to either copy.
    if (is_new && !tp->t_rtt) {
        tp->t_rtt = 1;
        tp->t_rtseq = begin;
    }
    if (tp->t_timer[TCPT_REXMT] || tp->snd_nxt == tp->snd_una) return;
    tp->t_timer[TCPT_REXMT] = tp->t_rxtcur;
    // The two timers exclude each other; tcp_setpersist() asserts it.
    if (tp->t_timer[TCPT_PERSIST]) stop_persisting(tp);
}

static int send_piece(tcpcb* tp, const piece& p) {
    const u32 mss = p.flags & FLAG_SYN && !(tp->t_flags & TF_NOOPT) ? tcp_mss(tp, 0) : 0;
    mbuf* const m = tcp_get_buffer();
    if (!m) {
        if (sequence_length(p) && !is_timed(tp)) tp->t_timer[TCPT_REXMT] = tp->t_rxtcur;  // to try again
        return NET_NO_BUFFERS;
    }
    sbcopy_to_mbuf(m, &tp->so()->so_snd, p.offset, p.length);
    const tcp_header header = make_header(tp, p);
    // Counted even if sending fails: the segment is then as good as lost, and the retransmission
    // timer repeats it. TF_ACKNOW is cleared only after success, so an acknowledgement stays due.
    count_as_sent(tp, p);
    if (const int error = tcp_send(m, header, u16(mss))) return error;
    tp->rcv_adv = tp->rcv_nxt + window_to_offer(tp);
    tp->last_ack_sent = tp->rcv_nxt;
    tp->t_flags &= ~(TF_ACKNOW | TF_DELACK);
    return 0;
}

int tcp_output(tcpcb* tp) {
    // Taken once, before the loop: 2000 bytes written to an idle connection go as 1460 and 540,
    // and the short rest does not wait for the first to be acknowledged.
    const bool idle = tp->snd_max == tp->snd_una;
    // After a silence as long as the timeout, the old congestion window says nothing about the
    // network now.
    if (idle && tp->t_idle >= tp->t_rxtcur) tp->snd_cwnd = tp->t_maxseg;
    int error = 0;
    for (bool more = true; more && !error;) {
        const piece p = next_piece(tp);
        if (!is_worth_sending(tp, p, idle)) break;
        error = send_piece(tp, p);
        more = p.more;
    }
    // Data is left and no timer would bring anybody back to it. Without the probes a lost window
    // update would leave both ends waiting for ever.
    if (sb_cc(&tp->so()->so_snd) && !is_timed(tp)) {
        tp->t_rxtshift = 0;
        tcp_setpersist(tp);
    }
    if (error == NET_NO_BUFFERS)
        tcp_quench(tp->t_inpcb);
    else if ((error == NET_HOST_UNREACHABLE || error == NET_DOWN) && tp->t_state >= SYN_RECEIVED)
        tp->t_softerror = error;
    else
        return error;
    return 0;
}

// With a buffer, the header is the one received and its ends are swapped; without one it is our
// own template and stays as it is. tp may be null, and the window is then 0.
void tcp_respond(const tcpcb* tp, const tcp_header& header, mbuf* m, u32 ack, u32 seq, u8 flags) {
    tcp_header reply = header;
    if (m) {
        reply = {header.destination, header.source, header.destination_port, header.source_port};
        tcp_clear_buffer(m);
    } else if (m = tcp_get_buffer(); !m) {
        return;
    }
    reply.seq = seq;
    reply.ack = ack;
    reply.flags = flags;
    reply.window = tp ? u16(room_to_offer(tp) >> tp->rcv_scale) : 0;
    tcp_send(m, reply);
}

}  // namespace mv
