// The status packet: all that the layouts and the management see of an input in one frame. Its builder starts
// from a zeroed one and has visin::VideoInput::buildStatusPkt fill it. It never leaves the program, so all is
// native. Texts are terminated only when they are shorter than their place.
#pragma once
#include "libvisin/faults/fault_set.h"

namespace mv {

// Ends of the two scales of a level bar, in dB or in the marks of a PPM.
struct audio_scale_t {
    s8 averageLow, averageHigh, peakLow, peakHigh;
};

// Of a pair of channels. Positions go from 0 at the bottom to 65535 at the top.
struct audio_meter_status_t {
    u16 mode;  // PPM type << 6 | level bar type << 3 | source type
    u16 errorMark, warnMark;
    audio_scale_t scale;
    u16 barA[2];  // the level
    u16 barB[2];  // the peak, where both are shown
};

struct audio_phase_status_t {
    u8 mode;
    u16 value[2];
};

// The same for the eight channels of a Dolby E decoder, with 255 at the top.
struct dolby_meter_status_t {
    u16 mode;
    u8 errorMark, warnMark;
    audio_scale_t scale;
    u8 barA[8], barB[8];
};

struct dolby_metadata_status_t {
    u8 programs;  // the one that is carried << 4 | how many there are
    u8 headerA, headerB[2];
    u8 programConfig;  // bit 7: the segment has the extended information
    u8 frameRateCode;
    u8 segment[13];
};

struct amol_a_status_t {
    u8 header[4];  // [3] is 0xFF without a code
    u32 words[3];
    u16 halves[2];
    u8 bytes[2];
};

struct amol_b_status_t {
    u32 header;
    s32 code;  // -1: none
    u32 time;
    u8 bytes[3];
    u32 data[16];
};

struct naes_status_t {
    u32 time;
    s16 code;
    u8 valid, kind;
};

struct watermark_status_t {
    u32 time;
    s16 code;
    u8 valid, kind, type;
};

// What a playout server tells of its clip. Times are hours << 24 | minutes << 16 | seconds << 8 | frames.
struct clip_status_t {
    char clipName[32];
    u32 clipId, countDown, timeCode, timeOfDay;
    s16 playStatus;
    u16 clipNumber;
    char playlistName[32];
    u32 timeRemaining;
    u16 clipCount;
    u8 controlStatus;
};

struct input_status_t {
    bool hasFault(fault_bit_t bit) const { return faults.test(bit); }

    audio_meter_status_t meters[8];
    audio_phase_status_t phases[8];
    u8 nonPcmType[8];
    FaultSet faults;
    char text[64];  // of one text slot after the other, or of the IP stream
    u16 textSlotMask, textSlot;
    u32 sourceIdText[16];
    u16 protocolIds[4];
    u16 tag;
    u32 triggerTypes[3];
    u16 videoStandard;  // for video_standard_text; 16 without video
    u8 unused1[4];
    dolby_meter_status_t dolbyMeters[2];  // the second stays 0
    u8 videoPresent;
    u8 link;  // the detection's link flag
    u8 amolAValid, amolBValid;
    amol_a_status_t amolA[4];
    amol_b_status_t amolB[5];
    u32 vitcText[16];
    u8 wssAfd[3];
    u8 contentAdvisory[3];
    u16 videoIndex;
    u32 programLength;
    u16 tsid;
    char callLetters[6];
    u8 programId[3];
    u8 timeOfDay[5];
    u8 cgmsA;
    u8 unused2[3];
    char networkName[32], programName[32];
    dolby_metadata_status_t dolbyMetadata;  // stays 0
    u8 dolbyProgramConfig[2];               // the second stays 0
    u8 unused3[7];
    naes_status_t naes;
    u8 unused4[2];
    s16 loudness12[8];  // of the groups 1 and 2, in LKFS
    u16 input;
    u16 scalerPktValue;
    watermark_status_t watermark;
    u8 unused5[68];
    clip_status_t clip;
    s16 loudness34[8];
};

static_assert(sizeof(input_status_t) == 1356);
static_assert(offsetof(input_status_t, phases) == 144 && offsetof(input_status_t, faults) == 200);
static_assert(offsetof(input_status_t, sourceIdText) == 304 &&
              offsetof(input_status_t, videoStandard) == 392);
static_assert(offsetof(input_status_t, dolbyMeters) == 398 && offsetof(input_status_t, videoPresent) == 446);
static_assert(offsetof(input_status_t, amolA) == 452 && offsetof(input_status_t, amolB) == 548);
static_assert(offsetof(input_status_t, vitcText) == 948 && offsetof(input_status_t, networkName) == 1044);
static_assert(offsetof(input_status_t, dolbyProgramConfig) == 1127 && offsetof(input_status_t, naes) == 1136);
static_assert(offsetof(input_status_t, loudness12) == 1146 && offsetof(input_status_t, watermark) == 1168);
static_assert(offsetof(input_status_t, clip) == 1248 && offsetof(input_status_t, loudness34) == 1340);

}  // namespace mv
