#include "net/services/tcp_multi_server.h"

#include "net/services/select.h"
#include "zyk/clock.h"
#include "zyk/kprintf.h"

namespace mv {

void TcpMultiServer::init(const Config* config, u16 port) {
    _config = config;
    _port = port;
}

// ---- The slots

u32 TcpMultiServer::connected_clients() const {
    u32 count = 0;
    for (u32 i = 0; i < _config->count; ++i) count += client(i)->connected;
    return count;
}

TCPSocket* TcpMultiServer::first_free_client() const {
    u32 i = 0;
    while (client(i) && client(i)->connected) ++i;
    return client(i);
}

int TcpMultiServer::index_of(const TCPSocket* socket) const {
    for (u32 i = 0; i < _config->count; ++i)
        if (client(i) == socket) return int(i);
    return -1;
}

int TcpMultiServer::send(u32 index, const void* data, u32 length) {
    const int result = client(index) ? client(index)->send(data, s32(length)) : -1;
    if (result < 0) kprintf("Error: socket send error %d\n\n\n", result);
    return result;
}

void TcpMultiServer::disconnect(u32 index) {
    if (!client(index) || !client(index)->connected) return;
    client(index)->close();
    _config->handlers[index]->onDisconnected(index);
}

// ---- The loop

int TcpMultiServer::run() {
    if (const int error = _listener.listenAt(socket_address(0, _port))) return error;
    for (;;) {
        const int result = sock_select_s(_config->select_list, fill_select_list(), 1);
        if (result == SELECT_TIME_UP) {
            for (u32 i = 0; i < _config->count; ++i) _config->handlers[i]->onIdle(i);
        } else if (result > 0 || result == SELECT_RECEIVER_ENDED) {
            if (_listener.ready) accept();
            for (u32 i = 0; i < _config->count; ++i)
                if (client(i)->ready && client(i)->connected) receive(i);
        } else {
            puts("TcpMultiServer Error: socket select failure.");
            for (u32 i = 0; i < _config->count; ++i) disconnect(i);
            sleep_s(1);
        }
    }
}

u32 TcpMultiServer::fill_select_list() {
    u32 count = 0;
    if (has_free_slot()) _config->select_list[count++] = &_listener;
    for (u32 i = 0; i < _config->count; ++i)
        if (client(i)->connected) _config->select_list[count++] = client(i);
    return count;
}

void TcpMultiServer::accept() {
    TCPSocket* const slot = first_free_client();
    sockaddr_in peer = {};
    if (_listener.acceptComplete(slot, &peer, nullptr) < 0) {
        puts("Error: could not accept socket!!!");
        return sleep_ms(ACCEPT_RETRY_MS);
    }
    const u32 index = u32(index_of(slot));
    _config->handlers[index]->onConnected(index, &peer);
}

void TcpMultiServer::receive(u32 index) {
    const int count = client(index)->recv(_config->buffer, s32(_config->buffer_size));
    if (count > 0) return _config->handlers[index]->onData(index, u32(count), _config->buffer);
    puts("Error: could not recv data!!!");
    disconnect(index);
}

}  // namespace mv
