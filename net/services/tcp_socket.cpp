#include "net/services/tcp_socket.h"

#include <utility>

#include "lib/util/log/mlog.h"
#include "net/net_lock.h"
#include "net/netutil.h"
#include "net/tcp/socket.h"

namespace mv {

// ---- Beginning and end

TCPSocket::~TCPSocket() {
    if (fd < 0) return;
    mlog_warning("Socket close forced\n");
    close();
}

int TCPSocket::create() {
    fd = socket(0, 0, 0, nullptr);
    return fd < 0 ? -1 : 0;
}

int TCPSocket::close() {
    if (fd < 0) {
        mlog_warning("TCPSocket::close already closed\n");
        return -1;
    }
    ready = connected = listener = false;
    return socket_close(std::exchange(fd, -1), nullptr);
}

bool TCPSocket::hangUp() {
    if (const net_guard guard; !std::exchange(connected, false)) return false;
    int ended_already;
    shutdown(fd, SHUT_BOTH, &ended_already);
    return true;
}

// ---- Connections

int TCPSocket::bind(const sockaddr_in* address, u32 length) { return mv::bind(fd, address, length, nullptr); }

int TCPSocket::listen(int backlog) {
    const int result = mv::listen(fd, backlog, nullptr);
    if (result == 0) listener = true;
    return result;
}

int TCPSocket::listenAt(const sockaddr_in& address, int backlog) {
    if (create() < 0) return CREATE_FAILED;
    const int result = bind(&address, sizeof address) < 0 ? BIND_FAILED
                       : listen(backlog) < 0              ? LISTEN_FAILED
                                                          : 0;
    if (result < 0) close();
    return result;
}

int TCPSocket::connect(const sockaddr_in* address, u32 length) {
    ready = false;
    const int result = mv::connect(fd, address, length, nullptr);
    if (result == 0) connected = true;
    return result;
}

int TCPSocket::connect(u32 address, u16 port) {
    const sockaddr_in peer = socket_address(address, port);
    return connect(&peer, sizeof peer);
}

int TCPSocket::connect(const char* dotted, u16 port) { return connect(inet_addr(dotted), port); }

int TCPSocket::adopt(int descriptor) {
    fd = descriptor;
    connected = fd >= 0;
    return fd;
}

int TCPSocket::accept(TCPSocket* client, sockaddr_in* peer, u32* length) {
    ready = false;
    return client->adopt(mv::accept(fd, peer, length, nullptr)) < 0 ? -1 : 0;
}

procure_object* TCPSocket::acceptBegin() { return accept_begin(fd, nullptr); }
void TCPSocket::acceptCancel() { accept_cancel(fd); }

int TCPSocket::acceptComplete(TCPSocket* client, sockaddr_in* peer, u32* length) {
    ready = false;
    return client->adopt(accept_complete(fd, peer, length, nullptr));
}

u32 TCPSocket::peerAddress() {
    sockaddr_in peer = {};
    getpeername(fd, &peer, nullptr, nullptr);
    return peer.address;
}

// ---- Data

procure_object* TCPSocket::recvBegin() { return recv_begin(fd); }
void TCPSocket::recvComplete() { recv_complete(fd); }
void TCPSocket::recvCancel() { recv_cancel(fd); }

int TCPSocket::recv(void* buffer, s32 length, int flags) {
    if (std::exchange(ready, false)) recvComplete();
    return mv::recv(fd, buffer, length, flags, nullptr);
}

int TCPSocket::send(const void* data, s32 length, int flags) {
    return length ? mv::send(fd, data, length, flags, nullptr) : 0;
}

// ---- Sets

void TCPSocket::addTo(u32* bits) const {
    if (fd >= 0) bits[fd / 32] |= 1u << fd % 32;
}

bool TCPSocket::isIn(const u32* bits) const { return fd >= 0 && bits[fd / 32] >> fd % 32 & 1; }

}  // namespace mv
