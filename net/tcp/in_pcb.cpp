#include "net/tcp/in_pcb.h"

#include "net/ifmgr.h"
#include "net/tcp/slot_pool.h"
#include "net/tcp/socket.h"
#include "net/tcp/socket_record.h"
#include "zyk/timebase.h"

namespace mv {

constexpr u16 FIRST_FREE_PORT = 1024, LAST_FREE_PORT = 5000;

// ---- The ring

static slot_pool<inpcb, 1024> pool;

void in_pcbinit(inpcb* head) {
    *head = {};
    head->inp_next = head->inp_prev = head;
    head->inp_lport = u16(FIRST_FREE_PORT + u32(tb_now()) % (LAST_FREE_PORT - FIRST_FREE_PORT));
}

int in_pcballoc(socket_t* so, inpcb* head) {
    inpcb* const inp = pool.take();
    if (!inp) return NET_NO_BUFFERS;
    inp->inp_head = inp->inp_prev = head;
    inp->inp_next = head->inp_next;
    inp->inp_next->inp_prev = head->inp_next = inp;
    inp->inp_socket = so;
    so->so_pcb = inp;
    return 0;
}

int in_pcbdetach(inpcb* inp) {
    inp->inp_socket->so_pcb = nullptr;
    sofree(inp->inp_socket);
    inp->inp_prev->inp_next = inp->inp_next;
    inp->inp_next->inp_prev = inp->inp_prev;
    pool.free(inp);
    return 0;
}

int in_pcbdisconnect(inpcb* inp) {
    inp->inp_faddr = inp->inp_fport = 0;
    return inp->inp_socket->so_state & SS_NOFDREF ? in_pcbdetach(inp) : 0;
}

inpcb* in_pcblookup(inpcb* head, u32 faddr, u16 fport, u32 laddr, u16 lport, bool wildcards) {
    inpcb* best = nullptr;
    u32 to_beat = wildcards ? 3 : 1;
    for (inpcb* inp = head->inp_next; inp != head && to_beat; inp = inp->inp_next) {
        if (inp->inp_lport != lport) continue;
        if (inp->inp_laddr && laddr && inp->inp_laddr != laddr) continue;
        if (inp->inp_faddr && faddr && (inp->inp_faddr != faddr || inp->inp_fport != fport)) continue;
        const u32 count = u32(!inp->inp_laddr != !laddr) + u32(!inp->inp_faddr != !faddr);
        if (count >= to_beat) continue;
        best = inp;
        to_beat = count;
    }
    return best;
}

// ---- Addresses and ports

static u32 sharing(const inpcb* inp) {
    return inp->inp_socket->so_options & (SOCKET_REUSE_ADDRESS | SOCKET_REUSE_PORT);
}

// There are more such ports than records.
static u16 free_port(const inpcb* inp) {
    u16& port = inp->inp_head->inp_lport;
    do port = port < FIRST_FREE_PORT || port >= LAST_FREE_PORT ? FIRST_FREE_PORT : port + 1;
    while (in_pcblookup(inp->inp_head, 0, 0, inp->inp_laddr, port, !sharing(inp)));
    return port;
}

static bool is_taken(const inpcb* inp, const sockaddr_in& local) {
    const inpcb* const other = in_pcblookup(inp->inp_head, 0, 0, local.address, local.port, !sharing(inp));
    u32 shared_by = sharing(inp) & SOCKET_REUSE_ADDRESS;
    if (shared_by && is_multicast(local.address)) shared_by |= SOCKET_REUSE_PORT;
    return other && !(sharing(other) & shared_by);
}

int in_pcbbind(inpcb* inp, const sockaddr_in* local) {
    if (inp->inp_lport || inp->inp_laddr) return NET_INVALID_PARAMETER;
    const sockaddr_in wanted = local ? *local : socket_address(0);
    if (wanted.port && is_taken(inp, wanted)) return NET_ADDRESS_IN_USE;
    inp->inp_laddr = wanted.address;
    inp->inp_lport = wanted.port ? wanted.port : free_port(inp);
    return 0;
}

static u32 own_address_towards(u32 peer) {
    const Ifmgr& interfaces = Ifmgr::instance();
    u32 unit;
    const ether_softc* const port =
        interfaces.Find_on_link(peer, &unit) ? interfaces.Get(unit) : interfaces.Get_default();
    return port ? port->address : 0;
}

int in_pcbconnect(inpcb* inp, const sockaddr_in* peer) {
    const u32 local = inp->inp_laddr ? inp->inp_laddr : own_address_towards(peer->address);
    // With an address of 0 the record would take the segments of other connections.
    if (!peer->port || !peer->address || !local) return NET_ADDRESS_NOT_AVAILABLE;
    if (in_pcblookup(inp->inp_head, peer->address, peer->port, local, inp->inp_lport, false))
        return NET_ADDRESS_IN_USE;
    if (!inp->inp_lport) inp->inp_lport = free_port(inp);
    inp->inp_laddr = local;
    inp->inp_faddr = peer->address;
    inp->inp_fport = peer->port;
    return 0;
}

int in_setsockaddr(const inpcb* inp, sockaddr_in* address) {
    *address = socket_address(inp->inp_laddr, inp->inp_lport);
    return 0;
}

int in_setpeeraddr(const inpcb* inp, sockaddr_in* address) {
    *address = socket_address(inp->inp_faddr, inp->inp_fport);
    return 0;
}

// ---- News of a destination

void in_pcbnotify(inpcb* head, const sockaddr_in* destination, u16 fport, u32 laddr, u16 lport, u32 command,
                  void (*notify)(inpcb*, int)) {
    const bool redirect = command >= CONTROL_FIRST_REDIRECT && command <= CONTROL_LAST_REDIRECT;
    if (command >= CONTROL_COUNT || redirect || destination->family != FAMILY_IPV4 || !destination->address)
        return;
    const auto passes = [&](u32 filter, u32 value) {
        return !filter || filter == value || command == CONTROL_HOST_DEAD;
    };
    for (inpcb *inp = head->inp_next, *next; inp != head; inp = next) {
        next = inp->inp_next;
        if (inp->inp_faddr == destination->address && passes(fport, inp->inp_fport) &&
            passes(laddr, inp->inp_laddr) && passes(lport, inp->inp_lport))
            notify(inp, 0);
    }
}

}  // namespace mv
