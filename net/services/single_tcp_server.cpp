#include "net/services/single_tcp_server.h"

#include <cstring>

#include "net/netutil.h"
#include "net/services/select.h"
#include "zyk/clock.h"

namespace mv {

void SingleTcpServer::init(u16 port, SingleTcpHandler* handler) {
    _port = port;
    _handler = handler;
    mutex_init(&_send_mutex);
    set_buffer(0, nullptr);
}

void SingleTcpServer::set_buffer(u32 capacity, void* buffer) {
    _buffered = 0;
    _capacity = capacity;
    _buffer = static_cast<u8*>(buffer);
}

void SingleTcpServer::peer_text(char* text) const {
    std::strcpy(text, _connected ? inet_ntoa(_peer.address) : "no connection");
}

// ---- The loop

int SingleTcpServer::run() {
    if (const int error = _listener.listenAt(socket_address(0, _port))) return error;
    for (;;) {
        TCPSocket* const list[] = {&_listener, &_client};
        const int result = sock_select_s(list, _connected ? 2 : 1, 1);
        if (result < 0)
            drop_client();
        else if (_listener.ready)
            accept();
        else if (_client.ready)
            receive();
        flush();
    }
}

void SingleTcpServer::accept() {
    drop_client();
    _peer = {};
    _listener.acceptComplete(&_client, &_peer, nullptr) < 0 ? sleep_ms(ACCEPT_RETRY_MS) : onConnect();
}

void SingleTcpServer::receive() {
    u8 data[1024];
    const int count = _client.connected ? _client.recv(data, sizeof data) : 0;
    count > 0 ? onReceive(data, u32(count)) : drop_client();
}

// A sender holds the mutex for as long as the client doesn't read: the hanging up comes first.
void SingleTcpServer::drop_client() {
    const bool ours_to_close = _client.hangUp();
    const mutex_guard guard(&_send_mutex);
    if (ours_to_close) close_client();
    _client.ready = false;
}

void SingleTcpServer::close_client() {
    assert_held(&_send_mutex);
    _client.close();
    _buffered = 0;  // it was not meant for the next one
    onDisconnect();
}

void SingleTcpServer::onConnect() {
    _connected = true;
    _handler->onConnected();
}

void SingleTcpServer::onDisconnect() {
    _connected = false;
    _handler->onDisconnected();
}

void SingleTcpServer::onReceive(const u8* data, u32 length) { _handler->onData(data, length); }

// ---- Sending

int SingleTcpServer::transmit(const void* data, u32 length) {
    assert_held(&_send_mutex);
    if (!_connected) return -1;
    if (_client.send(data, s32(length)) >= 0) return 0;
    if (_client.hangUp()) close_client();
    return -1;
}

int SingleTcpServer::send(u32, const void* data, u32 length) {
    return _buffer ? queue(data, length) : send_now(data, length);
}

int SingleTcpServer::send_now(const void* data, u32 length) {
    if (!_connected) return -1;
    const mutex_guard guard(&_send_mutex);
    return transmit(data, length);
}

int SingleTcpServer::queue(const void* data, u32 length) {
    if (!_buffer || !_connected) return -1;
    const mutex_guard guard(&_send_mutex);
    if (!_connected) return -1;
    if (!length || length > _capacity - _buffered) return 0;
    std::memcpy(_buffer + _buffered, data, length);
    _buffered += length;
    return int(length);
}

void SingleTcpServer::flush() {
    if (!_buffered) return;
    const mutex_guard guard(&_send_mutex);
    transmit(_buffer, _buffered);
    _buffered = 0;
}

}  // namespace mv
