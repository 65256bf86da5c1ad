// The Nielsen codes that an input has last received, for its status packet and its faults. It is used under
// the input's lock: see VideoInput::nielsen. Times are seconds of uptime. A store returns false when the
// packet names a place that there is not.
#pragma once
#include "libvisin/input_status.h"
#include "libvisin/nielsen/nielsen_packets.h"

namespace mv::visin {

class NielsenData {
  public:
    struct Mismatches {
        bool naes, amol, watermark;
    };
    struct Poll {
        bool naesStale, amolStale;               // no packets for too long, with or without a code
        bool naesSeen, amolSeen, watermarkSeen;  // a code since the last poll
        Mismatches mismatches;
    };

    NielsenData() { clearAmol(); }

    // Only what is enabled shows in the status packet.
    void enableAudioCodes() { _audioEnabled = true; }
    void enableVideoCodes() { _videoEnabled = true; }
    void disable();

    void stampNaes(u32 now) { _naesSource = {.stamp = now}; }
    bool storeNaes(const NielsenCodeEntry& entry, u32 now);
    void clearNaes() { _naes = {}; }

    bool storeWatermark(const NielsenCodeEntry& entry, u32 now);
    void clearWatermark() { _watermark = {}; }

    void stampAmol(u32 block, u32 now);
    bool storeAmol(const NielsenAmolRecord& record);
    bool setAmolMarker(const NielsenAmolRecord& record);  // alone, where the record would go
    void syncAmol(const NielsenSyncRecord& sync);
    void clearAmol();

    void setMismatches(Mismatches mismatches) { _mismatches = mismatches; }

    // Drops what has had no packet or no code for longer than its limit, and takes what has come since the
    // last call.
    struct Limits {
        u32 naesSource, naesCode, amolSource, watermark;
    };
    Poll poll(u32 now, const Limits& limits);
    void updateStatusPkt(input_status_t& pkt);  // each call shows the next NAES and watermark entry

  private:
    struct Source {
        u32 stamp = 0;
        bool stale = false;  // until the next stamp

        bool timesOut(u32 now, u32 limit);
    };
    template <u32 N>
    struct Codes {
        NielsenCodeEntry entries[N];
        u32 shown, stamp;
        bool seen;

        bool store(u32 index, const NielsenCodeEntry& entry, u32 now);
        u8 next();
    };

    void clearBlockA();
    void clearBlockB();
    amol_a_status_t* placeInBlockA(const NielsenAmolRecord& record);
    amol_b_status_t* placeInBlockB(const NielsenAmolRecord& record);

    bool _audioEnabled = false, _videoEnabled = false;
    Source _naesSource, _blockASource, _blockBSource;
    Codes<3> _naes = {};
    Codes<4> _watermark = {};
    amol_a_status_t _blockA[4];
    amol_b_status_t _blockB[5];
    bool _amolSeen;
    Mismatches _mismatches = {};
};

}  // namespace mv::visin
