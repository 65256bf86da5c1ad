// A TCP server for one client at a time: a new one replaces the old. It runs in the thread that calls `run`.
// Any thread may send, at once or, when the server was given a buffer, by its next pass (within a second).
#pragma once
#include "net/services/tcp_socket.h"
#include "zyk/kmutex.h"

namespace mv {

class ITcpServer {
  public:
    virtual int run() = 0;
    virtual void onConnect() = 0;
    virtual void onDisconnect() = 0;
    virtual void onReceive(const u8* data, u32 length) = 0;
    virtual int send(u32 client, const void* data, u32 length) = 0;

  protected:
    ~ITcpServer() = default;
};

class SingleTcpHandler {
  public:
    virtual void onConnected() {}
    virtual void onDisconnected() {}  // also in a thread whose send has failed
    virtual void onData(const u8* data, u32 length) = 0;

  protected:
    ~SingleTcpHandler() = default;
};

class SingleTcpServer final : public ITcpServer {
  public:
    void init(u16 port, SingleTcpHandler* handler);
    void set_buffer(u32 capacity, void* buffer);
    int run() override;  // returns only what TCPSocket::listenAt has failed with

    bool connected() const { return _connected; }
    void peer_text(char* text) const;  // 16 bytes

    // These fail with -1, as they do without a client.
    int send(u32 client, const void* data, u32 length) override;  // `queue` with a buffer, else `send_now`
    int send_now(const void* data, u32 length);                   // 0
    int queue(const void* data, u32 length);                      // the length, or 0 when it doesn't fit
    void flush();

    void onConnect() override;
    void onDisconnect() override;
    void onReceive(const u8* data, u32 length) override;

  private:
    void accept();
    void receive();
    void drop_client();
    // With the mutex held.
    int transmit(const void* data, u32 length);
    void close_client();

    bool _connected = false;
    u16 _port = 0;
    sockaddr_in _peer = {};
    SingleTcpHandler* _handler = nullptr;
    TCPSocket _listener, _client;
    kmutex_t _send_mutex = {};
    u32 _buffered = 0, _capacity = 0;
    u8* _buffer = nullptr;
};

}  // namespace mv
