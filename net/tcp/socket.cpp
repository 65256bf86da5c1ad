/*
 * Turns calls on descriptor numbers into work on socket records. For an open descriptor, on_socket
 * finds the record, counts itself in so_users, takes the ring's mutex and then the net lock, runs
 * the call's lambda and lets the record go; report turns a negative result into -1 and an error.
 * Waiting happens inside the lambda with the net lock given up, so state is tested again after it.
 * The begin calls register a wait without blocking, and a complete or a cancel settles it.
 */
#include "net/tcp/socket.h"

#include <assert.h>

#include <cstring>
#include <utility>

#include "lib/util/number.h"
#include "net/net_lock.h"
#include "net/netutil.h"
#include "net/tcp/socket_record.h"
#include "net/tcp/tcp.h"
#include "zyk/kprintf.h"

namespace mv {

// ---- Descriptors

static struct {
    bool in_use;
    socket_t* so;  // null too while it is being made or closed
} descriptors[MAX_DESCRIPTORS];

// Marks the lowest free number at once, while its `so` is still null, so hold refuses it until a
// record is there. Needs the net lock.
static int take_descriptor() {
    for (int fd = 0; fd < MAX_DESCRIPTORS; ++fd)
        if (!std::exchange(descriptors[fd].in_use, true)) return fd;
    return -1;
}

// ---- What all calls do. Inside, a result below 0 is a net_error with a minus.

static int report(const char* call, int* err, int result) {
    net_lock_check_free(__FILE__, __LINE__);
    if (result >= 0) return result;
    if (err)
        *err = -result;
    else
        kprintf("%s: errno = %d\n", call, -result);
    return -1;
}

static socket_t* hold(int fd) {
    net_lock_check_free(__FILE__, __LINE__);
    const net_guard guard;
    // As u32, -1 becomes 4294967295 and fails the same test as a number that is too high.
    socket_t* const so = u32(fd) < MAX_DESCRIPTORS ? descriptors[fd].so : nullptr;
    if (so) ++so->so_users;
    return so;
}

// Does the work with the net lock, and with the mutex of a ring if one is named. The record stays meanwhile,
// even when another thread closes it.
template <class Work>
static int on_socket(int fd, Work work, sockbuf socket_t::*ring = nullptr) {
    // The count from hold bridges the gap in which the net lock is free: the ring's mutex has to
    // be taken before that lock, and may be long in coming.
    socket_t* const so = hold(fd);
    if (!so) return -NET_INVALID_PARAMETER;
    if (ring) sb_lock(&(so->*ring));
    const net_guard guard;
    const int result = work(so);
    if (ring) sb_unlock(&(so->*ring));
    --so->so_users;
    // If the socket was closed meanwhile, its record can go back to the pool here, so the ring's
    // mutex must be released before.
    sofree(so);
    return result;
}

static int take_error(socket_t* so) { return -std::exchange(so->so_error, 0); }

// Takes back a signal that has come but was not waited for.
static void consume(procure_object* event, const char* reason) {
    if (event->count > 0) procure_one(event, reason);
}

// ---- Beginning and end

static int open_descriptor(u32 type) {
    const net_guard guard;
    const int fd = take_descriptor();
    if (fd < 0) return -NET_TOO_MANY_FILES;
    // socreate may give up the net lock to wait for a record. The number is already taken by then,
    // so no other thread gets it.
    const int error = socreate(type, &descriptors[fd].so);
    if (error) descriptors[fd] = {};
    return error ? -error : fd;
}

int socket(int, int type, int, int* err) {
    net_lock_check_free(__FILE__, __LINE__);
    return report("socket", err, open_descriptor(u32(type)));
}

int socket_close(int fd, int* err) {
    const auto work = [fd](socket_t* so) -> int {
        if (descriptors[fd].so != so) return -NET_INVALID_PARAMETER;  // another thread was quicker
        // soclose can linger without the net lock. From here new calls find no socket, yet in_use
        // keeps the number from being handed out until the close is over, even if it ends with an
        // error.
        descriptors[fd].so = nullptr;
        const int error = soclose(so);
        descriptors[fd] = {};
        return -error;
    };
    return report("socket_close", err, on_socket(fd, work));
}

int shutdown(int fd, int how, int* err) {
    const auto work = [how](socket_t* so) -> int {
        if (how < SHUT_RECEIVING || how > SHUT_BOTH) return -NET_INVALID_PARAMETER;
        if (how & SHUT_RECEIVING) socantrcvmore(so);
        return how & SHUT_SENDING ? -tcp_usrreq(so, REQUEST_SHUTDOWN) : 0;
    };
    return report("shutdown", err, on_socket(fd, work));
}

int setsockopt(int fd, int level, u32 name, const void* value, u32 length, int* err) {
    const auto work = [=](socket_t* so) -> int {
        // 0x18 & 0x17 leaves 0x10, so two options at once are refused. The upper limit below keeps
        // SOCKET_LISTENING out of reach.
        const bool one_bit = name && !(name & (name - 1));
        if (level != SOCKET_LEVEL || !one_bit || name > SOCKET_LINGER) return -NET_NO_PROTOCOL_OPTION;
        // Starts from the present seconds, so an option that brings only `on` writes so_linger
        // back unchanged.
        socket_linger given = {0, so->so_linger};
        const u32 size = name == SOCKET_LINGER ? sizeof given : sizeof given.on;
        if (!value || length < size) return -NET_INVALID_PARAMETER;
        std::memcpy(&given, value, size);
        so->so_linger = given.seconds;
        so->so_options = given.on ? so->so_options | name : so->so_options & ~name;
        return 0;
    };
    return report("setsockopt", err, on_socket(fd, work));
}

// ---- Addresses and connections

int bind(int fd, const sockaddr_in* address, u32, int* err) {
    sockaddr_in local = address ? *address : socket_address(0);
    return report("bind", err,
                  on_socket(fd, [&](socket_t* so) { return -tcp_usrreq(so, REQUEST_BIND, &local); }));
}

int connect(int fd, const sockaddr_in* address, u32, int* err) {
    const auto work = [peer = *address](socket_t* so) mutable -> int {
        if (so->so_state & (SS_ISCONNECTED | SS_ISCONNECTING)) return -NET_IS_CONNECTED;
        int result = -tcp_usrreq(so, REQUEST_CONNECT, &peer);
        while (!result && so->so_state & SS_ISCONNECTING && !so->so_error) so_sleep(so, 0);
        // Cleared after a failure too, or the next connect would be told that the socket is
        // connected already.
        so->so_state &= ~SS_ISCONNECTING;
        if (!result) result = take_error(so);
        return result || so->so_state & SS_ISCONNECTED ? result : -NET_CONNECTION_ABORTED;
    };
    return report("connect", err, on_socket(fd, work));
}

int getsockname(int fd, sockaddr_in* address, u32*, int* err) {
    const auto work = [address](socket_t* so) { return -tcp_usrreq(so, REQUEST_SOCKADDR, address); };
    return report("getsockname", err, on_socket(fd, work));
}

int getpeername(int fd, sockaddr_in* address, u32*, int* err) {
    const auto work = [address](socket_t* so) {
        return so->so_state & SS_ISCONNECTED ? -tcp_usrreq(so, REQUEST_PEERADDR, address)
                                             : -NET_NOT_CONNECTED;
    };
    return report("getpeername", err, on_socket(fd, work));
}

// ---- Accepting

int listen(int fd, int backlog, int* err) {
    constexpr int MAX_BACKLOG = 5;
    const auto work = [backlog](socket_t* so) {
        if (const int error = tcp_usrreq(so, REQUEST_LISTEN)) return -error;
        so->so_options |= SOCKET_LISTENING;
        so->so_qlimit = clamp(backlog, 0, MAX_BACKLOG);
        return 0;
    };
    return report("listen", err, on_socket(fd, work));
}

static bool has_ended(const socket_t* head) { return !head->so_qlen && head->so_state & SS_CANTRCVMORE; }

static int take_connection(socket_t* so, sockaddr_in* peer) {
    if (has_ended(so)) so->so_error = NET_CONNECTION_ABORTED;
    if (so->so_error) return take_error(so);
    // accept waits until this holds; accept_complete relies on its caller having waited for the
    // event.
    assert(so->so_qlen > 0);
    // Taken before the connection leaves the queue, so when the table is full it stays there for a
    // later accept.
    const int fd = take_descriptor();
    if (fd < 0) return -NET_TOO_MANY_FILES;
    descriptors[fd].so = so = sodequeue(so);
    assert(so->so_state & SS_NOFDREF);
    so->so_state &= ~SS_NOFDREF;
    if (peer && !(so->so_state & SS_ISDISCONNECTED)) tcp_usrreq(so, REQUEST_ACCEPT, peer);
    return fd;
}

int accept(int fd, sockaddr_in* peer, u32*, int* err) {
    const auto work = [peer](socket_t* so) -> int {
        if (!(so->so_options & SOCKET_LISTENING)) return -NET_INVALID_PARAMETER;
        while (!so->so_qlen && !has_ended(so)) so_sleep(so, 0);
        return take_connection(so, peer);
    };
    return report("accept", err, on_socket(fd, work));
}

procure_object* accept_begin(int fd, int* err) {
    procure_object* event = nullptr;
    const auto work = [&event](socket_t* so) -> int {
        if (!(so->so_options & SOCKET_LISTENING)) return -NET_INVALID_PARAMETER;
        if (has_ended(so)) return -NET_CONNECTION_ABORTED;
        // Counts the caller as a sleeper though it doesn't sleep yet, so the next so_wakeup
        // signals so_sleep for it. With a connection already queued, that happens at once.
        ++so->so_sleepers;
        if (so->so_qlen) so_wakeup(so);
        event = &so->so_sleep;
        return 0;
    };
    report("accept_begin", err, on_socket(fd, work));
    return event;
}

int accept_complete(int fd, sockaddr_in* peer, u32*, int* err) {
    return report("accept_complete", err,
                  on_socket(fd, [peer](socket_t* so) { return take_connection(so, peer); }));
}

void accept_cancel(int fd) {
    on_socket(fd, [](socket_t* so) {
        // Still counted means that no signal was sent, and leaving the count is enough. Otherwise
        // one may be pending, and the next sleeper would wake for nothing.
        if (so->so_sleepers > 0)
            --so->so_sleepers;
        else
            consume(&so->so_sleep, "p:so_sleepcan");
        return 0;
    });
}

// ---- Sending

static int sosend(socket_t* so, const u8* data, s32 length) {
    if (length < 0) return -NET_INVALID_PARAMETER;
    u32 sent = 0;
    do {
        if (so->so_state & SS_CANTSENDMORE) return -NET_BROKEN_PIPE;
        if (so->so_error) return -so->so_error;
        if (!(so->so_state & SS_ISCONNECTED)) return -NET_NOT_CONNECTED;
        // Even a short send waits for this much room. The net lock is given up meanwhile but the
        // ring's mutex isn't, so the bytes of two sends don't mix.
        if (sbspace(&so->so_snd) < so->so_snd.sb_lowat) {
            sbwait(&so->so_snd);
        } else {
            sent += sbappend(&so->so_snd, data + sent, u32(length) - sent);
            if (const int error = tcp_usrreq(so, REQUEST_SEND)) return -error;
        }
    } while (sent < u32(length));
    return length;
}

int send(int fd, const void* data, s32 length, int, int* err) {
    const auto work = [=](socket_t* so) { return sosend(so, static_cast<const u8*>(data), length); };
    return report("send", err, on_socket(fd, work, &socket_t::so_snd));
}

// ---- Receiving

static bool is_readable(const socket_t* so) { return sb_cc(&so->so_rcv) >= so->so_rcv.sb_lowat; }
static bool has_peer(const socket_t* so) { return so->so_state & (SS_ISCONNECTED | SS_ISCONNECTING); }

static int soreceive(socket_t* so, void* buffer, s32 length) {
    if (length < 0) return -NET_INVALID_PARAMETER;
    // Data comes first: what arrived before an error or the end is still delivered, and only then
    // do these show.
    while (!is_readable(so)) {
        if (so->so_error) return take_error(so);
        if (so->so_state & SS_CANTRCVMORE) return 0;
        if (!has_peer(so)) return -NET_NOT_CONNECTED;
        if (!length) return 0;
        sbwait(&so->so_rcv);
    }
    const u32 count = sbread(&so->so_rcv, buffer, u32(length));
    // The ring outlives the connection, so so_pcb may be null while there are still bytes to read.
    if (so->so_pcb) tcp_usrreq(so, REQUEST_RCVD);
    return int(count);
}

int recv(int fd, void* buffer, s32 length, int, int* err) {
    const auto work = [=](socket_t* so) { return soreceive(so, buffer, length); };
    return report("recv", err, on_socket(fd, work, &socket_t::so_rcv));
}

procure_object* recv_begin(int fd) {
    procure_object* event = nullptr;
    const auto work = [&event](socket_t* so) {
        // In these cases soreceive would report an error or the end, so the event stays null.
        if (!is_readable(so) && (so->so_error || so->so_state & SS_CANTRCVMORE || !has_peer(so))) return 0;
        // Registers the wait as sbwait does. If bytes are there already, sorwakeup clears the flag
        // again and signals at once.
        so->so_rcv.sb_flags = SB_WAITING;
        if (is_readable(so)) sorwakeup(so);
        event = &so->so_rcv.sb_wait;
        return 0;
    };
    on_socket(fd, work, &socket_t::so_rcv);
    return event;
}

void recv_complete(int fd) {
    // There is nothing to undo: the wake-up cleared sb_flags, and the caller's wait took the
    // signal.
    on_socket(fd, [](socket_t*) { return 0; });
}

void recv_cancel(int fd) {
    on_socket(fd, [](socket_t* so) {
        // A flag still set means that no signal was sent, and clearing it is enough. If it was
        // clear, a signal may be pending and has to be taken back.
        if (!std::exchange(so->so_rcv.sb_flags, 0)) consume(&so->so_rcv.sb_wait, "p:sbwaitcan");
        return 0;
    });
}

void socket_dump(int fd) {
    on_socket(fd, [](socket_t* so) {
        socket_dump(so);
        return 0;
    });
}

}  // namespace mv
