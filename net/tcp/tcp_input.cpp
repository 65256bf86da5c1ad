// What a segment does to its connection: the steps of RFC 793's "segment arrives", one function each.
#include <utility>

#include "lib/util/number.h"
#include "net/ifmgr.h"
#include "net/netutil.h"
#include "net/tcp/tcp.h"
#include "net/tcp/tcpcb.h"

namespace mv {
namespace {

// Takes received segments through a chain of steps and turns each into changes of one connection:
// its state, windows, timers and delivered data. tcp_input() only queues; the queue is worked off
// when the outermost tcp_section closes, still under the net lock, with one arrival object per
// segment. An arrival finds its connection, cuts the segment to what is new and fits the window,
// then handles acknowledgement, data and FIN, and process() finally sends what has become due. The
// steps share the parsed segment and the connection; one that releases the connection sets tp to
// null and ends the chain.
constexpr u32 DUPLICATES_TO_RETRANSMIT = 3;

// GO_ON passes the segment to the next step. Any other verdict ends the chain, and only with such
// a verdict may tp have been released.
enum verdict { GO_ON, DONE, ANSWER_WITH_ACK, ANSWER_WITH_RESET };

// One segment on its way through the steps, which cut it to what is new and fits the window.
class arrival {
  public:
    // The object owns the buffer from here on. A step that hands it over leaves null in m, so that
    // the destructor does not free it a second time.
    explicit arrival(mbuf* datagram) : m(datagram) {}
    ~arrival() { m_freem(m); }
    void process();

  private:
    verdict find_connection();
    void note_arrival();
    verdict take_new_connection(socket_t* listener, u32 iss);
    verdict take_answer_to_syn();
    void take_syn();
    void establish();
    verdict take_in_open_connection();

    bool is_predicted() const;
    verdict take_predicted();

    verdict check_ack_of_syn();
    verdict check_timestamp();
    void note_timestamp();
    verdict cut_what_is_old();
    verdict cut_what_is_early();
    verdict check_reset_and_syn();

    verdict check_ack();
    verdict take_old_ack();
    void end_duplicates();
    void take_new_ack();
    verdict take_ack_of_fin();

    verdict take_content();
    void update_window();
    void take_urgent_pointer();
    void take_fin();
    void enter_time_wait();
    void reset_sender();

    // The range runs from just above snd_una up to and including snd_max: with 100 and 300, 101 to
    // 300 are news, 100 is a repeat and 301 acknowledges what was never sent.
    bool acks_news() const { return seq_before(tp->snd_una, s.ack) && !seq_before(tp->snd_max, s.ack); }
    // A SYN carries its window unscaled. In other segments 1000 with a snd_scale of 2 means 4000.
    u32 window() const { return u32(s.window) << (s.has(FLAG_SYN) ? 0 : tp->snd_scale); }

