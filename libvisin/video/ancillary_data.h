// What the ancillary decoders have last found beside an input's picture. It is packed as the texts of
// lib/util/metadata/metadata_text.h read it; a text that fills its place is not terminated.
#pragma once
#include <atomic>

#include "libvisin/input_status.h"

namespace mv::visin {

struct XdsData {
    static constexpr u8 NO_RATING_SYSTEM = 4;

    char programName[32], networkName[32], callLetters[6];
    u8 contentAdvisory[3] = {NO_RATING_SYSTEM};  // system, level, flags
    u32 programLength;
    u16 tsid;
    u8 cgmsA;
    u8 programId[3];
    u8 timeOfDay[5], timeZone;
};

struct AncillaryData {
    XdsData xds;
    u32 wss[3];  // the aspect code, further aspect information, subtitles
    u32 videoIndex;
    u32 afd;  // bit 0: a 16:9 frame; bits 1 to 4: the code
    u32 payloadId;
    u32 sourceIdText[16], vitcText[16];
    clip_status_t clip;  // from packets of DID 0x53
};

// Whether each is there at present. All fall with the video.
struct SignalFlags {
    bool ccWaveform, wss;               // the receiver tells these
    bool vitcWaveform, vitc, sourceId;  // the decoders these
};

enum scte104_event_t : u32 {
    SCTE104_PROGRAM_START,
    SCTE104_PROGRAM_END,
    SCTE104_CHAPTER_START,
    SCTE104_CHAPTER_END,
    SCTE104_PROVIDER_AD_START,
    SCTE104_PROVIDER_AD_END,
    SCTE104_DISTRIBUTOR_AD_START,
    SCTE104_DISTRIBUTOR_AD_END,
    SCTE104_PLACEMENT_START,
    SCTE104_PLACEMENT_END,
    SCTE104_BREAK_START,
    SCTE104_BREAK_END,
    SCTE104_WEB_RESTRICTION,
    SCTE104_REGIONAL_BLACKOUT,
    SCTE104_SPLICE_START,
    SCTE104_SPLICE_START_IMMEDIATE,
    SCTE104_SPLICE_END,
    SCTE104_SPLICE_END_IMMEDIATE,
    SCTE104_SPLICE_CANCEL,
    SCTE104_EVENTS
};

// Things that happen: a decoder posts them as bits, and the fault collector takes all that have come.
class EventBits {
  public:
    void post(u32 bits) { _bits.fetch_or(bits); }
    u32 take() { return _bits.exchange(0); }

  private:
    std::atomic<u32> _bits = 0;
};

struct InputEvents {
    EventBits scte104Gpi;  // bits 0 to 5, for FAULT_SCTE104_GPI
    EventBits scte104;     // 1 << scte104_event_t
    // No events: the contacts that are closed at present, bits 0 to 5, for FAULT_TIMECODE_GPI.
    std::atomic<u32> timecodeGpi = 0;
};

}  // namespace mv::visin
