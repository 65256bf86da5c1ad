/*
 * Carries socket records from creation to release. Free ones are chained through so_head; socreate
 * waits for one, while sonewconn gives up if there is none and otherwise queues the new connection
 * at its listener. Changes of state update so_state, move a connection that is set up to the queue
 * for accept, and wake whoever waits. Several holders share a record, so sofree is tried when one
 * lets go and does nothing while another remains.
 */
#include "net/tcp/socket_record.h"

#include <assert.h>

#include "lib/util/number.h"
#include "net/net_lock.h"
#include "net/netutil.h"
#include "net/tcp/socket.h"
#include "net/tcp/tcp.h"
#include "zyk/clock.h"
#include "zyk/kprintf.h"

namespace mv {

// ---- The pool

static socket_t records[MAX_SOCKETS];
// Each record has two rings of its own, found by its index: 16 MiB in all for 512 records.
static u8 ring_memory[MAX_SOCKETS][2][SB_MAX];
static socket_t* free_records;
static u32 allocation_waiters;

// Built on first use: a thread may wait on it before the stack starts.
static procure_object* record_freed() {
    static procure_object event;
    [[maybe_unused]] static const bool built = (procure_object_init(&event, 0), true);
    return &event;
}

static void give_back(socket_t* so) {
    so->so_head = free_records;
    free_records = so;
    // One freed record wakes one thread. The count drops here and not in that thread, so a second
    // record freed before it runs wakes another.
    if (!allocation_waiters) return;
    --allocation_waiters;
    procure_signal_one(record_freed());
}

static socket_t* take_record(u32 type) {
    socket_t* const so = free_records;
    free_records = so->so_head;
    *so = {};
    so->so_type = type;
    so->so_snd.sb_data = ring_memory[so - records][0];
    so->so_rcv.sb_data = ring_memory[so - records][1];
    procure_object_init(&so->so_sleep, 0);
    return so;
}

void socket_init() {
    free_records = nullptr;
    for (socket_t& so : records) give_back(&so);
}

int socreate(u32 type, socket_t** made) {
    // A loop, because sonewconn may take the freed record before this thread has the net lock
    // again.
    while (!free_records) {
        ++allocation_waiters;
        const net_pause pause;
        procure_one(record_freed(), "p:allocsock");
    }
    socket_t* const so = take_record(type);
    const int error = tcp_usrreq(so, REQUEST_ATTACH);
    if (error) give_back(so);
    *made = error ? nullptr : so;
    return error;
}

int soreserve(socket_t* so, u32 send_size, u32 receive_size) {
    constexpr u32 SEND_LOW_WATER = 2048;
    sbreserve(&so->so_snd, send_size);
    sbreserve(&so->so_rcv, receive_size);
    if (!so->so_rcv.sb_lowat) so->so_rcv.sb_lowat = 1;
    // sbreserve leaves the low-water marks alone, so one set earlier stays, capped at the ring's
    // size. With none set, a size of 4096 gives 2048.
    so->so_snd.sb_lowat = min(so->so_snd.sb_lowat ? so->so_snd.sb_lowat : SEND_LOW_WATER, send_size);
    return 0;
}

// ---- A listener's queues

namespace {
// A list through pointers to members: in the listener `next` leads to the first connection, in a
// connection to the one behind it. With a single so_head, a socket can be in one queue at a time.
struct queue {
    socket_t* socket_t::*next;
    s32 socket_t::*length;