    mbuf* m;  // null once it is handed on
    tcp_segment s;
    tcpcb* tp = nullptr;    // null again once it is released
    bool bare = false;      // it came without data, SYN and FIN
    bool may_send = false;  // it has made room for more
};

void arrival::process() {
    if (!tcp_parse(m, &s)) return;
    bare = !s.length && !s.has(FLAG_SYN | FLAG_FIN);
    verdict result = find_connection();
    if (result == GO_ON) result = tp->t_state == SYN_SENT ? take_answer_to_syn() : take_in_open_connection();

    // This comes before the test of tp, since a step may release the connection and still want the
    // sender reset.
    if (result == ANSWER_WITH_RESET) return reset_sender();
    if (!tp) return;
    if (result == ANSWER_WITH_ACK && !s.has(FLAG_RST)) tp->t_flags |= TF_ACKNOW;
    m_freem(std::exchange(m, nullptr));  // it may be the last one
    if (may_send || tp->t_flags & TF_ACKNOW) tcp_output(tp);
}

void arrival::reset_sender() {
    // A reset is never answered with a reset, or two ends could keep at it. Steps may therefore
    // return ANSWER_WITH_RESET without looking at the flag.
    if (s.has(FLAG_RST)) return;
    mbuf* const buffer = std::exchange(m, nullptr);
    // With an acknowledgement the reset takes its number from there, which is what the peer
    // expects next. Without one it acknowledges the segment instead: a bare SYN at 1000 gets 1001.
    if (s.has(FLAG_ACK))
        tcp_respond(tp, s, buffer, 0, s.ack, FLAG_RST);
    else
        tcp_respond(tp, s, buffer, s.seq + s.length + s.has(FLAG_SYN), 0, FLAG_RST | FLAG_ACK);
}

// ---- Finding and opening the connection

inpcb* look_up(const tcp_header& h) {
    // The pcb found last is tried before the search. &tcb stands for none, and tcp_close() puts it
    // back when it releases the remembered pcb, so the pointer does not outlive it.
    const inpcb* const last = tcp_last_inpcb;
    if (last == &tcb || last->inp_faddr != h.source || last->inp_fport != h.source_port ||
        last->inp_laddr != h.destination || last->inp_lport != h.destination_port) {
        inpcb* const found =
            in_pcblookup(&tcb, h.source, h.source_port, h.destination, h.destination_port, true);
        if (!found) return nullptr;
        tcp_last_inpcb = found;
    }
    return tcp_last_inpcb;
}

verdict arrival::find_connection() {
    if (!s.source || !s.destination) return DONE;  // either would match every connection
    if (Ifmgr::instance().Is_for_many(s.destination)) return DONE;
    const inpcb* inp = look_up(s);
    u32 iss = tcp_iss;
    // A SYN above the old numbers may reuse a pair of ends that is still in TIME_WAIT. rcv_nxt is
    // read before tcp_close() frees the old block, and the second look_up() can then find the
    // listener.
    if (const tcpcb* const old = inp ? inp->inp_ppcb : nullptr;
        old && old->t_state == TIME_WAIT && s.has(FLAG_SYN) && seq_before(old->rcv_nxt, s.seq)) {
        iss = old->rcv_nxt + 2 * ISS_STEP;
        tcp_close(inp->inp_ppcb);
        inp = look_up(s);
    }
    if (!inp) return ANSWER_WITH_RESET;
    if (inp->inp_ppcb->t_state == CLOSED) return DONE;
    if (inp->inp_ppcb->t_state == LISTEN) return take_new_connection(inp->inp_socket, iss);
    tp = inp->inp_ppcb;
    note_arrival();
    return GO_ON;
}

void arrival::note_arrival() {
    tp->t_idle = 0;
    tp->t_timer[TCPT_KEEP] = KEEP_IDLE;
    // Never less than what was already offered, even if the ring has less room now: the peer may
    // have sent on the strength of that offer.
    tp->rcv_wnd = max(sbspace(&tp->so()->so_rcv), tp->offered());
}

verdict arrival::take_new_connection(socket_t* listener, u32 iss) {
    socket_t* const so = sonewconn(listener, 0);
    if (!so) return DONE;
    inpcb* const inp = so->so_pcb;
    inp->inp_laddr = s.destination;
    inp->inp_lport = s.destination_port;
    const sockaddr_in peer = socket_address(s.source, s.source_port);
    // Only a SYN without ACK and RST opens a connection. Everything else aborts the new socket
    // again, with tp still null, so that process() touches no connection afterwards.
    const bool asks = (s.flags & (FLAG_SYN | FLAG_ACK | FLAG_RST)) == FLAG_SYN;
    if (!asks || in_pcbconnect(inp, &peer)) {
        soabort(so);
        return s.has(FLAG_ACK) ? ANSWER_WITH_RESET : DONE;
    }
    tp = inp->inp_ppcb;
    tcp_open(tp, SYN_RECEIVED, iss);
    take_syn();
    return take_content();
}

verdict arrival::take_answer_to_syn() {
    const bool acks = s.has(FLAG_ACK);
    // Checked before the reset below is believed: only one that acknowledges our SYN can refuse
    // the connection.
    if (acks && !acks_news()) return ANSWER_WITH_RESET;
    if (acks && s.has(FLAG_RST)) tp = tcp_drop(tp, NET_CONNECTION_REFUSED);
    if (s.has(FLAG_RST) || !s.has(FLAG_SYN)) return DONE;
    // Stopped so that count_as_sent() starts it afresh if a SYN with ACK has to go out, as when
    // both ends open at once.
    tp->t_timer[TCPT_REXMT] = 0;
    tp->t_state = SYN_RECEIVED;  // and no further when both ends open at once
    if (acks) {
        tp->snd_nxt = tp->snd_una = s.ack;
        if (tp->t_rtt) tcp_round_trip(tp, tp->t_rtt);
    }
    take_syn();
    if (acks) establish();
    return take_content();
}

// Leaves of the segment what follows the SYN, but no FIN before our own SYN is acknowledged: that would end
// the setting up and its time limit. The peer sends it again.
void arrival::take_syn() {
    if (s.has_mss) tcp_mss(tp, s.mss);
    if (s.has_scale) {
        tp->t_flags |= TF_RCVD_SCALE;
        tp->requested_s_scale = min(s.scale, MAX_WINDOW_SCALE);
    }
    // The SYN takes one number: at 5000 it gives irs 5000 and rcv_nxt 5001, where the data begins.
    // snd_wl1 stays one behind, so update_window() takes the window of a segment that also has an
    // ACK.
    tp->irs = tp->snd_wl1 = s.seq++;
    tp->rcv_nxt = tp->rcv_adv = tp->rcv_up = tp->last_ack_sent = s.seq;
    tp->rcv_wnd = sbspace(&tp->so()->so_rcv);
    tp->t_flags |= TF_ACKNOW;
    // The peer has not been offered a window yet, so data that came along with the SYN is cut to
    // what the ring can hold.
    s.length = min(s.length, tp->rcv_wnd);
    if (!s.has(FLAG_ACK)) s.flags &= ~FLAG_FIN;
}

// The state is set first because tcp_reass() delivers only from ESTABLISHED on. The scales count
// only if both ends asked for them; until then both stay as they were. The last call delivers data
// that came with the SYN; its result can be ignored, since take_syn() lets no FIN wait there.
void arrival::establish() {
    tp->t_state = ESTABLISHED;
    soisconnected(tp->so());
    if (tp->t_flags & TF_REQ_SCALE && tp->t_flags & TF_RCVD_SCALE) {
        tp->snd_scale = tp->requested_s_scale;
        tp->rcv_scale = tp->request_r_scale;
    }
    // One behind this segment, so that update_window() takes its window as newer, now read with
    // the scale just set.
    tp->snd_wl1 = s.seq - 1;
    tcp_reass(tp, nullptr, nullptr);
}

verdict arrival::take_in_open_connection() {
    if (is_predicted()) return take_predicted();
    // The order matters. Old data is cut before the room is measured from s.seq, and a reset or
    // SYN is obeyed only after both cuts have shown that it lies in the window. The loop must stop
    // at the first verdict other than GO_ON, as tp may be null by then.
    for (const auto step : {&arrival::check_ack_of_syn, &arrival::check_timestamp, &arrival::cut_what_is_old,
                            &arrival::cut_what_is_early, &arrival::check_reset_and_syn, &arrival::check_ack})
        if (const verdict result = (this->*step)(); result != GO_ON) return result;
    return take_content();
}

// ---- The short way, for the next segment of a stream that flows in one direction

bool arrival::is_predicted() const {
    // Each condition rules out work that take_predicted() leaves out: changes of state, a moved
    // window, a retransmission under way, duplicates to be ended, an outdated timestamp.
    if (tp->t_state != ESTABLISHED || (s.flags & ~FLAG_PUSH) != FLAG_ACK || s.seq != tp->rcv_nxt ||
        window() != tp->snd_wnd || tp->snd_nxt != tp->snd_max || tp->t_dupacks ||
        (s.has_timestamp && seq_before(s.timestamp, tp->ts_recent)))
        return false;
    if (s.length) return s.ack == tp->snd_una && !tp->seg_next && s.length <= tp->rcv_wnd;
    // With snd_cwnd at or above the peer's window, the congestion window is not what limits
    // sending, so the growth in check_ack() can be skipped.
    return acks_news() && tp->snd_cwnd >= tp->snd_wnd;
}

verdict arrival::take_predicted() {
    note_timestamp();
    if (!s.length) take_new_ack();
    return take_content();
}

// ---- What of it is acceptable

// Before the window is looked at: two ends that were made to open towards each other would otherwise answer
// one another for ever.
verdict arrival::check_ack_of_syn() {
    const bool wrong = tp->t_state == SYN_RECEIVED && s.has(FLAG_ACK) && !s.has(FLAG_RST) && !acks_news();
    return wrong ? ANSWER_WITH_RESET : GO_ON;
}

verdict arrival::check_timestamp() {
    // In ticks of half a second: 24 * 86400 = 2073600 ticks. After so long a silence the peer's
    // clock may have gone half way round, and the comparison says nothing; ts_recent is then
    // forgotten, with 0 for none.
    constexpr u32 STALE = 24 * 24 * 60 * 60;  // 12 days
    if (!s.has_timestamp || s.has(FLAG_RST) || !tp->ts_recent || !seq_before(s.timestamp, tp->ts_recent))
        return GO_ON;
    if (tcp_now - tp->ts_recent_age <= STALE) return ANSWER_WITH_ACK;
    tp->ts_recent = 0;
    return GO_ON;
}

void arrival::note_timestamp() {
    const u32 covered = s.length + s.has(FLAG_SYN | FLAG_FIN);
    // One unsigned comparison for s.seq <= last_ack_sent < s.seq + covered. With last_ack_sent
    // 1000, a segment of 100 bytes at 1000 gives 0 and is noted; one at 1100 wraps to a huge
    // number and is not. A bare acknowledgement covers nothing and leaves ts_recent alone.
    if (!s.has_timestamp || tp->last_ack_sent - s.seq >= covered) return;
    tp->ts_recent = s.timestamp;
    tp->ts_recent_age = tcp_now;
}

verdict arrival::cut_what_is_old() {
    if (!seq_before(s.seq, tp->rcv_nxt)) return GO_ON;
    // A reset takes its number from our last acknowledgement; an older one is not for this connection.
    if (s.has(FLAG_RST) && seq_before(s.seq, tp->last_ack_sent)) return DONE;
    // The peer repeats its FIN when our acknowledgement was lost, so the wait starts again.
    if (s.has(FLAG_FIN) && tp->t_state == TIME_WAIT) tp->t_timer[TCPT_2MSL] = TIME_WAIT_TICKS;
    // With rcv_nxt 1000, 150 bytes at 900 have 100 old ones; 50 remain, at 1000. A repeated SYN is
    // taken off first, as it uses up a number but no byte of data.
    u32 old = tp->rcv_nxt - s.seq - s.has(FLAG_SYN);
    s.seq += s.has(FLAG_SYN);
    s.flags &= ~FLAG_SYN;
    // Nothing in it is new. It goes on empty rather than being dropped, because its
    // acknowledgement may still count, and the peer gets ours again.
    if (old >= s.length + s.has(FLAG_FIN)) {
        old = s.length;
        s.flags &= ~FLAG_FIN;
        tp->t_flags |= TF_ACKNOW;
    }
    s.seq += old;
    s.data += old;
    s.length -= old;
    s.urgent = u16(max<u32>(s.urgent, old) - old);
    return GO_ON;
}

verdict arrival::cut_what_is_early() {
    if (s.length && tp->t_state > CLOSE_WAIT && tp->so()->so_state & SS_NOFDREF) {  // nobody will read it
        tp = tcp_close(tp);
        return ANSWER_WITH_RESET;
    }
    // Signed, so that a segment beyond the window gives a negative number. With rcv_nxt 1000 and a
    // window of 500, 400 bytes at 1200 have room for 300, and the FIN behind them goes too; at
    // 1600 the room is -100.
    const s32 room = s32(tp->rcv_nxt + tp->rcv_wnd - s.seq);
    if (room >= s32(s.length)) return GO_ON;
    if (room <= 0) {
        if (s.seq != tp->rcv_nxt) return ANSWER_WITH_ACK;
        tp->t_flags |= TF_ACKNOW;  // it probes a closed window
    }
    s.length = u32(room);
    s.flags &= ~(FLAG_PUSH | FLAG_FIN);
    return GO_ON;
}

// Timestamps are noted only here, after the cuts, so that a segment outside the window cannot
// change ts_recent. In CLOSING, LAST_ACK and TIME_WAIT both ends have already finished, so a reset
// is no error there.
verdict arrival::check_reset_and_syn() {
    note_timestamp();
    if (s.has(FLAG_RST)) {
        const tcp_state state = tp->t_state;
        if (state != CLOSING && state != LAST_ACK && state != TIME_WAIT)
            tp->so()->so_error = state == SYN_RECEIVED ? NET_CONNECTION_REFUSED : NET_CONNECTION_RESET;
        tp = tcp_close(tp);
        return DONE;
    }
    // A repeated SYN lost its flag in cut_what_is_old(); one that is left lies inside the window
    // and contradicts the connection.
    if (!s.has(FLAG_SYN)) return GO_ON;
    tp = tcp_drop(tp, NET_CONNECTION_RESET);
    return ANSWER_WITH_RESET;
}

// ---- Its acknowledgement

verdict arrival::check_ack() {
    if (!s.has(FLAG_ACK)) return DONE;
    // check_ack_of_syn() has made sure that the acknowledgement covers our SYN.
    if (tp->t_state == SYN_RECEIVED) establish();
    if (!seq_before(tp->snd_una, s.ack)) return take_old_ack();
    end_duplicates();
    if (seq_before(tp->snd_max, s.ack)) return ANSWER_WITH_ACK;

    const u32 segment = tp->t_maxseg;
    // Up to the threshold the window grows by a whole segment per acknowledgement, above it far
    // more slowly: with segments of 1460 and a window of 14600 by 146 + 182 = 328.
    // end_duplicates() must run before this, as it may still lower the window.
    const u32 growth =
        tp->snd_cwnd > tp->snd_ssthresh ? segment * segment / tp->snd_cwnd + segment / 8 : segment;
    tp->snd_cwnd = min(tp->snd_cwnd + growth, MAX_WINDOW << tp->snd_scale);
    take_new_ack();
    // The FIN has the last number sent, so it is acknowledged once snd_una reaches snd_max.
    return tp->t_flags & TF_SENTFIN && tp->snd_una == tp->snd_max ? take_ack_of_fin() : GO_ON;
}

// The peer repeats its acknowledgement for each segment that comes behind a lost one.
verdict arrival::take_old_ack() {
    if (!bare || window() != tp->snd_wnd || s.ack != tp->snd_una || !tp->t_timer[TCPT_REXMT]) {
        end_duplicates();
        return GO_ON;
    }
    if (++tp->t_dupacks < DUPLICATES_TO_RETRANSMIT) return GO_ON;
    if (tp->t_dupacks == DUPLICATES_TO_RETRANSMIT) {
        const u32 next = tp->snd_nxt;
        // This sets the window to one segment and snd_nxt back to snd_una, so tcp_output() repeats
        // just the lost segment. With the timer at 0, count_as_sent() starts it anew for that
        // copy. Afterwards snd_nxt returns to where it was, and the window counts the three
        // segments that have left the network.
        tcp_congested(tp);
        tp->t_timer[TCPT_REXMT] = 0;
        tcp_output(tp);
        tp->snd_cwnd = tp->snd_ssthresh + tp->t_maxseg * tp->t_dupacks;
        tp->snd_nxt = seq_latest(tp->snd_nxt, next);
    } else {
        tp->snd_cwnd += tp->t_maxseg;  // one more has left the network
        may_send = true;
    }
    return DONE;
}

void arrival::end_duplicates() {
    // The window was widened for each duplicate; that ends with the loss repaired, and it falls
    // back to the threshold.
    if (std::exchange(tp->t_dupacks, 0) >= DUPLICATES_TO_RETRANSMIT)
        tp->snd_cwnd = min(tp->snd_cwnd, tp->snd_ssthresh);
}

void arrival::take_new_ack() {
    // The 1 matches t_rtt, which starts at 1; tcp_round_trip() takes it off again. This goes
    // before the timer is restarted because it computes t_rxtcur.
    if (s.has_timestamp)
        tcp_round_trip(tp, s32(tcp_now - s.echo + 1));
    else if (tp->t_rtt && seq_before(tp->t_rtseq, s.ack))
        tcp_round_trip(tp, tp->t_rtt);
    if (s.ack == tp->snd_max)
        tp->t_timer[TCPT_REXMT] = 0;
    else if (!tp->t_timer[TCPT_PERSIST])
        tp->t_timer[TCPT_REXMT] = tp->t_rxtcur;

    // The difference also counts our FIN, which has a number but no byte in the ring, so the
    // window shrinks by what was really taken out.
    const u32 bytes = sbread(&tp->so()->so_snd, nullptr, s.ack - tp->snd_una);
    tp->snd_wnd -= min(bytes, tp->snd_wnd);
    tp->snd_una = s.ack;
    // After a timeout snd_nxt was set back, and the acknowledgement may cover more than has been
    // repeated since.
    tp->snd_nxt = seq_latest(tp->snd_nxt, s.ack);
    sowwakeup(tp->so());
    may_send = true;
}

verdict arrival::take_ack_of_fin() {
    if (tp->t_state == LAST_ACK) {
        tp = tcp_close(tp);
        return DONE;
    }
    if (tp->t_state == CLOSING) enter_time_wait();
    if (tp->t_state != FIN_WAIT_1) return GO_ON;
    tp->t_state = FIN_WAIT_2;
    // Nobody here can receive any more, so the wait for the peer's FIN gets a limit. Otherwise the
    // peer may go on sending for as long as it likes.
    if (tp->so()->so_state & SS_CANTRCVMORE) {
        soisdisconnected(tp->so());
        tp->t_timer[TCPT_2MSL] = MAX_IDLE;
    }
    return GO_ON;
}

// ---- The rest of it

verdict arrival::take_content() {
    if (s.has(FLAG_ACK)) update_window();
    if (tp->t_state == TIME_WAIT) return DONE;
    take_urgent_pointer();
    if (!s.length && !s.has(FLAG_FIN)) return DONE;
    // The direct way is open only when nothing waits in the queue, or bytes could overtake it.
    // Here tcp_deliver() merely asks for a delayed acknowledgement; the other way answers at once,
    // which lets the peer notice a gap.
    if (tp->t_state == ESTABLISHED && s.seq == tp->rcv_nxt && !tp->seg_next) {
        tcp_deliver(tp, s.data, s.length);
        if (s.has(FLAG_FIN)) take_fin();
    } else {
        tp->t_flags |= TF_ACKNOW;
        if (tcp_reass(tp, &s, std::exchange(m, nullptr))) take_fin();
    }
    return DONE;
}

void arrival::update_window() {
    // A segment that was overtaken on its way must not bring back an old window. Later data wins,
    // then a later acknowledgement; if both are equal, only a larger window counts.
    const bool newer = s.seq != tp->snd_wl1   ? seq_before(tp->snd_wl1, s.seq)
                       : s.ack != tp->snd_wl2 ? seq_before(tp->snd_wl2, s.ack)
                                              : window() > tp->snd_wnd;
    if (!newer) return;
    tp->snd_wnd = window();
    tp->snd_wl1 = s.seq;
    tp->snd_wl2 = s.ack;
    tp->max_sndwnd = max(tp->max_sndwnd, tp->snd_wnd);
    may_send = true;
}

// The urgent byte stays in the stream; only its place is noted.
void arrival::take_urgent_pointer() {
    socket_t* const so = tp->so();
    const u32 held = sb_cc(&so->so_rcv), urgent = s.seq + s.urgent;
    tp->rcv_up = seq_latest(tp->rcv_up, tp->rcv_nxt);
    if (!s.has(FLAG_URG) || !s.urgent || s.urgent + held > SB_MAX || !seq_before(tp->rcv_up, urgent)) return;
    tp->rcv_up = urgent;
    // Must run before the data is delivered, as it counts from the present ring and rcv_nxt. With
    // 10 bytes held, rcv_nxt 1000 and urgent 1005, the mark is 14: that many bytes come before the
    // urgent one.
    so->so_oobmark = s32(held + (urgent - tp->rcv_nxt) - 1);
    if (!so->so_oobmark) so->so_state |= SS_RCVATMARK;
    sohasoutofband(so);
}

void arrival::take_fin() {
    socantrcvmore(tp->so());
    tp->t_flags |= TF_ACKNOW;
    // A FIN takes one number, after the data. If the same segment acknowledged our own FIN,
    // check_ack() has already moved FIN_WAIT_1 to FIN_WAIT_2, so this leads to TIME_WAIT instead
    // of CLOSING.
    ++tp->rcv_nxt;
    if (tp->t_state == ESTABLISHED) tp->t_state = CLOSE_WAIT;
    if (tp->t_state == FIN_WAIT_1) tp->t_state = CLOSING;
    if (tp->t_state == FIN_WAIT_2) enter_time_wait();
}

void arrival::enter_time_wait() {
    tp->t_state = TIME_WAIT;
    for (s32& timer : tp->t_timer) timer = 0;
    tp->t_timer[TCPT_2MSL] = TIME_WAIT_TICKS;
    soisdisconnected(tp->so());
}

}  // namespace

// ---- One segment after the other

static constinit mbuf_queue arrived;
// How deeply sections are nested; changed only with the net lock held.
static u32 open_sections;

tcp_section::tcp_section(const char* file, s32 line) : _guard(file, line) { ++open_sections; }

// Only the outermost section works off the queue, and the count stays at 1 meanwhile. A
// tcp_input() called from within then only adds to the queue, which this loop picks up, so
// process() is never entered twice. The lock is a member and is released after this body.
tcp_section::~tcp_section() {
    if (open_sections == 1)
        while (mbuf* const m = arrived.pop()) arrival(m).process();
    --open_sections;
}

// Called inside another section, this leaves the segment until that one ends, so connections do
// not change under a caller that is still working on them.
void tcp_input(mbuf* m, u32) {
    const tcp_section section;
    arrived.push(m);
}

}  // namespace mv
