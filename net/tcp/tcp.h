// TCP as the rest of the stack sees it: segments from IP, the network thread's two clocks, and the requests
// of the sockets (net/tcp/socket.h). Each call takes the net lock, which the caller may hold already.
#pragma once
#include "net/address.h"

namespace mv {

struct mbuf;
struct socket_t;

void tcp_init();
void tcp_input(mbuf* m, u32 header_length);  // a datagram in one buffer
void tcp_slowtimo();                         // every 1/2 s
void tcp_fasttimo();                         // every 1/10 s
// What was heard about a destination; `ip` is the datagram of ours that it answers, or null.
void tcp_ctlinput(u32 command, const sockaddr_in* destination, const u8* ip);

enum tcp_request : u32 {
    REQUEST_ATTACH = 1,
    REQUEST_BIND,
    REQUEST_LISTEN,
    REQUEST_DETACH,
    REQUEST_ABORT,
    REQUEST_ACCEPT,
    REQUEST_CONNECT,
    REQUEST_DISCONNECT,
    REQUEST_SHUTDOWN,
    REQUEST_SEND,  // the send ring has more
    REQUEST_RCVD,  // the receive ring has less
    REQUEST_SOCKADDR,
    REQUEST_PEERADDR,
};
int tcp_usrreq(socket_t* so, tcp_request request, sockaddr_in* address = nullptr);  // 0 or a net_error

}  // namespace mv
