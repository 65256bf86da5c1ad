// A TCP server of messages for one client at a time: a new one replaces the old. A message is its type, a
// zero byte, the payload's length in two bytes, and the payload; a client that sends more than MAX_PAYLOAD is
// dropped. The server runs in the thread that starts it, and any thread may send.
#pragma once
#include "lib/util/mutex.h"
#include "net/services/tcp_socket.h"

namespace mv {

class ServerManager {
  public:
    static constexpr u32 HEADER_SIZE = 4, MAX_PAYLOAD = 1020;
    using KeepAliveFunction = u32 (*)();  // the seconds that a client may be silent; 0 or null: no limit
    using MessageFunction = int (*)(u8 type, u16 length, const u8* payload);

    static ServerManager& instance();
    // Both init and run the instance; they return only -1.
    static int start(const sockaddr_in* address, KeepAliveFunction keep_alive, MessageFunction on_message);
    static int start_port(u16 port, KeepAliveFunction keep_alive, MessageFunction on_message);

    int init(const sockaddr_in* address, KeepAliveFunction keep_alive, MessageFunction on_message);
    int init_port(u16 port, KeepAliveFunction keep_alive, MessageFunction on_message);
    [[noreturn]] void run();

    // These return the length, or -1.
    int send(u8 type, const void* payload, u16 length);
    int send_raw(const void* data, u32 length);
    int send_raw_unlocked(const void* data, u32 length);  // for the holder of the send lock
    KernelMutex& send_lock() { return _send_lock; }

    void print_status() const;
    virtual int callHandler(u8 type, u16 length, const u8* payload);

  protected:
    ~ServerManager() = default;

  private:
    enum State : u32 { INITIALIZING, INIT_FAILED, WAITING, ACTIVE };
    enum Reason : u32 { ACCEPT_BEGIN, RECV_BEGIN, SECOND_CLIENT, SERVER_SIDE, INACTIVITY, REASONS };

    void serve_next_event();
    void receive();
    void replace_client();
    void begin_connection();
    void drop_client(Reason reason);
    // With the send lock held.
    void close_client(Reason reason);
    bool send_header(u8 type, u16 length);

    u32 _disconnects[REASONS] = {};
    u32 _accept_failures = 0, _incoming = 0, _accepted = 0;
    State _state = INITIALIZING;
    sockaddr_in _peer = {};
    TCPSocket _listener, _client;
    KernelMutex _send_lock;
    KeepAliveFunction _keep_alive = nullptr;
    MessageFunction _on_message = nullptr;
    u32 _held = 0;  // of the message that is coming
    u8 _message[HEADER_SIZE + MAX_PAYLOAD];
};

}  // namespace mv
