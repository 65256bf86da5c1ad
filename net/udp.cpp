#include "net/udp.h"

namespace mv {

// As long as the network stack is not started: no datagram comes, and there is no buffer to send one.

int udp_attach(udp_endpoint* e) {
    *e = {};
    e->rcvq_tail = &e->rcvq_head;
    procure_object_init(&e->rcv_wait, 0);
    return 0;
}
int udp_bind(udp_endpoint*, const sockaddr_in*, u32) { return 0; }
int udp_detach(udp_endpoint*) { return 0; }
int udp_sendto(udp_endpoint*, const void*, u32, int, const sockaddr_in*, u32) { return -1; }
int udp_recvfrom_nowait(udp_endpoint*, void*, u32, int, sockaddr_in*, u32*) { return 0; }
procure_object* udp_recv_waitobj(udp_endpoint* e) { return &e->rcv_wait; }
void udp_recv_cancel(udp_endpoint*) {}

}  // namespace mv
