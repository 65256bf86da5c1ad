// libslirp at the wire's far end, in the test's process and with card time as its clock. As HOST_ADDRESS it
// answers ARP, echo, BOOTP and TFTP, and its TCP and UDP ports are those of 127.0.0.1. Frames for anybody
// else are dropped. Unless it is paced, the card doesn't wait for the sockets' users: serve them from the
// test's body.
#pragma once
#include "tests/support/net/wire.h"

struct Slirp;

namespace mv {

class SlirpHost : public FarEnd {
  public:
    explicit SlirpHost(const std::string& tftp_folder = "");
    ~SlirpHost() override;

    // These return the port of 127.0.0.1 that leads to the card's.
    u16 forward_tcp(u16 card_port) { return forward(false, card_port); }
    u16 forward_udp(u16 card_port) { return forward(true, card_port); }

  private:
    u16 forward(bool udp, u16 card_port);
    void take(const Frame& frame) override;
    u64 poll_ticks() const override { return board::TICKS_PER_MS; }
    void poll(std::chrono::microseconds patience) override;

    Slirp* _slirp;
};

}  // namespace mv