    void append(socket_t* head, socket_t* so) const {
        socket_t* last = head;
        while (last->*next) last = last->*next;
        last->*next = so;
        so->so_head = head;
        ++(head->*length);
    }
    bool remove(socket_t* so) const {  // false: it is not in this one
        socket_t* before = so->so_head;
        while (before && before->*next != so) before = before->*next;
        if (!before) return false;
        before->*next = so->*next;
        --(so->so_head->*length);
        so->*next = so->so_head = nullptr;
        return true;
    }
};
constexpr queue SETTING_UP = {&socket_t::so_q0, &socket_t::so_q0len};
constexpr queue COMPLETED = {&socket_t::so_q, &socket_t::so_qlen};
}  // namespace

static void offer(socket_t* head, socket_t* so) {
    COMPLETED.append(head, so);
    sorwakeup(head);
    so_wakeup(head);
}

socket_t* sonewconn(socket_t* head, u32 state) {
    // A limit of 5 gives 15 / 2 = 7, so an eighth connection still gets in and a ninth doesn't; a
    // limit of 0 lets in one.
    if (head->so_q0len + head->so_qlen > 3 * head->so_qlimit / 2 || !free_records) return nullptr;
    socket_t* const so = take_record(head->so_type);
    so->so_state = head->so_state | SS_NOFDREF | state;
    so->so_options = head->so_options & ~SOCKET_LISTENING;
    so->so_linger = head->so_linger;
    so->so_aux = head->so_aux;
    if (tcp_usrreq(so, REQUEST_ATTACH)) {
        give_back(so);
        return nullptr;
    }
    // A state other than 0 offers it to accept at once; with 0 it waits for soisconnected.
    state ? offer(head, so) : SETTING_UP.append(head, so);
    return so;
}

// The queue must not be empty. Afterwards no queue holds the socket, so the caller has to give it
// a descriptor or free it.
socket_t* sodequeue(socket_t* head) {
    socket_t* const so = head->so_q;
    COMPLETED.remove(so);
    return so;
}

// ---- The end

void sofree(socket_t* so) {
    if (so->so_pcb || !(so->so_state & SS_NOFDREF) || so->so_users) return;
    // A connection that waits for accept stays, since remove doesn't find it among those being set
    // up. One of those is unlinked and goes.
    if (so->so_head && !SETTING_UP.remove(so)) return;
    socantrcvmore(so);
    give_back(so);
}

int soabort(socket_t* so) { return tcp_usrreq(so, REQUEST_ABORT); }

static void abort_queued(socket_t* head) {
    while (head->so_q0) soabort(head->so_q0);
    while (head->so_q) {
        soabort(head->so_q);
        sofree(sodequeue(head));
    }
}

static int disconnect(socket_t* so) {
    if ((so->so_state & (SS_ISCONNECTED | SS_ISDISCONNECTING)) == SS_ISCONNECTED)
        if (const int error = tcp_usrreq(so, REQUEST_DISCONNECT)) return error;
    // Lasts until SS_ISCONNECTED is cleared, which soisdisconnecting leaves set. A wake-up that
    // doesn't clear it starts the full time anew.
    while (so->so_options & SOCKET_LINGER && so->so_state & SS_ISCONNECTED)
        if (const int error = so_sleep(so, so->so_linger)) return error;
    return 0;
}

int soclose(socket_t* so) {
    if (so->so_options & SOCKET_LISTENING) abort_queued(so);
    const int first_error = so->so_pcb ? disconnect(so) : 0;
    // Tested again, as the connection may be gone after disconnect. A timeout there doesn't stop
    // the detach.
    const int second_error = so->so_pcb ? tcp_usrreq(so, REQUEST_DETACH) : 0;
    assert((so->so_state & SS_NOFDREF) == 0);
    so->so_state |= SS_NOFDREF;
    sofree(so);
    return first_error ? first_error : second_error;
}

// ---- Changes of state

static void change(socket_t* so, u32 clear, u32 set) { so->so_state = (so->so_state & ~clear) | set; }

static void wake_all(socket_t* so) {
    so_wakeup(so);
    sowwakeup(so);
    sorwakeup(so);
}

void soisconnecting(socket_t* so) { change(so, SS_ISCONNECTED | SS_ISDISCONNECTING, SS_ISCONNECTING); }

void soisconnected(socket_t* so) {
    change(so, SS_ISCONNECTING | SS_ISDISCONNECTING, SS_ISCONNECTED);
    // Read first, since remove clears so_head. Without a listener it is null, remove fails, and
    // the socket's own waiters are woken.
    socket_t* const head = so->so_head;
    SETTING_UP.remove(so) ? offer(head, so) : wake_all(so);
}

void soisdisconnecting(socket_t* so) {
    change(so, SS_ISCONNECTING, SS_ISDISCONNECTING | SS_CANTSENDMORE | SS_CANTRCVMORE);
    wake_all(so);
}

void soisdisconnected(socket_t* so) {
    change(so, SS_ISCONNECTED | SS_ISCONNECTING | SS_ISDISCONNECTING,
           SS_ISDISCONNECTED | SS_CANTSENDMORE | SS_CANTRCVMORE);
    wake_all(so);
}

void socantsendmore(socket_t* so) {
    so->so_state |= SS_CANTSENDMORE;
    sowwakeup(so);
}

void socantrcvmore(socket_t* so) {
    so->so_state |= SS_CANTRCVMORE;
    sorwakeup(so);
}

// ---- Sleeping

static bool woken_in_time(socket_t* so, s32 seconds) {
    const net_pause pause;
    if (seconds <= 0) {
        procure_one(&so->so_sleep, "p1:so_sleep");
        return true;
    }
    timeout_t limit{};
    timeout_in_s(&limit, u32(seconds));
    return procure_until(&so->so_sleep, &limit, "p1:so_sleep");
}

int so_sleep(socket_t* so, s32 seconds) {
    ++so->so_sleepers;
    if (woken_in_time(so, seconds)) return 0;
    // Still counted: no signal was sent, so the place is given up. If so_wakeup has already
    // counted this thread out, its signal must be taken below, or the next sleep would end at
    // once.
    if (so->so_sleepers > 0) {
        --so->so_sleepers;
        return NET_TIMEOUT;
    }
    procure_one(&so->so_sleep, "p:so_sleep");  // the signal came before the lock did
    return 0;
}

void so_wakeup(socket_t* so) {
    // Signals go only to counted sleepers, so a wake-up with nobody waiting leaves none behind for
    // a later sleep.
    for (; so->so_sleepers > 0; --so->so_sleepers) procure_signal_one(&so->so_sleep);
}

// ---- For the console

void socket_dump(const socket_t* so) {
    kprintf("%p: state:%d  error:%d rxd:%d txd:%d\n", so, so->so_state, so->so_error, sb_cc(&so->so_rcv),
            sb_cc(&so->so_snd));
}

void socket_dump_pool() {
    const net_guard guard;
    for (const socket_t& so : records) socket_dump(&so);
    u32 count = 0;
    for (const socket_t* so = free_records; so; so = so->so_head) ++count;
    kprintf("Free: %d (%p) Max: %d\n", count, free_records, MAX_SOCKETS);
}

}  // namespace mv
