// A TCP server for up to MAX_SELECT clients at once, each with a handler of its own; further ones wait until
// a slot is free. It runs in the thread that calls `run`, and so do the handlers.
#pragma once
#include "net/services/tcp_socket.h"

namespace mv {

class TcpClientHandler {
  public:
    virtual void onConnected(u32 /*client*/, const sockaddr_in* /*peer*/) {}
    virtual void onDisconnected(u32 /*client*/) {}
    virtual void onData(u32 client, u32 length, const u8* data) = 0;
    virtual void onIdle(u32 /*client*/) {}  // after a second in which nothing has happened, connected or not

  protected:
    ~TcpClientHandler() = default;
};

class TcpMultiServer {
  public:
    struct Config {
        u32 count;
        TCPSocket* clients;                 // so many
        TCPSocket** select_list;            // room for one more
        TcpClientHandler* const* handlers;  // one for each client
        u32 buffer_size;
        u8* buffer;  // for what is received
    };

    void init(const Config* config, u16 port);
    int run();  // returns only what TCPSocket::listenAt has failed with
    int send(u32 index, const void* data, u32 length);
    void disconnect(u32 index);

    u32 connected_clients() const;
    u32 free_slots() const { return _config->count - connected_clients(); }
    bool has_free_slot() const { return first_free_client(); }
    TCPSocket* first_free_client() const;  // null: none
    TCPSocket* client(u32 index) const { return index < _config->count ? &_config->clients[index] : nullptr; }
    int index_of(const TCPSocket* socket) const;  // -1: not a client

  private:
    u32 fill_select_list();
    void accept();
    void receive(u32 index);

    u16 _port = 0;
    TCPSocket _listener;
    const Config* _config = nullptr;
};

}  // namespace mv
