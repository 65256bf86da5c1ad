// The rasters that an input can carry, by index. The order is known to the hardware layer and to stored
// settings. An index past the table, VIDSTD_NONE too, answers as index 0, "525/NTSC".
#pragma once
#include "lib/util/types.h"

namespace mv {

namespace visin {
using rasstd_t = u32;  // an index of this table
}

constexpr u32 VIDSTD_COUNT = 73;
enum : u32 {  // those that code knows by name
    VIDSTD_525 = 0,
    VIDSTD_625 = 1,
    VIDSTD_1080I60 = 2,
    VIDSTD_720P60 = 3,
    VIDSTD_1080I50 = 4,
    VIDSTD_1080SF24 = 5,
    VIDSTD_720P50 = 6,
    VIDSTD_1080P30 = 7,
    VIDSTD_1080P25 = 8,
    VIDSTD_1080P60 = 9,
    VIDSTD_1080P50 = 10,
    VIDSTD_1080P60B = 11,
    VIDSTD_1080P50B = 12,
    VIDSTD_525_COMPOSITE = 53,
    VIDSTD_625_COMPOSITE = 54,
    VIDSTD_2160P30_2SI = 60,
    VIDSTD_2160P25_2SI = 61,
    VIDSTD_2160P60_2SI = 62,
    VIDSTD_2160P50_2SI = 63,
    VIDSTD_1080P24 = 70,
    VIDSTD_NONE = 255,
};

// Lines count from 1 through the whole frame. What belongs to field 2 is 0 in a progressive raster.
struct vidstd_timing_t {
    u32 firstActiveLine;
    u32 activeSamples, samplesPerPixel, activeLines;
    u32 totalSamples, totalLines;
    u32 fieldStart[2];
    u32 fieldFlagLine;
    bool standardDefinition;
    struct {
        u32 first, last;  // these count from 0
    } active[2];
    u32 fieldChange[2];  // the line before each field's start
};

struct vidstd_entry_t {
    vidstd_timing_t coded, picture;  // what the signal carries, and what is taken of it
    u32 rate;                        // pictures a second: fields when interlaced
    bool interlaced, segmented;
    bool link;  // a picture takes two pages
    u32 detection[2];
    u16 aspectNum, aspectDen;
    u32 pixelAspectNum, pixelAspectDen;
    char name[16];
};

const vidstd_entry_t& vidStdEntry(u32 n);

// The first standard of this timing, or VIDSTD_NONE. `lines` are a field's active ones as a receiver counts
// them: of standard definition one or two more than the picture has.
u32 vidStdFindByTiming(u32 samples, u32 total_samples, u32 lines, u32 rate, bool ignore_total);

void vidStdGetActiveSize(u32 n, u32* width, u32* height);  // in pixels; of a field when interlaced
void vidStdGetName(u32 n, char name[16]);

inline u32 vidStdGetRate(u32 n) { return vidStdEntry(n).rate; }
inline bool vidStdIsInterlaced(u32 n) { return vidStdEntry(n).interlaced; }
inline bool vidStdIsSegmented(u32 n) { return vidStdEntry(n).segmented; }
inline bool vidStdIsLink(u32 n) { return vidStdEntry(n).link; }
inline u32 vidStdGetAspectNum(u32 n) { return vidStdEntry(n).aspectNum; }
inline u32 vidStdGetAspectDen(u32 n) { return vidStdEntry(n).aspectDen; }

inline u32 vidStdGetActiveSamples(u32 n) { return vidStdEntry(n).picture.activeSamples; }
inline u32 vidStdGetTotalLines(u32 n) { return vidStdEntry(n).picture.totalLines; }
inline u32 vidStdGetFieldStart(u32 n, u32 field) { return vidStdEntry(n).picture.fieldStart[field & 1]; }
inline u32 vidStdGetTimingLine8(u32 n) { return vidStdEntry(n).picture.fieldFlagLine; }
inline bool vidStdGetTimingFlag9(u32 n) { return vidStdEntry(n).picture.standardDefinition; }
inline u32 vidStdGetActiveStartF1(u32 n) { return vidStdEntry(n).picture.active[0].first; }
inline u32 vidStdGetActiveEndF1(u32 n) { return vidStdEntry(n).picture.active[0].last; }
inline u32 vidStdGetActiveStartF2(u32 n) { return vidStdEntry(n).picture.active[1].first; }
inline u32 vidStdGetActiveEndF2(u32 n) { return vidStdEntry(n).picture.active[1].last; }
inline u32 vidStdGetTimingLine14(u32 n) { return vidStdEntry(n).picture.fieldChange[0]; }
inline u32 vidStdGetTimingLine15(u32 n) { return vidStdEntry(n).picture.fieldChange[1]; }

}  // namespace mv
