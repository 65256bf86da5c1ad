// Dolby metadata as the ancillary data of an input carries it: two blocks, each a chain of checksummed
// segments, unpacked into records. dolby_text.h has the texts that are shown for them.
#pragma once
#include "lib/util/types.h"

namespace mv {

// A program, from segments 3 (xbsi = 1) and 5 (xbsi = 0).
struct DolbyProgram {
    u16 xbsi;
    u16 program, bsmod, acmod, cmixlev, surmixlev, dsurmod, lfeon, dialnorm, langcode, langcod, audprodie;
    u16 mixlevel, roomtyp, cprtb, origbs;
    // Only unpacked with xbsi.
    u16 xbsi1e, dmixmod, ltrtcmixlev, ltrtsurmixlev, lorocmixlev, lorosurmixlev;
    u16 xbsi2e, dsurexmod, dheadphonmod, adconvtyp;
    // Only unpacked without xbsi.
    u16 timecod1e, timecod1, timecod2e, timecod2;

    u16 hpfon, bwlpfon, lfelpfon, sur90on, suratton, rfpremphon;
    u16 compre, compr, dynrnge, dynrng1, dynrng2, dynrng3, dynrng4;
};

// From segments 1 and 2; segment 2 has no time codes.
struct DolbyConfig {
    u16 programConfig, frameRateCode;
    u32 timeCode1, timeCode2;
};

struct DolbySegment {
    u32 id;  // 0 behind the last one
    u32 size;
    union {  // left as it was when the checksum is wrong
        DolbyConfig config;
        DolbyProgram program;
        u16 short_program[12];  // from segments 4 and 6; [4] is dialnorm
    };
};

struct DolbyBlock {
    u32 version, headerA, headerB, headerC;
    u32 segmentCount;
    DolbySegment segments[12];
};
static_assert(sizeof(DolbyBlock) == 1172);

struct DolbyMetadata {
    DolbyBlock blocks[2];
};

void dolby_metadata_parse(const u8* buffer, u32 length, DolbyMetadata* output);
void dolby_metadata_parse_segment(const u8 payload[16], bool xbsi, DolbyProgram* fields);
void dolby_metadata_parse_short(const u8 payload[8], u16 fields[12]);

// Rewrites the dialogue levels in the stream: in each block the first program segment takes the first value
// and so on. A value of 0 leaves the level as it is.
void dolby_metadata_set_dialnorm(u8* buffer, u32 length, const u8 values[11]);

}  // namespace mv
