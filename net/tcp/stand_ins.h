// What the stack calls of TCP and its sockets, which are not built yet: segments are dropped.
#pragma once
#include "net/mbuf.h"

namespace mv {

// With the net lock held.
inline void socket_init() {}
inline void tcp_init() {}
inline void tcp_input(mbuf* m, u32 /*header_length*/) { m_freem(m); }  // a datagram in one buffer

// Without it.
inline void tcp_slowtimo() {}  // every 1/2 s
inline void tcp_fasttimo() {}  // every 1/10 s

}  // namespace mv
