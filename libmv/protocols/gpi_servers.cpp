/*
 * Each server runs one thread that waits for a new caller and for data from its present client at
 * the same time, and handles whichever comes first. Messages go out from other threads: the sender
 * thread, woken by gpic_notify, serves the real inputs, and whoever calls vgpic_send serves the
 * virtual ones. Both look at the connected flag of the client that the server's thread replaces
 * and closes.
 */
#include "libmv/protocols/gpi_servers.h"

#include <cstring>

#include "net/services/tcp_socket.h"
#include "zyk/clock.h"
#include "zyk/kprintf.h"
#include "zyk/kthread.h"

namespace mv {

namespace {

struct PushServer {
    const char *name, *client_name, *wait_reason;
    u16 port;
    TCPSocket listener = {}, client = {};
    kthread_t thread = {};
    bool running = false;

    u32 run();
    void serve();
};

procure_object gpi_changed;
PushServer gpic = {"gpic", "gpim_sock", "p:gpi event", GPI_PORT};
PushServer vgpic = {"vgpic", "vgpim_sock", "p:vgpi event", VGPI_PORT};

u32 PushServer::run() {
    const auto failed = [this](const char* step, int result) {
        if (result < 0) kprintf("%s: failed to %s(%d)\n", name, step, result);
        return result < 0;
    };
    const sockaddr_in address = socket_address(0, port);
    // The first step that fails ends the chain and the thread, and running stays false.
    if (failed("create", listener.create()) || failed("bind", listener.bind(&address, sizeof address)) ||
        failed("listen", listener.listen(1)))
        return 0;
    for (running = true;;) serve();
}

void PushServer::serve() {
    enum { CALLER, DATA, EVENTS };
    // The places in this array are the numbers that procure is compared with below. Without a
    // client the second stays null.
    procure_object* events[EVENTS] = {listener.acceptBegin(), nullptr};
    if (!events[CALLER]) {
        puts("listen.accept_begin: failed");
        client.close();
        return sleep_ms(ACCEPT_RETRY_MS);
    }
    if (client.connected && !(events[DATA] = client.recvBegin())) {
        kprintf("%s.recv_begin: failed\n", client_name);
        // The accept is already under way and the next round begins another, so it is withdrawn
        // first.
        listener.acceptCancel();
        client.close();
        return;
    }

    const int event = procure(EVENTS, events, wait_reason);
    // What was begun but did not happen is cancelled, so that each round starts afresh. The
    // receive must be cancelled before the old client is closed below.
    if (event != CALLER) listener.acceptCancel();
    if (event != DATA && events[DATA]) client.recvCancel();
    if (event == CALLER) {
        client.close();
        sockaddr_in peer;
        if (const int error = listener.acceptComplete(&client, &peer, nullptr); error < 0) {
            kprintf("error(%d): accept_complete\n", error);
            sleep_ms(ACCEPT_RETRY_MS);
        }
    } else {
        u8 ignored[10];
        client.recvComplete();
        // A result of 0 is the end of the connection and a negative one an error. Data beyond the
        // ten bytes is left to the next rounds.
        if (client.recv(ignored, sizeof ignored) <= 0) client.close();
    }
}

// A client that doesn't read holds up who sends to it, until the server takes the next one in its place.
u32 gpi_sender_thread(void*) {
    for (;;) {
        procure_one(&gpi_changed, "p:gpi changed");
        GpiMessage message;
        gpi_null_hook(message);
        if (gpic.client.connected) gpic.client.send(message, sizeof message);
    }
}

u32 gpic_thread(void*) { return gpic.run(); }
u32 vgpic_thread(void*) { return vgpic.run(); }

}  // namespace

void gpi_null_hook(GpiMessage& message) { memset(message, 0, sizeof message); }

void gpic_start(s32 priority) {
    static kthread_t sender;
    // Must come before the threads, as the sender waits on this object.
    procure_object_init(&gpi_changed, 0);
    kthread_create(&sender, "gpi_sender", priority, gpi_sender_thread, nullptr);
    kthread_create(&gpic.thread, gpic.name, priority, gpic_thread, nullptr);
}

void gpic_notify() {
    // Before the server listens a change is dropped. The caller just signals, so a slow client
    // holds up the sender thread instead.
    if (gpic.running) procure_signal_one(&gpi_changed);
}

void vgpic_start(s32 priority) { kthread_create(&vgpic.thread, vgpic.name, priority, vgpic_thread, nullptr); }

void vgpic_send(const VgpiMessage& message) {
    if (vgpic.client.connected) vgpic.client.send(message, sizeof message);
}

}  // namespace mv
