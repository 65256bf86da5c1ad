// Calendar dates (UTC) and seconds since 1970-01-01 00:00.
#pragma once
#include "lib/util/types.h"

namespace mv {

struct tm {
    s32 tm_sec = 0, tm_min = 0, tm_hour = 0;
    s32 tm_mday = 0;                             // from 1
    s32 tm_mon = 0;                              // from 0
    s32 tm_year = 0;                             // since 1900
    s32 tm_wday = 0, tm_yday = 0, tm_isdst = 0;  // not used
};

struct day_time {
    u32 hour, minute, second;
};
constexpr day_time day_time_of(u64 seconds) {  // whole days are dropped
    return {u32(seconds / 3600 % 24), u32(seconds / 60 % 60), u32(seconds % 60)};
}

s32 tm_to_time(const tm* date);
tm* time_to_tm64(const s64* seconds, tm* date);
tm* time_to_tm(const s32* seconds, tm* date);  // 1970 to 2106

}  // namespace mv
