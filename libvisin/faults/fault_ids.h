// The faults of an input by name. The registry and the management know a fault by its id; the status packet
// and the layouts by its bit (fault_set.h), which is another number. fault_table.cpp joins the two.
#pragma once
#include "lib/util/types.h"

namespace mv {

enum visin_fault_id_t : u32 {
    FAULT_VIDEO_LOSS = 2,
    FAULT_VIDEO_TYPE_CHANGE = 7,
    FAULT_VIDEO_FROZEN = 9,
    FAULT_MOTION = 11,
    FAULT_VIDEO_BLACK = 13,
    FAULT_VITC_LOSS = 15,
    FAULT_SOURCE_ID_LOSS = 16,
    FAULT_RATING_LOSS = 17,
    FAULT_XDS_LOSS = 26,
    FAULT_CC_WAVEFORM_LOSS = 27,
    FAULT_VITC_WAVEFORM_LOSS = 28,
    FAULT_RATING_CHANGE = 29,
    FAULT_TELETEXT_LOSS = 30,
    FAULT_WSS_LOSS = 31,
    FAULT_NAES_SOURCE_LOSS = 92,
    FAULT_NAES_DATA_LOSS = 93,
    FAULT_AMOL_SOURCE_LOSS = 94,
    FAULT_AMOL_DATA_LOSS = 95,
    FAULT_SPARE_EVENT = 96,  // not registered
    FAULT_AFD_LOSS = 97,
    FAULT_AFD_CHANGE = 98,
    FAULT_MACROBLOCKING = 153,
    FAULT_WATERMARK_LOSS = 186,
    FAULT_NAES_MISMATCH = 187,
    FAULT_AMOL_MISMATCH = 188,
    FAULT_WATERMARK_MISMATCH = 189,
    FAULT_VIDEO_TYPE_MISMATCH = 190,
    NO_FAULT = 228,  // all ids are below it
};
constexpr u32 MAX_FAULTS = NO_FAULT;

// Faults that come one for each channel, pair, service ...: FAULT_AUDIO_LOSS[9] is that of channel 9. Their
// ids are one run or two.
struct fault_group {
    u32 size, first;
    u32 split = size, second = 0;  // where the second run begins, and its first id

    constexpr visin_fault_id_t operator[](u32 n) const {  // NO_FAULT past the end
        return n >= size ? NO_FAULT : visin_fault_id_t(n < split ? first + n : second + n - split);
    }
    constexpr s32 indexOf(visin_fault_id_t id) const {  // -1: not one of them
        if (id - first < split) return s32(id - first);
        return id - second < size - split ? s32(split + id - second) : -1;
    }
    constexpr bool has(visin_fault_id_t id) const { return indexOf(id) >= 0; }
};

// clang-format off
inline constexpr fault_group
    FAULT_CC_LOSS           { 4,  18},           // CC1 to CC4
    FAULT_CC_TEXT_LOSS      { 4,  22},           // T1 to T4
    FAULT_708_SERVICE_LOSS  {16,  76},
    FAULT_AUDIO_LOSS        {16,  32,  8, 104},  // by channel
    FAULT_AUDIO_TOO_QUIET   {16,  40,  8, 112},
    FAULT_AUDIO_TOO_LOUD    {16,  56,  8, 128},
    FAULT_NON_PCM_LOSS      { 8,  72,  4, 144},  // by pair
    FAULT_NON_PCM_CHANGE    { 8, 100,  4, 148},
    FAULT_LOUDNESS_SILENCE  {16, 154},           // by programme
    FAULT_LOUDNESS_OVER     {16, 170},
    FAULT_SCTE104_GPI       { 6, 191},
    FAULT_TIMECODE_GPI      { 6, 202},
    // Start and end of a programme, a chapter, a provider's and a distributor's advertisement and a placement
    // opportunity; web restriction, regional blackout; splice start and end, each normal and immediate; splice
    // cancelled; start and end of a break.
    FAULT_SCTE104_EVENT     {19, 209},
    // No input of this card has the next three registered.
    FAULT_AUDIO_HIGH        { 8,  48},           // by channel
    FAULT_AUDIO_PHASE_REV   { 8,  64,  4, 136},  // by pair
    FAULT_AUDIO_MONO        { 8,  68,  4, 140};
// clang-format on

}  // namespace mv
