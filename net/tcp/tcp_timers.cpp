// A connection's four timers, and the estimate of its round trip that two of them go by.
#include <assert.h>

#include "bsp/time/ts_printf.h"
#include "lib/util/number.h"
#include "net/netutil.h"
#include "net/tcp/socket.h"
#include "net/tcp/tcp.h"
#include "net/tcp/tcpcb.h"

namespace mv {

// Counts down the timers of the connections and sets how long they run. tcp_slowtimo() walks the
// list of connections, tick() counts in half seconds, and an expired timer goes through
// tcp_timers() to its handler, which returns null if it released the connection. The input side
// feeds tcp_round_trip(), whose estimate gives the timeout t_rxtcur and, through tcp_setpersist(),
// the pause between window probes. tcp_fasttimo() sends the acknowledgements that were put off.
constexpr s32 MAX_TIMEOUT = 128, MAX_BACK_OFFS = 12;

static s32 backed_off(const tcpcb* tp, s32 ticks) { return ticks << min(tp->t_rxtshift, 6); }

// ---- The round trip

static s32 base_timeout(const tcpcb* tp) { return max((tp->t_srtt / 8 + tp->t_rttvar) / 4, tp->t_rttmin); }

// t_srtt holds the mean in 1/32 ticks, and rtt is one too high. A first value of 6 gives 192 and
// 48, so a timeout of (24 + 48) / 4 = 18 ticks. If 11 follows, delta is 40 - 24 = 16, which makes
// 208 and 52, and the timeout 19.
void tcp_round_trip(tcpcb* tp, s32 rtt) {
    constexpr s32 LONGEST = 0x7FFF;  // the peer's echo of a timestamp can say anything
    rtt = clamp(rtt, 1, LONGEST);
    if (tp->t_srtt) {
        const s32 delta = (rtt - 1) * 4 - tp->t_srtt / 8;
        tp->t_srtt = max(tp->t_srtt + delta, 1);
        tp->t_rttvar = max(tp->t_rttvar + abs(delta) - tp->t_rttvar / 4, 1);
    } else {
        tp->t_srtt = rtt * 32;
        tp->t_rttvar = rtt * 8;
    }
    tp->t_rtt = tp->t_rxtshift = tp->t_softerror = 0;
    tp->t_rxtcur = min(max(base_timeout(tp), rtt + 2), MAX_TIMEOUT);
}

// ---- The timers

void tcp_congested(tcpcb* tp) {
    // Half of the window in use, in whole segments and at least two: 8000 with segments of 1460
    // gives 2 * 1460 = 2920.
    tp->snd_ssthresh = max(min(tp->snd_wnd, tp->snd_cwnd) / 2 / tp->t_maxseg, 2u) * tp->t_maxseg;
    tp->snd_cwnd = tp->t_maxseg;
    tp->snd_nxt = tp->snd_una;
    tp->t_rtt = 0;  // an acknowledgement would not say which copy it answers
}

static tcpcb* retransmit(tcpcb* tp) {
    if (tp->t_rxtshift == MAX_BACK_OFFS) return tcp_drop(tp, NET_TIMEOUT);
    ++tp->t_rxtshift;
    // Twice as long each time: from a base of 18 ticks 36, 72, then the limit of 128. As the timer
    // runs already, count_as_sent() leaves it alone.
    tp->t_timer[TCPT_REXMT] = tp->t_rxtcur = min(backed_off(tp, base_timeout(tp)), MAX_TIMEOUT);
    if (tp->t_rxtshift > 3) {  // the estimate is of no use any more: the next measurement replaces it
        tp->t_rttvar += tp->t_srtt / 32;
        tp->t_srtt = 0;
    }
    tcp_congested(tp);
    tp->t_dupacks = 0;
    ts_printf("*** TCP RETX --> %s:%u\n", inet_ntoa(tp->t_inpcb->inp_faddr), tp->t_inpcb->inp_fport);
    tcp_output(tp);
    return tp;
}

void tcp_setpersist(tcpcb* tp) {
    constexpr s32 SHORTEST = 10, LONGEST = 120;
    assert(tp->t_timer[TCPT_REXMT] == 0);
    // With no mean yet and a t_rttvar of 48 the pauses are 24, 48 and 96 ticks, then 120.
    tp->t_timer[TCPT_PERSIST] = clamp(backed_off(tp, (tp->t_srtt / 4 + tp->t_rttvar) / 2), SHORTEST, LONGEST);
    if (tp->t_rxtshift < MAX_BACK_OFFS) ++tp->t_rxtshift;
}

// The peer may take its time as long as it answers and somebody here still has the socket.
static tcpcb* probe_window(tcpcb* tp) {
    const bool nobody_waits = tp->so()->so_state & SS_NOFDREF;
    // With the socket still held, both the time of probing and the peer's silence must reach
    // MAX_IDLE; without a holder the time of probing alone decides.
    if (min(tp->t_shut, nobody_waits ? tp->t_shut : tp->t_idle) >= MAX_IDLE) return tcp_drop(tp, NET_TIMEOUT);
    // Before tcp_output(), because count_as_sent() knows a probe by the running timer and then
    // does not advance snd_nxt.
    tcp_setpersist(tp);
    tp->t_force = true;
    tcp_output(tp);
    tp->t_force = false;
    return tp;
}

static tcpcb* keep_alive(tcpcb* tp) {
    // Before ESTABLISHED this timer is the limit for setting up, started by tcp_open(). Later each
    // segment that arrives restarts it, so it runs out only after a silence.
    const bool probing = tp->t_state == ESTABLISHED && tp->so()->so_options & SOCKET_KEEP_ALIVE;
    if (tp->t_state < ESTABLISHED || (probing && tp->t_idle >= KEEP_IDLE + MAX_IDLE))
        return tcp_drop(tp, NET_TIMEOUT);
    // An old sequence number makes the peer answer.
    if (probing) tcp_respond(tp, *tp->t_template, nullptr, tp->rcv_nxt, tp->snd_una - 1, FLAG_ACK);
    tp->t_timer[TCPT_KEEP] = probing ? KEEP_INTERVAL : KEEP_IDLE;
    return tp;
}

static tcpcb* end_waiting(tcpcb* tp) {
    // In FIN_WAIT_2 the same timer only looks again at intervals, until the peer has been silent
    // for long enough.
    if (tp->t_state == TIME_WAIT || tp->t_idle > MAX_IDLE) return tcp_close(tp);
    tp->t_timer[TCPT_2MSL] = KEEP_INTERVAL;
    return tp;
}

tcpcb* tcp_timers(tcpcb* tp, tcp_timer expired) {
    // Indexed by the timer's number, so the handlers must stand in the order of tcp_timer.
    static constexpr tcpcb* (*HANDLERS[TCPT_COUNT])(tcpcb*) = {retransmit, probe_window, keep_alive,
                                                               end_waiting};
    return HANDLERS[expired](tp);
}

// ---- The clocks

static void tick(tcpcb* tp) {
    for (const tcp_timer timer : {TCPT_REXMT, TCPT_PERSIST, TCPT_KEEP, TCPT_2MSL})
        if (tp->t_timer[timer] && --tp->t_timer[timer] == 0 && !tcp_timers(tp, timer)) return;
    for (s32* const time : {&tp->t_idle, &tp->t_shut})
        if (*time < std::numeric_limits<s32>::max()) ++*time;
    if (!tp->t_timer[TCPT_PERSIST]) tp->t_shut = 0;
    if (tp->t_rtt) ++tp->t_rtt;
}

void tcp_slowtimo() {
    const tcp_section section;
    if (tcb.inp_next == &tcb) return;
    for (inpcb *inp = tcb.inp_next, *next; inp != &tcb; inp = next) {
        // Read before tick(), which may release this connection.
        next = inp->inp_next;
        tick(inp->inp_ppcb);
    }
    tcp_iss += ISS_STEP;
    ++tcp_now;
}

void tcp_fasttimo() {
    const tcp_section section;
    for (inpcb* inp = tcb.inp_next; inp != &tcb; inp = inp->inp_next) {
        tcpcb* const tp = inp->inp_ppcb;
        if (!(tp->t_flags & TF_DELACK)) continue;
        // Turned into an immediate one, since TF_DELACK alone does not make tcp_output() send.
        // tcp_output() releases no connection, so the walk can go on from inp.
        tp->t_flags = (tp->t_flags & ~TF_DELACK) | TF_ACKNOW;
        tcp_output(tp);
    }
}

}  // namespace mv
