// The addresses and ports of a connection, and the ring of all connections that they are looked up in. The
// ring's head is such a record too, whose local port counts the ports that were handed out. All calls need
// the net lock; those that return an int return 0 or a net_error.
#pragma once
#include "net/address.h"

namespace mv {

struct socket_t;
struct tcpcb;

struct inpcb {
    inpcb *inp_next, *inp_prev, *inp_head;
    u32 inp_faddr;  // 0: no peer
    u16 inp_fport;
    u32 inp_laddr;  // 0: any
    u16 inp_lport;  // 0: not bound
    socket_t* inp_socket;
    tcpcb* inp_ppcb;
};

void in_pcbinit(inpcb* head);
int in_pcballoc(socket_t* so, inpcb* head);
int in_pcbdetach(inpcb* inp);      // which may free the socket too
int in_pcbdisconnect(inpcb* inp);  // and detaches it when the socket has no descriptor

// The first with the fewest sides that only match because one address is 0; without `wildcards`, with none.
inpcb* in_pcblookup(inpcb* head, u32 faddr, u16 fport, u32 laddr, u16 lport, bool wildcards);
int in_pcbbind(inpcb* inp, const sockaddr_in* local);  // null, or port 0: one of 1024 to 5000
int in_pcbconnect(inpcb* inp, const sockaddr_in* peer);
int in_setsockaddr(const inpcb* inp, sockaddr_in* address);
int in_setpeeraddr(const inpcb* inp, sockaddr_in* address);

// What may be heard about a destination. None of it carries an error.
enum : u32 {
    CONTROL_QUENCH = 4,
    CONTROL_HOST_DEAD = 6,
    CONTROL_FIRST_REDIRECT = 14,
    CONTROL_LAST_REDIRECT = 17,
    CONTROL_COUNT = 22,
};
// Tells the connections with that destination, as far as they match the next three where those are not 0.
// `notify` may free the record.
void in_pcbnotify(inpcb* head, const sockaddr_in* destination, u16 fport, u32 laddr, u16 lport, u32 command,
                  void (*notify)(inpcb* inp, int error));

}  // namespace mv
