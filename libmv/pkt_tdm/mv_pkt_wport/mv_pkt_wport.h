// A port that writes packet streams to memory, over the registers of its block. This card has none. Its
// users count addresses in units of 1 << addressShift from addressBase. What returns an int returns -1 after
// an error.
#pragma once
#include "libmv/pkt_tdm/mv_pkt_wport/mv_pkt_wport_reg_intf.h"

namespace mv {

class ZAQacketWritePort {
  public:
    ZAQacketWritePort(ZAQacketWritePortRegIntf* registers, u32 addressShift, u32 addressBase);

    void init();
    void enable(bool on);
    void setPacketTime(u64 nanoseconds);

    // A byte for each stream from `first` on. Asking for a state also brings the dump's flags up to date.
    bool getStreamState(u32 s);
    int getStreamStates(u32 first, u32 count, u8* out);
    void requestStream(u32 s);
    int requestStreams(u32 first, u32 count, const u8* selected);

    void setStreamAddress(u32 s, u64 address);
    // A stream that is linked to another gets the figures of the last call for that one. Any pointer may be
    // null. -1 also says that the level is below zero.
    int getStreamFill(u32 s, u64* time, u64* level, bool* linked);

    u32 getAudioPacketTime(u32 s);  // samples a packet: 6, 12, 48 or 96; 0: none of them
    u32 getAudioPacketTimeAndChannels(u32 s);
    u32 getLastPacketTime() const { return _lastPacketTime; }  // that was recognised
    u32 getChannels() const { return _channels; }

    void setDebugPrint(bool on) { _debugPrint = on; }
    void dump();

  private:
    struct Counters {
        u64 a, b;
    };

    bool checkRange(u32 first, u32 count);
    void apply();
    u32 readPacketTime(u32 s, u32* payloadBytes);

    ZAQacketWritePortRegIntf& _registers;
    const u32 _addressShift, _addressBase;
    u32 _channels = 1, _lastPacketTime = 0, _invalidPacketTimes = 0;
    bool _debugPrint = false;
    Counters _counters[ZAQacketWritePortRegIntf::MAX_STREAMS] = {};
};

}  // namespace mv
