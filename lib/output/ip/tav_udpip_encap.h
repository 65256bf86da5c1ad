// The encapsulators of the data ports. Setters take plain numbers and work at any time; a header reaches the
// port with commitHeader, once `init` has bound the object to it.
#pragma once
#include "lib/output/ip/udpip_encap.h"

namespace mv {

class TAVUDPIPEncap final : public udpip_encap {
  public:
    static TAVUDPIPEncap* get(u32 index);  // null above 31

    void init(u32 bank, u32 index, u32 portInBank);  // and gives all channels a default header
    // The channels' enable bits lie in bank register `enable` + (port << portShift).
    void setEnableRegParams(u32 enable, u32 second, u32 port, u32 portShift, u32 fifth, u32 sixth);

    void setSourceIP(u32 channel, u32 address);
    void setDestinationIP(u32 channel, u32 address);  // of a multicast one the MAC address too
    void setDestinationPort(u32 channel, u16 port);
    void setTTL(u32 channel, u8 ttl);
    void setPayloadLength(u32 channel, u16 bytes);
    void setRTPEnable(u32 channel, bool on);
    void setRTPPayloadType(u32 channel, u8 type);

    static constexpr u32 NOT_INITIALISED = 4096;
    u32 commitHeader(u32 channel);  // 0: the port has the header

    TAVUDPIPEncap() : udpip_encap(64, 31) {}

  private:
    void write_word(u32 index, u64 value) override;
    void enableChannel(u32 channel, bool on);
    void changed(u32 channel) { _dirty |= 1u << channel; }

    bool _initialised = false;
    u32 _bank = 0, _port = 0;
    u32 _enableRegister = 0;  // 0: not known
    u32 _enabled = 0, _dirty = 0;
    u16 _payload[UDPIP_ENCAP_MAX_CHANNELS] = {};
};

// Whether a control thread keeps the headers written. This card has none.
constexpr u32 udpip_ctrl_ready() { return 0; }

}  // namespace mv
