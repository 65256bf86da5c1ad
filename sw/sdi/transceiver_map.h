// Which transceiver carries which port of an FPGA bank: the FPGA tells it at start-up. All banks are alike,
// so ports are numbered within their bank here.
#pragma once
#include "lib/util/types.h"

namespace mv {

class TransceiverMap {
  public:
    enum kind_t : u32 { XGE, ICON, SDI_TX, SDI_RX, KINDS };  // data ports, interlinks, video
    struct place {  // an SDI transmitter's PLL has the next logical channel
        static constexpr u32 NOWHERE = ~0u;
        u32 gxb = 0, lch = NOWHERE;  // reconfiguration controller and logical channel
        bool operator==(const place&) const = default;
    };

    void init(u32 max_sdi_rx);  // prints what it finds

    u32 per_bank(kind_t kind) const { return _per_bank[kind]; }
    // Nowhere when the bank has fewer ports.
    place at(kind_t kind, u32 port) const { return _places[kind][checked(kind, port)]; }

  private:
    enum : u32 { MAX_PORTS = 32 };
    static u32 checked(kind_t kind, u32 port);  // panics past the last port that a bank can have
    void print(kind_t kind, u32 count) const;

    u32 _per_bank[KINDS] = {};
    place _places[KINDS][MAX_PORTS];
};

}  // namespace mv
