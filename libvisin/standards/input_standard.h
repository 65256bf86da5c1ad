// The formats that the card names and reports: a video standard at one of its rates, on one kind of line.
// Their index is an input's raster code. One that is not in the table answers as index 0.
#pragma once
#include "lib/util/types.h"

namespace mv {

constexpr u32 INPUTSTD_UNKNOWN = 255;  // has a name and a status code of its own

enum rate_class_t : u32 {
    RATE_ANALOG,
    RATE_SD,
    RATE_HD_1001,
    RATE_HD,
    RATE_3G_1001,
    RATE_3G,
    RATE_6G_1001,
    RATE_6G,
    RATE_12G_1001,
    RATE_12G,
};

struct inputstd_entry_t {
    u32 vidStd;
    rate_class_t rateClass;
    char name[32];
    u8 code;  // in status packets; video_standard_text names it
};

u32 inputStdCount();
u32 inputStdGetVidStd(u32 n);
rate_class_t inputStdGetRateClass(u32 n);
const char* inputStdGetName(u32 n);
u8 inputStdGetCode(u32 n);
void inputStdGetActiveSize(u32 n, u32* width, u32* height);
bool inputStdIsHdVideo(u32 n);

// The format of a video standard at its whole rate or at 1/1.001 of it. INPUTSTD_UNKNOWN for a standard that
// has none, and for a raster that is no standard.
u32 inputStdOfVidStd(u32 vid_std, bool div_1_001);

}  // namespace mv
