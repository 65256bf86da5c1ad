// Hands the packets of Nielsen equipment to the inputs whose settings name its address. One thread gives it
// packets, another changes settings. Its inputs count from 1; any other changes nothing and reads 0.
// Packets are scrambled from the seed NIELSEN_SEED of the boot environment, 0 when there is none.
#pragma once
#include "libvisin/nielsen/nielsen_packets.h"
#include "sw/fpga_reg_if.h"

namespace mv {

class NielsenDecoder {
  public:
    static constexpr u32 AUDIO_CODES = 1, VIDEO_CODES = 2;  // bits of a code type

    struct Settings {
        u32 sourceAddress;  // IPv4; 0: none
        u32 audioChannel;   // from 1
        u32 codeType;
        u32 lastSequence;  // of the source's AMOL packets; 0: none yet
    };
    struct Counters {
        u32 naesReceived, amolReceived, watermarkReceived;
        u32 naesEmpty, amolEmpty, watermarkEmpty;
        u32 packetsOffered, unknownPackets;
    };

    void handlePacket(u8* data, u32 length, u32 source);  // unscrambles it in place

    void setSourceAddress(u32 input, u32 address);
    void clearSource(u32 input);  // and what the input has from it
    void setAudioChannel(u32 input, u32 channel);
    void clearAudioChannel(u32 input) { setAudioChannel(input, 0); }
    void setCodeType(u32 input, u32 type);
    Settings getSettingsRecord(u32 input) const { return has(input) ? _settings[input - 1] : Settings{}; }
    u32 getAudioChannel(u32 input) const { return getSettingsRecord(input).audioChannel; }
    u32 getCodeType(u32 input) const { return getSettingsRecord(input).codeType; }
    void clearSequences();
    void setOption(u32 option) { _option = option; }  // it changes nothing here
    u32 getOption() const { return _option; }
    void setDebug(bool on) { _debug = on; }

    Counters counters(u32 input) const { return has(input) ? _counters[input - 1] : Counters{}; }
    u32 noSourcePackets() const { return _noSourcePackets; }
    u32 outOfOrder() const { return _outOfOrder; }

    // ---- The settings in an NV record. This card keeps them in memory only.
    void init(u16 nvId);
    void reload();
    void save();

  private:
    static constexpr bool has(u32 input) { return input >= 1 && input <= MAX_VID_INPUTS; }

    // These count inputs from 0.
    void enableCodes(u32 n);
    bool isInOrder(u8 sequence, u32 source);
    void deliver(u32 n, nielsen_kind_t kind, const u8* data);

    u32 _option = 0x80E8;
    Settings _settings[MAX_VID_INPUTS] = {};
    u8 _nvImage[3][MAX_VID_INPUTS][4] = {};  // addresses, channels, code types; big-endian
    u16 _nvId = 0;
    Counters _counters[MAX_VID_INPUTS] = {};
    u32 _noSourcePackets = 0, _outOfOrder = 0;
    bool _debug = false;
};

NielsenDecoder& nielsen_decoder();  // the card's one

// The management's commands, whose inputs count from 0.
inline void nielsen_set_ip_address(u32 n, u32 address) { nielsen_decoder().setSourceAddress(n + 1, address); }
inline void nielsen_set_audio_channel(u32 n, u32 channel) {
    nielsen_decoder().setAudioChannel(n + 1, channel);
}
inline void nielsen_set_code_type(u32 n, u32 type) { nielsen_decoder().setCodeType(n + 1, type); }

}  // namespace mv
