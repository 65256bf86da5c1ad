// What a socket is inside: the record from a pool of 512, the queues of a listener, and the changes of state
// that TCP reports. All calls need the net lock. A record is free again once its descriptor, its connection,
// its place in a listener's queue and the calls under way on it are all gone.
#pragma once
#include "net/tcp/sockbuf.h"

namespace mv {

struct inpcb;

constexpr u32 MAX_SOCKETS = 512;

enum : u32 {
    SS_NOFDREF = 0x01,  // it has no descriptor
    SS_ISCONNECTED = 0x02,
    SS_ISCONNECTING = 0x04,
    SS_ISDISCONNECTING = 0x08,
    SS_CANTSENDMORE = 0x10,
    SS_CANTRCVMORE = 0x20,
    SS_RCVATMARK = 0x40,
    SS_ISDISCONNECTED = 0x80,
};
constexpr u32 SOCKET_LISTENING = 0x80000000;  // among the options

struct socket_t {
    u32 so_type, so_options, so_state;
    inpcb* so_pcb;      // null once the connection is released
    socket_t* so_head;  // the listener in whose queue it is; while it is free, the next free one
    // A listener's first connection that is being set up, and its first that waits to be accepted; a queued
    // one's next.
    socket_t *so_q0, *so_q;
    s32 so_q0len, so_qlen, so_qlimit;
    u32 so_aux;
    s32 so_error;
    s32 so_oobmark;  // bytes in the ring before the urgent one
    s32 so_linger;   // seconds
    sockbuf so_snd, so_rcv;
    s32 so_sleepers;
    procure_object so_sleep;  // connected, disconnected, or one to accept
    u32 so_users;             // calls under way
};

void socket_init();
int socreate(u32 type, socket_t** made);  // waits for a free record; 0 or a net_error
// For a connection that comes to a listener; null: its queues are full, or no record is free.
socket_t* sonewconn(socket_t* head, u32 state);
socket_t* sodequeue(socket_t* head);  // the first that waits to be accepted
int soreserve(socket_t* so, u32 send_size, u32 receive_size);
int soabort(socket_t* so);
int soclose(socket_t* so);
void sofree(socket_t* so);  // unless something still holds it

void soisconnecting(socket_t* so);
void soisconnected(socket_t* so);
void soisdisconnecting(socket_t* so);
void soisdisconnected(socket_t* so);
void socantsendmore(socket_t* so);
void socantrcvmore(socket_t* so);
inline void sohasoutofband(socket_t*) {}

int so_sleep(socket_t* so, s32 seconds);  // 0 seconds: no limit. 0, or NET_TIMEOUT
void so_wakeup(socket_t* so);             // all its sleepers
inline void sorwakeup(socket_t* so) { sbwakeup(&so->so_rcv); }
inline void sowwakeup(socket_t* so) { sbwakeup(&so->so_snd); }

void socket_dump(const socket_t* so);
void socket_dump_pool();

}  // namespace mv
