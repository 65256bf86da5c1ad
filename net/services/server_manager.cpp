#include "net/services/server_manager.h"

#include "lib/util/bytes.h"
#include "net/netutil.h"
#include "zyk/clock.h"
#include "zyk/kprintf.h"

namespace mv {

enum : u32 { MESSAGE_TYPE = 0, MESSAGE_LENGTH = 2 };

// ---- The start

ServerManager& ServerManager::instance() {
    static struct : ServerManager {
    } manager;
    return manager;
}

int ServerManager::start(const sockaddr_in* address, KeepAliveFunction keep_alive,
                         MessageFunction on_message) {
    if (instance().init(address, keep_alive, on_message) < 0) return -1;
    instance().run();
}

int ServerManager::start_port(u16 port, KeepAliveFunction keep_alive, MessageFunction on_message) {
    const sockaddr_in address = socket_address(0, port);
    return start(&address, keep_alive, on_message);
}

int ServerManager::init(const sockaddr_in* address, KeepAliveFunction keep_alive,
                        MessageFunction on_message) {
    _keep_alive = keep_alive;
    _on_message = on_message;
    _state = INITIALIZING;
    const int error = _listener.listenAt(*address);
    if (!error) return 0;
    static constexpr const char* STEPS[] = {"create", "bind", "listen"};
    kprintf("ServerManager::init: %s failed\n", STEPS[TCPSocket::CREATE_FAILED - error]);
    _state = INIT_FAILED;
    return -1;
}

int ServerManager::init_port(u16 port, KeepAliveFunction keep_alive, MessageFunction on_message) {
    const sockaddr_in address = socket_address(0, port);
    return init(&address, keep_alive, on_message);
}

// ---- The loop

void ServerManager::run() {
    for (;;) {
        _state = WAITING;
        if (_listener.accept(&_client, &_peer, nullptr) < 0) {
            puts("ServerManager::run: accept failed");
            sleep_ms(ACCEPT_RETRY_MS);
            continue;
        }
        begin_connection();
        while (_state == ACTIVE) serve_next_event();
    }
}

void ServerManager::begin_connection() {
    ++_accepted;
    _state = ACTIVE;
    _held = 0;
}

void ServerManager::serve_next_event() {
    enum { KNOCK, DATA, SILENCE, EVENTS };
    procure_object* events[EVENTS] = {_listener.acceptBegin()};
    if (!events[KNOCK]) return drop_client(ACCEPT_BEGIN);
    events[DATA] = _client.recvBegin();
    if (!events[DATA]) {
        _listener.acceptCancel();
        return drop_client(RECV_BEGIN);
    }
    timeout_t limit{};
    if (const u32 seconds = _keep_alive ? _keep_alive() : 0) {
        timeout_in_s(&limit, seconds);
        events[SILENCE] = timeout_event(&limit);
    }

    const int event = procure(EVENTS, events, "p1:svrmgr:recv");
    if (events[SILENCE]) timeout_cancel(&limit);
    if (event != KNOCK) _listener.acceptCancel();
    event == DATA ? _client.recvComplete() : _client.recvCancel();
    if (event == KNOCK) return replace_client();
    if (event == DATA) return receive();
    drop_client(INACTIVITY);
    puts("servermgr: keepalive timeout");
}

void ServerManager::receive() {
    const auto whole = [this] {
        return HEADER_SIZE + (_held < HEADER_SIZE ? 0 : load_be16(_message + MESSAGE_LENGTH));
    };
    const int count = _client.connected ? _client.recv(_message + _held, s32(whole() - _held)) : 0;
    if (count > 0) _held += u32(count);
    if (count <= 0 || whole() > sizeof _message) return drop_client(SERVER_SIDE);
    if (_held < whole()) return;
    callHandler(_message[MESSAGE_TYPE], u16(_held - HEADER_SIZE), _message + HEADER_SIZE);
    _held = 0;
    ++_incoming;
}

int ServerManager::callHandler(u8 type, u16 length, const u8* payload) {
    return _on_message ? _on_message(type, length, payload) : -1;
}

void ServerManager::replace_client() {
    drop_client(SECOND_CLIENT);
    const MutexBaseGuard guard(&_send_lock);
    if (_listener.acceptComplete(&_client, &_peer, nullptr) < 0)
        ++_accept_failures;
    else
        begin_connection();
}

// A sender holds the lock for as long as the client doesn't read: the hanging up comes first.
void ServerManager::drop_client(Reason reason) {
    const bool ours_to_close = _client.hangUp();
    const MutexBaseGuard guard(&_send_lock);
    if (ours_to_close) close_client(reason);
    _state = WAITING;
}

void ServerManager::close_client(Reason reason) {
    _client.close();
    _state = WAITING;
    ++_disconnects[reason];
}

// ---- Sending

int ServerManager::send(u8 type, const void* payload, u16 length) {
    const MutexBaseGuard guard(&_send_lock);
    return send_header(type, length) ? send_raw_unlocked(payload, length) : -1;
}

bool ServerManager::send_header(u8 type, u16 length) {
    if (!_client.connected) return false;
    u8 header[HEADER_SIZE] = {type};
    store_be16(header + MESSAGE_LENGTH, length);
    const int result = _client.send(header, sizeof header);
    if (result < 0) kprintf("server_manager_send: header send failed, err %d\n", result);
    return result >= 0;
}

int ServerManager::send_raw(const void* data, u32 length) {
    const MutexBaseGuard guard(&_send_lock);
    return send_raw_unlocked(data, length);
}

int ServerManager::send_raw_unlocked(const void* data, u32 length) {
    if (!_client.connected) return -1;
    const int result = _client.send(data, s32(length));
    if (result < 0 && _client.hangUp()) close_client(SERVER_SIDE);
    return result;
}

// ---- For the console

void ServerManager::print_status() const {
    static constexpr const char* STATES[] = {"initializing", "initialization failed",
                                             "waiting for connection", "active"};
    kprintf("                 connection state: %s\n", STATES[_state]);
    if (_state == ACTIVE) {
        kprintf("                server IP address: %s\n", inet_ntoa(_peer.address));
        kprintf("           server TCP source port: %u\n", _peer.port);
    }
    u32 disconnects = 0;
    for (const u32 count : _disconnects) disconnects += count;
    kprintf("         num accepted connections: %u\n", _accepted);
    kprintf("     num accept_complete failures: %u\n", _accept_failures);
    kprintf("                  num disconnects: %u\n", disconnects);
    kprintf("    accept_begin fail disconnects: %u\n", _disconnects[ACCEPT_BEGIN]);
    kprintf("      recv_begin fail disconnects: %u\n", _disconnects[RECV_BEGIN]);
    kprintf("  disconnects due to 2nd conn req: %u\n", _disconnects[SECOND_CLIENT]);
    kprintf("server-side initiated disconnects: %u\n", _disconnects[SERVER_SIDE]);
    kprintf("   inactivity timeout disconnects: %u\n", _disconnects[INACTIVITY]);
    kprintf("                num incoming pkts: %u\n", _incoming);
}

}  // namespace mv
