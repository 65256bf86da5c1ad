// UDP. Every user owns an endpoint, attaches it before any other call and detaches it at the end; one that
// waits for several things at once waits on the endpoint's receive object beside them.
#pragma once
#include "zyk/procure.h"

namespace mv {

struct mbuf;

struct sockaddr_in {
    u8 length;  // 16
    u8 family;  // 0: IPv4
    u16 port;   // plain numbers, the address with its first octet on top
    u32 address;
    u8 zero[8];
};

struct udp_endpoint {
    udp_endpoint* next;
    u32 flags;  // bit 0: bound
    sockaddr_in local;
    mbuf* rcvq_head;  // datagrams not yet taken
    mbuf** rcvq_tail;
    u32 rcvq_bytes;
    procure_object rcv_wait;  // signalled once a datagram
};

// These return 0, or -1.
int udp_attach(udp_endpoint* e);
int udp_bind(udp_endpoint* e, const sockaddr_in* address, u32 length);  // port 0: any free one
int udp_detach(udp_endpoint* e);

// These return the bytes of one datagram: -1 when it could not be sent, 0 when none is queued.
int udp_sendto(udp_endpoint* e, const void* data, u32 n, int flags, const sockaddr_in* to, u32 length);
int udp_recvfrom_nowait(udp_endpoint* e, void* buffer, u32 n, int flags, sockaddr_in* from, u32* length);
procure_object* udp_recv_waitobj(udp_endpoint* e);
void udp_recv_cancel(udp_endpoint* e);  // ends a wait on that object

}  // namespace mv
