/*
 * Puts libslirp's user-mode network at the far end of the wire and restricts it to this machine.
 * Frames from the card pass a filter and go into the library, whose answers come back through the
 * send_packet callback. poll() lets the library list its host sockets, waits for them and hands
 * back what is ready. Calls that may go deep run on a large stack of their own, because the
 * caller's may be small. The library's clock is the card's, so its timeouts follow simulated time.
 */
#include "tests/support/net/slirp_host.h"

#include <gtest/gtest.h>
#include <poll.h>
#include <slirp/libslirp.h>
#include <unistd.h>

// Follows the x86-64 System V convention: the argument stays in rdi for the function, which is in
// rsi, and rdx becomes the stack pointer. rbp keeps the old stack, since the called function must
// preserve it, and `leave` restores both.
extern "C" void call_on_stack(void* argument, void (*function)(void*), void* top);
asm(R"(
    .pushsection .text
call_on_stack:
    push %rbp
    mov %rsp, %rbp
    mov %rdx, %rsp
    call *%rsi
    leave
    ret
    .popsection
)");

namespace mv {

// Events run on whatever stack the card is on, and the library's frames are larger than some of those.
template <class Work>
static void with_room(Work work) {
    // There is one stack for all calls, so `work` must not lead to another with_room(), which
    // would start at the same top and overwrite its frames. The top is aligned to 16 bytes, as the
    // call requires.
    alignas(16) static char stack[0x80000];
    call_on_stack(
        &work, [](void* work) { (*static_cast<Work*>(work))(); }, std::end(stack));
}

static in_addr host_form(u32 address) { return {htonl(address)}; }
static const ::sockaddr_in LOOPBACK = {AF_INET, 0, host_form(INADDR_LOOPBACK), {}};

static const SlirpCb callbacks = [] {
    SlirpCb c = {};
    c.send_packet = [](const void* bytes, size_t size, void* self) {
        static_cast<SlirpHost*>(self)->send(Frame(static_cast<const char*>(bytes), size));
        return ssize_t(size);
    };
    c.guest_error = [](const char* message, void*) { ADD_FAILURE() << "libslirp: " << message; };
    // Multiplying before dividing keeps the fractions of a microsecond.
    c.clock_get_ns = [](void*) { return int64_t(board::clock_now * 1000 / board::TICKS_PER_US); };
    c.register_poll_fd = [](int fd, void*) {  // or the host would take megabytes that nobody reads
        const int size = 0x10000;
        ::setsockopt(fd, SOL_SOCKET, SO_SNDBUF, &size, sizeof size);
    };
    c.unregister_poll_fd = [](int, void*) {};
    c.notify = [](void*) {};
    return c;  // only IPv6 has timers
}();

SlirpHost::SlirpHost(const std::string& tftp_folder) {
    // Static, so that it outlives the constructor whose config points to it. It makes the
    // library's outgoing connections start from 127.0.0.1.
    static ::sockaddr_in outbound = LOOPBACK;
    SlirpConfig config = {};
    config.version = 3;
    config.in_enabled = true;
    config.vnetwork = host_form(HOST_ADDRESS & SUBNET_MASK);
    config.vnetmask = host_form(SUBNET_MASK);
    config.vhost = host_form(HOST_ADDRESS);
    config.vdhcp_start = host_form(CARD_ADDRESS);
    config.tftp_path = tftp_folder.empty() ? nullptr : tftp_folder.c_str();
    config.outbound_addr = &outbound;
    config.disable_dns = true;
    _slirp = slirp_new(&config, &callbacks, this);
}

SlirpHost::~SlirpHost() { slirp_cleanup(_slirp); }

// Binding to port 0 lets the kernel choose, and getsockname() tells which port it was. The port is
// free again once the probe is closed, so somebody else can take it before it is used; forward()
// therefore tries up to ten times.
static u16 unused_port(int type) {
    ::sockaddr_in address = LOOPBACK;
    socklen_t size = sizeof address;
    const int probe = ::socket(AF_INET, type, 0);
    EXPECT_EQ(::bind(probe, reinterpret_cast<sockaddr*>(&address), size), 0);
    ::getsockname(probe, reinterpret_cast<sockaddr*>(&address), &size);
    close(probe);
    return ntohs(address.sin_port);
}

u16 SlirpHost::forward(bool udp, u16 card_port) {
    for (int attempt = 0; attempt < 10; ++attempt) {  // another test may be quicker
        const u16 port = unused_port(udp ? SOCK_DGRAM : SOCK_STREAM);
        if (slirp_add_hostfwd(_slirp, udp, LOOPBACK.sin_addr, port, host_form(CARD_ADDRESS), card_port) == 0)
            return port;
    }
    ADD_FAILURE() << "No port is free.";
    return 0;
}

// Keeps test traffic off the real network. Of what isn't IP only ARP passes. IP must be for
// HOST_ADDRESS, or be a broadcast to UDP port 67, where BOOTP servers listen. The port is bytes 2
// and 3 of the UDP header, which a later fragment doesn't have, so fragments are never taken for
// BOOTP.
static bool stays_on_this_machine(const Frame& frame) {
    const auto ip = IpPacket::in(frame);
    if (!ip) return is_arp(frame);
    const bool bootp = ip->protocol == IPPROTO_UDP && !ip->fragment && number_at(ip->payload, 2, 2) == 67;
    return ip->to == HOST_ADDRESS || (ip->to == INADDR_BROADCAST && bootp);
}

void SlirpHost::take(const Frame& frame) {
    if (stays_on_this_machine(frame))
        with_room([&] { slirp_input(_slirp, reinterpret_cast<const u8*>(frame.data()), int(frame.size())); });
}

// The two libraries' names of what a socket may be ready for.
static int translate(int events, bool to_host) {
    static constexpr std::pair<int, int> names[] = {{SLIRP_POLL_IN, POLLIN},
                                                    {SLIRP_POLL_OUT, POLLOUT},
                                                    {SLIRP_POLL_PRI, POLLPRI},
                                                    {SLIRP_POLL_ERR, POLLERR},
                                                    {SLIRP_POLL_HUP, POLLHUP}};
    int result = 0;
    for (const auto& [slirp, host] : names)
        if (events & (to_host ? slirp : host)) result |= to_host ? host : slirp;
    return result;
}

void SlirpHost::poll(std::chrono::microseconds patience) {
    using Sockets = std::vector<pollfd>;
    // The index returned here is the library's handle for the socket; it comes back as `i` in
    // `ready`, so the order of the vector must not change in between.
    const auto add = [](int fd, int events, void* all) {
        static_cast<Sockets*>(all)->push_back({fd, short(translate(events, true)), 0});
        return int(static_cast<Sockets*>(all)->size() - 1);
    };
    const auto ready = [](int i, void* all) {
        return translate(static_cast<Sockets*>(all)->at(i).revents, false);
    };
    Sockets sockets;
    u32 unused_limit = 0;
    slirp_pollfds_fill(_slirp, &unused_limit, add, &sockets);
    // Rounds down to whole milliseconds: 1500 µs waits 1 ms, and less than 1 ms only looks.
    const int ms = int(patience.count() / 1000);
    // With no sockets and no time to wait there is nothing to ask the host, and that isn't a
    // failure. The library gets its turn in either case.
    const bool failed = (ms || !sockets.empty()) && ::poll(sockets.data(), sockets.size(), ms) < 0;
    with_room([&] { slirp_pollfds_poll(_slirp, failed, ready, &sockets); });
}

}  // namespace mv
