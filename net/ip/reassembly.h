// Datagrams that come in fragments. One must be whole 10 s after its first fragment; when too many buffers
// wait, the oldest datagram is given up sooner.
#pragma once
#include "net/mbuf.h"

namespace mv {

void ip_reassembly_init();
// Takes a fragment with a sound header, under the net lock. Returns the datagram that it completes, as a
// chain with one header, or null.
mbuf* ip_reassemble(mbuf* fragment);
void ip_slowtimo();  // every 1/2 s

}  // namespace mv
