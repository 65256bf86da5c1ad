#include "net/services/discovery.h"

#include "lib/util/bytes.h"
#include "net/netutil.h"
#include "net/udp.h"
#include "zyk/kprintf.h"
#include "zyk/kthread.h"

namespace mv {

constexpr u16 REQUEST_PORT = 9669, REPLY_PORT = 9670;

u32 discovery_main(void* endpoint) {
    udp_endpoint* const e = static_cast<udp_endpoint*>(endpoint);
    for (;;) {
        u8 id[4];
        sockaddr_in peer;
        u32 length = sizeof peer;
        if (udp_recvfrom(e, id, sizeof id, 0, &peer, &length) < int(sizeof id)) continue;
        kprintf("Recv'd req id %lu from %s:%u\n", load_be32(id), inet_ntoa(peer.address), peer.port);
        peer.port = REPLY_PORT;
        kprintf("Send req id %lu to %s:%u\n", load_be32(id), inet_ntoa(peer.address), peer.port);
        if (udp_sendto(e, id, sizeof id, 0, &peer, sizeof peer) < 0) puts("discovery_main udp error");
    }
}

int discovery_start(int priority) {
    static udp_endpoint endpoint;
    static kthread_t thread;
    const sockaddr_in local = socket_address(0, REQUEST_PORT);
    udp_attach(&endpoint);
    if (udp_bind(&endpoint, &local, sizeof local) < 0) {
        udp_detach(&endpoint);
        return -1;
    }
    kthread_create_stack(&thread, "disco", priority, discovery_main, &endpoint, 0x8000);
    return 0;
}

}  // namespace mv
