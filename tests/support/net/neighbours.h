// The test itself at the wire's far end: it plays every host but the card, frame by frame. Nothing that the
// card sends here goes any further.
#pragma once
#include <utility>

#include "tests/support/net/wire.h"

namespace mv {

class Neighbours : public FarEnd {
  public:
    bool answer_arp = true;                               // then ARP is not heard
    std::function<void(const Frame&)> on_frame;           // a server; what it gets is not heard either
    Frames heard() { return std::exchange(_heard, {}); }  // since the last call

    using FarEnd::send;
    void send(const Frames& frames) {
        for (const Frame& frame : frames) send(frame);
    }
    void serve_udp(std::function<void(const UdpPacket&)> server) {
        on_frame = [server](const Frame& frame) {
            if (const auto packet = UdpPacket::in(frame)) server(*packet);
        };
    }

  private:
    void take(const Frame& frame) override {
        if (answer_arp && is_arp(frame)) {
            const u32 operation = number_at(frame, 20, 2), asking = number_at(frame, 28, 4);
            const u32 wanted = number_at(frame, 38, 4);
            if (operation == 1 && wanted != asking)
                send(arp_frame(2, wanted, asking).replace(0, 6, frame.substr(6, 6)));
        } else if (on_frame) {
            on_frame(frame);
        } else {
            _heard.push_back(frame);
        }
    }

    Frames _heard;
};

}  // namespace mv
