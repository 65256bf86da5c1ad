/*
 * Opens, feeds and drains a TCP socket of the host without ever blocking the thread that simulates
 * the card. Each descriptor is made non-blocking on its way in, and the waiting is done by
 * eventually(), which sleeps on the card's clock between tries so that the other end can make
 * progress. A listening object turns into its first connection in accept(). Reading remembers in
 * _ended that the connection is over, which ends later waits early.
 */
#include "tests/support/net/host_stream.h"

#include <arpa/inet.h>
#include <fcntl.h>
#include <gtest/gtest.h>
#include <netinet/tcp.h>
#include <poll.h>
#include <unistd.h>

#include <chrono>
#include <utility>

#include "zyk/clock.h"

namespace mv {

bool eventually(const std::function<bool()>& holds) {
    using namespace std::chrono;
    for (const auto end = steady_clock::now() + 10s; steady_clock::now() < end; sleep_ms(1))
        if (holds()) return true;
    return false;
}

static int prepared(int socket) {
    const int on = 1;
    fcntl(socket, F_SETFL, O_NONBLOCK);
    ::setsockopt(socket, IPPROTO_TCP, TCP_NODELAY, &on, sizeof on);
    return socket;
}

// The comparison is exact on purpose: a refused connection reports POLLERR or POLLHUP beside
// POLLOUT, and so counts as a failure even though poll() returned.
static bool becomes_ready(int socket, short event) {
    pollfd asked = {socket, event, 0};
    return eventually([&] { return ::poll(&asked, 1, 0) > 0; }) && asked.revents == event;
}

HostStream::HostStream(int socket)
    : _socket(prepared(socket < 0 ? ::socket(AF_INET, SOCK_STREAM, 0) : socket)) {}

void HostStream::close() {
    if (_socket >= 0) ::close(std::exchange(_socket, -1));
}

void HostStream::connect(u16 port, u32 address) {
    const ::sockaddr_in to = {AF_INET, htons(port), {htonl(address)}, {}};
    (void)::connect(_socket, reinterpret_cast<const sockaddr*>(&to), sizeof to);
    EXPECT_TRUE(becomes_ready(_socket, POLLOUT));
}

u16 HostStream::listen(u32 address) {
    ::sockaddr_in own = {AF_INET, 0, {htonl(address)}, {}};
    socklen_t size = sizeof own;
    EXPECT_EQ(::bind(_socket, reinterpret_cast<sockaddr*>(&own), size), 0);
    EXPECT_EQ(::listen(_socket, 1), 0);
    ::getsockname(_socket, reinterpret_cast<sockaddr*>(&own), &size);
    return ntohs(own.sin_port);
}

void HostStream::accept() {
    // A listening socket becomes readable once a connection is queued. The accepted descriptor
    // then replaces the listening one, which is closed.
    EXPECT_TRUE(becomes_ready(_socket, POLLIN));
    ::close(std::exchange(_socket, prepared(::accept(_socket, nullptr, nullptr))));
}

size_t HostStream::send_some(const char* data, size_t size) {
    return size_t(std::max<ssize_t>(::send(_socket, data, size, MSG_NOSIGNAL), 0));
}

void HostStream::send(const Bytes& data) {
    size_t sent = 0;
    EXPECT_TRUE(eventually(
        [&] { return (sent += send_some(data.data() + sent, data.size() - sent)) == data.size(); }));
}

Bytes HostStream::receive_some(size_t most) {
    static char data[0x10000];
    const ssize_t count = ::recv(_socket, data, std::min(most, sizeof data), 0);
    // Zero is the peer's orderly end and EAGAIN means nothing yet. Other errors, such as a reset,
    // end the stream too, or receive() would wait its full 10 s.
    if (count == 0 || (count < 0 && errno != EAGAIN)) _ended = true;
    return {data, size_t(std::max<ssize_t>(count, 0))};
}

Bytes HostStream::receive(size_t size) {
    Bytes all;
    eventually([&] { return (all += receive_some(size - all.size())).size() == size || _ended; });
    return all;
}

}  // namespace mv
