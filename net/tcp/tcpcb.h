// A connection's state in the terms of RFC 793, and what the files of TCP do to it. All calls need a
// tcp_section; those that return a tcpcb return null when they have released it. Times are in ticks of 1/2 s.
#pragma once
#include "net/net_lock.h"
#include "net/tcp/in_pcb.h"
#include "net/tcp/segment.h"
#include "net/tcp/socket_record.h"

namespace mv {

enum tcp_state : u32 {  // in an order that is compared
    CLOSED,
    LISTEN,
    SYN_SENT,
    SYN_RECEIVED,
    ESTABLISHED,
    CLOSE_WAIT,
    FIN_WAIT_1,
    CLOSING,
    LAST_ACK,
    FIN_WAIT_2,
    TIME_WAIT,
};
enum tcp_timer : u32 { TCPT_REXMT, TCPT_PERSIST, TCPT_KEEP, TCPT_2MSL, TCPT_COUNT };

enum : u32 {
    TF_ACKNOW = 0x001,
    TF_DELACK = 0x002,  // the fast timer acknowledges
    TF_NODELAY = 0x004,
    TF_NOOPT = 0x008,
    TF_SENTFIN = 0x010,
    TF_REQ_SCALE = 0x020,  // this stack never asks
    TF_RCVD_SCALE = 0x040,
};

constexpr s32 KEEP_IDLE = 14400;             // before the first probe
constexpr s32 KEEP_INTERVAL = 150;           // between probes, and the limit for setting up
constexpr s32 MAX_IDLE = 8 * KEEP_INTERVAL;  // of probing, and of FIN-WAIT-2 when nobody reads
constexpr s32 TIME_WAIT_TICKS = 120;
constexpr u32 DEFAULT_MSS = 512, MAX_WINDOW = 65535, ISS_STEP = 125000;
constexpr u8 MAX_WINDOW_SCALE = 14;

struct tcpcb {
    mbuf* seg_next;  // what has come out of order, in order
    tcp_state t_state;
    s32 t_timer[TCPT_COUNT];  // 0: not running
    s32 t_rxtshift;           // back-offs
    s32 t_rxtcur;             // the time-out of a retransmission
    u32 t_dupacks;
    u32 t_maxseg;
    bool t_force;  // a window is being probed
    u32 t_flags;
    const tcp_header* t_template;  // `ends`, once there is a peer
    tcp_header ends;
    inpcb* t_inpcb;

    u32 snd_una, snd_nxt, snd_up, snd_wl1, snd_wl2, iss, snd_wnd;
    u32 rcv_wnd, rcv_nxt, rcv_up, irs;
    u32 rcv_adv;  // the furthest edge of a window that was offered
    u32 snd_max;  // the furthest that was sent
    u32 snd_cwnd, snd_ssthresh;
    u32 max_sndwnd;

    s32 t_idle;  // since the last segment came
    s32 t_shut;  // since the peer's window has been too small for what waits, without a break
    s32 t_rtt;   // since t_rtseq was sent, from 1; 0: nothing is timed
    u32 t_rtseq;
    s32 t_srtt, t_rttvar;  // the round trip times 32, its variance times 16
    s32 t_rttmin;
    s32 t_softerror;  // reported in place of a time-out

    u8 snd_scale, rcv_scale, request_r_scale, requested_s_scale;
    u32 ts_recent, ts_recent_age, last_ack_sent;

    socket_t* so() const { return t_inpcb->inp_socket; }
    u32 offered() const { return seq_latest(rcv_adv, rcv_nxt) - rcv_nxt; }  // what is left of the window
};

extern inpcb tcb;              // the head of all connections
extern inpcb* tcp_last_inpcb;  // the last one that a segment came for, or the head
extern u32 tcp_iss, tcp_now;

// Holds the net lock for work on connections. A segment to 127.0.0.1 comes back while its sender is still at
// work: it waits for the end of the outermost section.
class tcp_section {
  public:
    explicit tcp_section(const char* file = __builtin_FILE(), s32 line = __builtin_LINE());
    ~tcp_section();

  private:
    net_guard _guard;
};

// ---- tcpcb.cpp: beginning and end
tcpcb* tcp_newtcpcb(inpcb* inp);  // null: none is free
int tcp_attach(socket_t* so);
const tcp_header* tcp_template(tcpcb* tp);
void tcp_open(tcpcb* tp, tcp_state state, u32 iss);  // towards the peer in its inpcb; nothing is sent yet
tcpcb* tcp_usrclosed(tcpcb* tp);                     // nothing more will be sent
tcpcb* tcp_disconnect(tcpcb* tp);
tcpcb* tcp_drop(tcpcb* tp, int error);  // with a reset
tcpcb* tcp_close(tcpcb* tp);
void tcp_notify(inpcb* inp, int error);
void tcp_quench(inpcb* inp, int error = 0);

// ---- tcp_reassembly.cpp
// Appends bytes at rcv_nxt to the receive ring.
void tcp_deliver(tcpcb* tp, const u8* data, u32 length);
// Takes a segment that lies within the window, or with null none, and delivers what is in order now. True:
// the peer's FIN is next. The buffer is kept or freed.
bool tcp_reass(tcpcb* tp, const tcp_segment* segment, mbuf* m);
void tcp_reass_flush(tcpcb* tp);

// ---- tcp_output.cpp
int tcp_output(tcpcb* tp);  // what the state and the windows allow; 0 or an error of ip_output
u32 tcp_mss(tcpcb* tp, u32 offer);
// A segment without data: with `m`, the buffer of a received one, back to its sender; else as `header` says.
void tcp_respond(const tcpcb* tp, const tcp_header& header, mbuf* m, u32 ack, u32 seq, u8 flags);

// ---- tcp_timers.cpp
void tcp_round_trip(tcpcb* tp, s32 rtt);  // one was measured
void tcp_congested(tcpcb* tp);            // a segment was lost: slow start, up to half the window
void tcp_setpersist(tcpcb* tp);
tcpcb* tcp_timers(tcpcb* tp, tcp_timer expired);

}  // namespace mv
