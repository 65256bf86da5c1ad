#include "net/services/bootp.h"

#include <cstring>

#include "lib/util/bytes.h"
#include "lib/util/number.h"
#include "net/ifmgr.h"
#include "net/net_lock.h"
#include "net/netutil.h"
#include "net/udp.h"
#include "zyk/clock.h"
#include "zyk/kprintf.h"
#include "zyk/timebase.h"

namespace mv {

enum : u32 {  // where a message's fields are
    OP = 0,
    HTYPE = 1,
    HLEN = 2,
    HOPS = 3,
    XID = 4,
    SECS = 8,
    CIADDR = 12,
    YIADDR = 16,
    SIADDR = 20,
    GIADDR = 24,
    CHADDR = 28,
    SNAME = 44,
    BOOT_FILE = 108,
    VEND = 236,
    MESSAGE_SIZE = 300,
};
enum : u8 { BOOTREQUEST = 1, BOOTREPLY = 2 };
constexpr u16 SERVER_PORT = 67, CLIENT_PORT = 68;

void bootp_dump(const char* label, const u8* message) {
    const u8 op = message[OP];
    const char* const kind = op == BOOTREQUEST ? "BOOTREQUEST" : op == BOOTREPLY ? "BOOTREPLY" : "UNKNOWN";
    kprintf("bootp: %s %s htype=%u hlen=%u hops=%u xid=%u secs=%u\n", label, kind, message[HTYPE],
            message[HLEN], message[HOPS], load_be32(message + XID), load_be16(message + SECS));
    const auto address = [&](u32 field) { return inet_ntoa(load_be32(message + field)); };
    kprintf("ciaddr=%s yiaddr=%s siaddr=%s giaddr=%s\n", address(CIADDR), address(YIADDR), address(SIADDR),
            address(GIADDR));
    kprintf("chaddr=");
    for (u32 i = 0; i < min<u32>(message[HLEN], SNAME - CHADDR); ++i)
        kprintf("%s%x", i ? ":" : "", message[CHADDR + i]);
    kprintf(" sname=%.64s file=%.128s vend=...\n", message + SNAME, message + BOOT_FILE);
}

static u16 seconds_since_first_request() {
    static const u64 first_ms = uptime_ms();
    return u16((uptime_ms() - first_ms) / 1000);
}

static void send_request(udp_endpoint* e, const ether_softc* port, u32 xid) {
    constexpr u8 ETHERNET = 1, NO_OPTIONS[] = {99, 130, 83, 99, 255};
    constexpr sockaddr_in servers = socket_address(BROADCAST_ADDRESS, SERVER_PORT);
    u8 message[MESSAGE_SIZE] = {BOOTREQUEST, ETHERNET, MAC_SIZE};
    store_be32(message + XID, xid);
    store_be16(message + SECS, seconds_since_first_request());
    std::memcpy(message + CHADDR, port->hwaddr, MAC_SIZE);
    std::memcpy(message + VEND, NO_OPTIONS, sizeof NO_OPTIONS);
    bootp_dump("send", message);
    udp_sendto(e, message, sizeof message, 0, &servers, sizeof servers);
}

// Waits for a message from a server's port that has all its fixed fields. False: the time is up.
static bool receive_reply(udp_endpoint* e, u32 ms, u8 (&message)[VEND]) {
    timeout_t limit;
    timeout_in_ms(&limit, ms);
    procure_object* events[] = {timeout_event(&limit), udp_recv_waitobj(e)};
    while (procure(2, events, "p1:bootp") == 1) {
        kprintf("bootp: received packet\n");
        sockaddr_in from = {};
        u32 length = sizeof from;
        const int n = udp_recvfrom_nowait(e, message, sizeof message, 0, &from, &length);
        if (from.port != SERVER_PORT) {
            kprintf("bootp: wrong port %u\n", from.port);
        } else if (n == sizeof message) {
            timeout_cancel(&limit);
            return true;
        }
    }
    timeout_complete(&limit);
    udp_recv_cancel(e);
    return false;
}

static void take_offer(ether_softc* port, const u8* reply) {
    const u32 address = load_be32(reply + YIADDR), relay = load_be32(reply + GIADDR);
    kprintf("ip address %s netmask %s", inet_ntoa(address), inet_ntoa(class_mask(address)));
    if (relay) kprintf(" gateway %s", inet_ntoa(relay));
    putchar('\n');
    const net_guard guard;
    set_if_address(port, address, class_mask(address));
}

static bool ask(udp_endpoint* e, ether_softc* port) {
    constexpr u32 ATTEMPTS = 20;
    const u32 xid = u32(tb_now());
    u32 ms = 125;
    for (u32 attempt = 0; attempt < ATTEMPTS; ++attempt) {
        kprintf("bootp: timeout in %u ms\n", ms);
        send_request(e, port, xid);
        u8 reply[VEND];
        if (!receive_reply(e, ms, reply)) {
            kprintf("bootp: timeout, retrying\n");
            ms = ms < 1000 ? ms + ms / 2 : 1000;
            continue;
        }
        bootp_dump("recv", reply);
        if (reply[OP] == BOOTREPLY && load_be32(reply + XID) == xid) {
            take_offer(port, reply);
            return true;
        }
        kprintf("bootp: XID mismatch\n");
    }
    return false;
}

int bootp() {
    puts("BOOTP");
    ether_softc* const port = Ifmgr::instance().Get_default();
    if (!port) return 0;
    constexpr sockaddr_in local = socket_address(0, CLIENT_PORT);
    udp_endpoint endpoint;
    udp_attach(&endpoint);
    port->interface->if_accept_all = true;  // the reply goes to the address that it offers
    const bool answered = udp_bind(&endpoint, &local, sizeof local) == 0 && ask(&endpoint, port);
    port->interface->if_accept_all = false;
    udp_detach(&endpoint);
    return answered;
}

}  // namespace mv
