// A real TCP socket of the host, as the card's peer behind a SlirpHost or a LinuxHost. It never blocks: where
// it has to wait, the card goes on. Use it in a test's body.
#pragma once
#include <functional>

#include "tests/support/net/frames.h"

namespace mv {

// Lets the card run until it holds; false after 10 s of the host's clock.
bool eventually(const std::function<bool()>& holds);

class HostStream {
  public:
    explicit HostStream(int socket = -1);  // -1: one of this machine, for 127.0.0.1
    HostStream(const HostStream&) = delete;
    ~HostStream() { close(); }

    void connect(u16 port, u32 address = ipv4(127, 0, 0, 1));
    u16 listen(u32 address = ipv4(127, 0, 0, 1));  // returns the port
    void accept();                                 // it becomes that connection

    size_t send_some(const char* data, size_t size);
    void send(const Bytes& data);
    Bytes receive_some(size_t most = 0x10000);
    Bytes receive(size_t size);  // fewer when the connection ends
    bool ends() { return receive(1).empty() && _ended; }
    void close();

  private:
    int _socket;
    bool _ended = false;
};

}  // namespace mv
