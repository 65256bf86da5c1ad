// What a user of UDP (net/udp.h) keeps.
#pragma once
#include "net/address.h"
#include "zyk/procure.h"

namespace mv {

struct mbuf;

struct udp_endpoint {
    udp_endpoint* next;
    u32 flags;
    sockaddr_in local;  // address 0: any
    mbuf* rcvq_head;    // datagrams not yet taken, with their headers
    mbuf** rcvq_tail;
    u32 rcvq_bytes, rcvq_buffers;
    procure_object rcv_wait;  // signalled once a datagram
};

}  // namespace mv
