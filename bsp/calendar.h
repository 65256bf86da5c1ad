// Calendar dates (UTC) and seconds since 1970-01-01 00:00.
#pragma once
#include "lib/util/types.h"

namespace mv {

struct tm {
    s32 tm_sec, tm_min, tm_hour;
    s32 tm_mday;
    s32 tm_mon;                      // 0 to 11
    s32 tm_year;                     // since 1900
    s32 tm_wday, tm_yday, tm_isdst;  // always 0
};

s32 tm_to_time(const tm* date);
tm* time_to_tm64(const s64* seconds, tm* date);
tm* time_to_tm(const s32* seconds, tm* date);

}  // namespace mv
