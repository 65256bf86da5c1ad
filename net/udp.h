// UDP, without checksums. Every user owns an endpoint, attaches it before any other call and detaches it at
// the end; one that waits for several things at once waits on the endpoint's receive object beside them, and
// then takes the datagram without waiting. The stack's start forgets the endpoints that were attached before.
#pragma once
#include "net/udp_endpoint.h"

namespace mv {

constexpr u32 UDP_BOUND = 1;
constexpr u32 UDP_MAX_PAYLOAD = 1472;  // of a datagram that is sent: an Ethernet frame carries no more

// These return 0, or -1.
int udp_attach(udp_endpoint* e);
int udp_bind(udp_endpoint* e, const sockaddr_in* address, u32 length);           // port 0: any free one
int udp_bind_reserved(udp_endpoint* e, const sockaddr_in* address, u32 length);  // port 0: one below 1024
int udp_detach(udp_endpoint* e);

// These return the bytes of one datagram: -1 when it was not sent, as one that is too long, 0 when none is
// queued. What doesn't fit the buffer is lost.
int udp_sendto(udp_endpoint* e, const void* data, u32 n, int flags, const sockaddr_in* to, u32 length);
int udp_recvfrom(udp_endpoint* e, void* buffer, u32 n, int flags, sockaddr_in* from, u32* length);
int udp_recvfrom_nowait(udp_endpoint* e, void* buffer, u32 n, int flags, sockaddr_in* from, u32* length);
inline procure_object* udp_recv_waitobj(udp_endpoint* e) { return &e->rcv_wait; }
inline void udp_recv_cancel(udp_endpoint*) {}  // ends a wait on that object

// The same without copying. A received payload is a chain of m_pktlen bytes, or null; udp_mfree takes it
// back.
mbuf* udp_mrecv(udp_endpoint* e, int flags, sockaddr_in* from, u32* length);
mbuf* udp_mrecv_nowait(udp_endpoint* e, int flags, sockaddr_in* from, u32* length);
inline procure_object* udp_mrecv_waitobj(udp_endpoint* e) { return udp_recv_waitobj(e); }
inline void udp_mrecv_cancel(udp_endpoint*) {}
void udp_mfree(udp_endpoint* e, mbuf* m);
// A buffer whose m_len is the room in it, or null. Fill it, set m_len and send it.
mbuf* udp_mget();
int udp_msend(udp_endpoint* e, mbuf* m, int flags, const sockaddr_in* to);

// For the stack, under the net lock.
void udp_init();
void udp_input(mbuf* m, u32 header_length);

}  // namespace mv
