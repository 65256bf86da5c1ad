#include "net/services/select.h"

#include "net/services/tcp_socket.h"
#include "net/udp.h"
#include "zyk/clock.h"
#include "zyk/kprintf.h"

namespace mv {

// ---- The two kinds of things to wait for

static procure_object* begin_wait(TCPSocket* s) { return s->listener ? s->acceptBegin() : s->recvBegin(); }
static void cancel_wait(TCPSocket* s) { s->listener ? s->acceptCancel() : s->recvCancel(); }
static int ended(TCPSocket* s) {
    s->ready = true;
    return s->listener ? SELECT_LISTENER_ENDED : SELECT_RECEIVER_ENDED;
}

static procure_object* begin_wait(udp_endpoint* e) { return udp_recv_waitobj(e); }
static void cancel_wait(udp_endpoint* e) { udp_recv_cancel(e); }
static int ended(udp_endpoint*) { return SELECT_RECEIVER_ENDED; }

// ---- The wait

// Returns the place of the one that fired, from 1.
template <class T>
static int select(T* const* list, u32 count, select_time limit, const char* reason) {
    if (count > MAX_SELECT) {
        kprintf("Too many sockets(%d), max is %d\n", count, MAX_SELECT);
        return SELECT_TOO_MANY;
    }
    timeout_t timeout{};
    procure_object* events[1 + MAX_SELECT] = {timeout_event(&timeout)};
    timeout_in_ms(&timeout, u64(limit.seconds) * 1000 + limit.milliseconds);
    u32 begun = 0;
    while (begun < count && (events[1 + begun] = begin_wait(list[begun]))) ++begun;
    const int result = begun < count ? ended(list[begun]) : procure(int(1 + count), events, reason);

    result == SELECT_TIME_UP ? timeout_complete(&timeout) : timeout_cancel(&timeout);
    for (u32 i = 0; i < begun; ++i)
        if (int(1 + i) != result) cancel_wait(list[i]);
    return result;
}

int sock_select(TCPSocket* const* list, u32 count, select_time limit) {
    const int result = select(list, count, limit, "p1:sock select");
    if (result <= 0) return result;
    list[result - 1]->ready = true;
    return 1;
}

int udp_select(udp_endpoint* const* list, u32 count, select_time limit) {
    return select(list, count, limit, "p1:udpsock select");
}

}  // namespace mv
