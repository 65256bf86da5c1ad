// A connection's beginning and end, and the requests of its socket.
#include "net/tcp/tcpcb.h"

#include <assert.h>

#include "net/ip/ip.h"
#include "net/tcp/slot_pool.h"
#include "net/tcp/socket.h"
#include "net/tcp/tcp.h"

namespace mv {

// Creates, opens and ends connections and carries out what sockets ask for. A connection is a
// pair: the inpcb holds its ends and is linked into the ring that starts at tcb, the tcpcb comes
// from a fixed pool and holds the protocol's state. tcp_usrreq() takes the requests in a
// tcp_section, so segments that arrive meanwhile are handled after the request is done. Functions
// that return a tcpcb give null once it has been released, and the caller must then leave the old
// pointer alone. The ring is empty while tcb points to itself.
constinit inpcb tcb = {&tcb, &tcb, nullptr, 0, 0, 0, 0, nullptr, nullptr};
constinit inpcb* tcp_last_inpcb = &tcb;
u32 tcp_iss, tcp_now;

static slot_pool<tcpcb, MAX_SOCKETS> pool;

void tcp_init() {
    const net_guard guard;
    tcp_iss = 1;
    in_pcbinit(&tcb);
}

// ---- The beginning

tcpcb* tcp_newtcpcb(inpcb* inp) {
    constexpr s32 DEFAULT_ROUND_TRIP = 6, MIN_TIMEOUT = 2;
    tcpcb* const tp = pool.take();
    if (!tp) return nullptr;
    tp->t_inpcb = inp;
    tp->t_maxseg = DEFAULT_MSS;
    // 12 ticks, or 6 seconds, until something has been measured. t_rttvar agrees with it: without
    // a mean, 48 / 4 is 12 as well.
    tp->t_rxtcur = 2 * DEFAULT_ROUND_TRIP;
    tp->t_rttvar = 8 * DEFAULT_ROUND_TRIP;
    tp->t_rttmin = MIN_TIMEOUT;
    // As good as no limit; tcp_mss() brings the congestion window down to one segment when the SYN
    // is exchanged.
    tp->snd_cwnd = tp->snd_ssthresh = MAX_WINDOW << MAX_WINDOW_SCALE;
    return inp->inp_ppcb = tp;
}

int tcp_attach(socket_t* so) {
    soreserve(so, SB_MAX, SB_MAX);
    if (const int error = in_pcballoc(so, &tcb)) return error;
    if (tcp_newtcpcb(so->so_pcb)) return 0;
    // The extra user keeps in_pcbdetach() from freeing the socket along with the pcb.
    ++so->so_users;  // the socket is the caller's to free
    in_pcbdetach(so->so_pcb);
    --so->so_users;
    return NET_NO_BUFFERS;
}

// Copies the ends, so it must run after in_pcbconnect() has settled them.
const tcp_header* tcp_template(tcpcb* tp) {
    const inpcb* const inp = tp->t_inpcb;
    tp->ends = {inp->inp_laddr, inp->inp_faddr, inp->inp_lport, inp->inp_fport};
    return &tp->ends;
}

// Expects the addresses to be set. The scale chosen is the smallest with which MAX_WINDOW covers
// the receive ring. The KEEP timer limits the time for setting up, and moving tcp_iss on gives the
// next connection other numbers.
void tcp_open(tcpcb* tp, tcp_state state, u32 iss) {
    tp->t_template = tcp_template(tp);
    while (MAX_WINDOW << tp->request_r_scale < tp->so()->so_rcv.sb_size) ++tp->request_r_scale;
    tp->t_state = state;
    tp->t_timer[TCPT_KEEP] = KEEP_INTERVAL;
    tp->snd_una = tp->snd_nxt = tp->snd_max = tp->snd_up = tp->iss = iss;
    tcp_iss += ISS_STEP;
}

// ---- The end

tcpcb* tcp_close(tcpcb* tp) {
    inpcb* const inp = tp->t_inpcb;
    tcp_reass_flush(tp);
    pool.free(tp);
    inp->inp_ppcb = nullptr;
    soisdisconnected(inp->inp_socket);
    if (tcp_last_inpcb == inp) tcp_last_inpcb = &tcb;
    in_pcbdetach(inp);
    return nullptr;
}

tcpcb* tcp_drop(tcpcb* tp, int error) {
    if (tp->t_state >= SYN_RECEIVED) {
        // The state CLOSED makes tcp_output() send RST with ACK. Before SYN_RECEIVED the peer has
        // no connection to be told about, so nothing is sent.
        tp->t_state = CLOSED;
        sbread(&tp->so()->so_snd, nullptr, SB_MAX);  // the reset goes alone
        tcp_output(tp);
    }
    // A network error noted earlier explains a timeout better than the timeout itself.
    tp->so()->so_error = error == NET_TIMEOUT && tp->t_softerror ? tp->t_softerror : error;
    return tcp_close(tp);
}

// Only moves the state on; the FIN goes out when tcp_output() reaches the end of the send ring.
// The comparisons rely on the order of the states, in which FIN_WAIT_2 and TIME_WAIT come last.
tcpcb* tcp_usrclosed(tcpcb* tp) {
    if (tp->t_state < SYN_RECEIVED) return tcp_close(tp);
    if (tp->t_state <= ESTABLISHED) tp->t_state = FIN_WAIT_1;
    if (tp->t_state == CLOSE_WAIT) tp->t_state = LAST_ACK;
    if (tp->t_state == FIN_WAIT_2) tp->t_timer[TCPT_2MSL] = MAX_IDLE;
    if (tp->t_state >= FIN_WAIT_2) soisdisconnected(tp->so());
    return tp;
}

tcpcb* tcp_disconnect(tcpcb* tp) {
    socket_t* const so = tp->so();
    if (tp->t_state < ESTABLISHED) return tcp_close(tp);
    // Lingering for no time at all means giving up at once: a reset goes out and unsent data is
    // dropped.
    if (so->so_options & SOCKET_LINGER && !so->so_linger) return tcp_drop(tp, 0);
    soisdisconnecting(so);
    // Cannot get null here, since tcp_usrclosed() releases only below SYN_RECEIVED.
    tcp_output(tcp_usrclosed(tp));
    return tp;
}

// ---- Requests

static int attach(socket_t* so) {
    constexpr s32 DEFAULT_LINGER_S = 120;
    if (so->so_pcb) return NET_IS_CONNECTED;
    if (const int error = tcp_attach(so)) return error;
    if (so->so_options & SOCKET_LINGER && !so->so_linger) so->so_linger = DEFAULT_LINGER_S;
    return 0;
}

static int begin_listening(tcpcb* tp) {
    if (tp->t_state > LISTEN) return NET_INVALID_PARAMETER;
    tp->t_state = LISTEN;
    return tp->t_inpcb->inp_lport ? 0 : in_pcbbind(tp->t_inpcb, nullptr);
}

static int begin_connecting(tcpcb* tp, const sockaddr_in* peer) {
    if (tp->t_state != CLOSED && tp->t_state != SYN_SENT) return NET_INVALID_PARAMETER;
    if (!tp->t_inpcb->inp_lport) in_pcbbind(tp->t_inpcb, nullptr);
    if (const int error = in_pcbconnect(tp->t_inpcb, peer)) return error;
    soisconnecting(tp->so());
    // After in_pcbconnect(), whose addresses go into the template. The state SYN_SENT is what
    // makes tcp_output() send a SYN.
    tcp_open(tp, SYN_SENT, tcp_iss);
    return tcp_output(tp);
}

int tcp_usrreq(socket_t* so, tcp_request request, sockaddr_in* address) {
    const tcp_section section;
    inpcb* const inp = so->so_pcb;
    // The one request that comes before there is a pcb, so it is handled before the test for one.
    if (request == REQUEST_ATTACH) return attach(so);
    if (!inp) return NET_INVALID_PARAMETER;
    tcpcb* const tp = inp->inp_ppcb;
    assert(tp != 0);
    switch (request) {
        case REQUEST_BIND:
            return in_pcbbind(inp, address);
        case REQUEST_LISTEN:
            return begin_listening(tp);
        case REQUEST_CONNECT:
            return begin_connecting(tp, address);
        case REQUEST_SEND:
        case REQUEST_RCVD:
            // After reading, this sends only if the window has opened far enough to be worth
            // telling the peer.
            return tcp_output(tp);
        case REQUEST_SHUTDOWN:
            socantsendmore(so);
            return tcp_usrclosed(tp) ? tcp_output(tp) : 0;
        case REQUEST_DETACH:
        case REQUEST_DISCONNECT:
            // The connection may be gone after this, so tp is not used again.
            tcp_disconnect(tp);
            return 0;
        case REQUEST_ABORT:
            tcp_drop(tp, NET_CONNECTION_ABORTED);
            return 0;
        case REQUEST_SOCKADDR:
            return in_setsockaddr(inp, address);
        case REQUEST_ACCEPT:
        case REQUEST_PEERADDR:
            return in_setpeeraddr(inp, address);
        default:
            panic("tcp_usrreq");
    }
}

// ---- News of a destination

void tcp_quench(inpcb* inp, int) { inp->inp_ppcb->snd_cwnd = inp->inp_ppcb->t_maxseg; }

void tcp_notify(inpcb* inp, int error) {
    tcpcb* const tp = inp->inp_ppcb;
    socket_t* const so = inp->inp_socket;
    const bool may_pass = error == NET_HOST_UNREACHABLE || error == NET_HOST_DOWN || error == NET_UNREACHABLE;
    // Routes come and go, and an established connection outlives that; its own timers decide when
    // to give up.
    if (tp->t_state == ESTABLISHED && may_pass) return;
    // While opening, an error reaches the socket only after more than three repetitions and an
    // earlier error. Until then it is kept for tcp_drop() to report.
    const bool hopeless = tp->t_state < ESTABLISHED && tp->t_rxtshift > 3 && tp->t_softerror;
    (hopeless ? so->so_error : tp->t_softerror) = error;
    so_wakeup(so);
    sorwakeup(so);
    sowwakeup(so);
}

void tcp_ctlinput(u32 command, const sockaddr_in* destination, const u8* ip) {
    if (command != CONTROL_QUENCH) return;
    const tcp_section section;
    if (!ip) return in_pcbnotify(&tcb, destination, 0, 0, 0, command, tcp_quench);
    // The datagram is one of ours, so its source port is the local one, at offset 0 of the TCP
    // header, and the peer's port follows at 2.
    const u8* const ports = ip + ip_header_length(ip);
    in_pcbnotify(&tcb, destination, load_be16(ports + 2), ip_source(ip), load_be16(ports), command,
                 tcp_quench);
}

}  // namespace mv
