#include "bsp/time/calendar.h"

namespace mv {

enum : s64 { DAY = 24 * 60 * 60 };

// Meeus: days of the Julian calendar, corrected by the leap days that centuries lack.
s32 tm_to_time(const tm* date) {
    s64 month = s64(date->tm_mon) + 1, year = s64(date->tm_year) + 1900;
    if (month < 3) {
        month += 12;
        --year;
    }
    const s64 days = (1461 * year + 6'890'076) / 4 + 153 * (month + 1) / 5 + date->tm_mday + 2 - year / 100 +
                     year / 400 - 2'442'112;
    return s32(((days * 24 + date->tm_hour) * 60 + date->tm_min) * 60 + date->tm_sec);
}

// Fliegel and Van Flandern, from the number of a day.
tm* time_to_tm64(const s64* seconds, tm* date) {
    s64 day = *seconds / DAY, second = *seconds % DAY;
    if (second < 0) {  // before 1970
        second += DAY;
        --day;
    }
    s64 l = day + 2'509'157;
    const s64 n = 4 * l / 146'097;
    l -= (146'097 * n + 3) / 4;
    const s64 i = 4000 * (l + 1) / 1'461'001;
    l = l - 1461 * i / 4 + 31;
    const s64 j = 80 * l / 2447, k = j / 11;

    const day_time t = day_time_of(u64(second));
    *date = {s32(t.second), s32(t.minute), s32(t.hour)};
    date->tm_mday = s32(l - 2447 * j / 80);
    date->tm_mon = s32(j + 1 - 12 * k);
    date->tm_year = s32(100 * n + i + k - 6800);
    return date;
}

tm* time_to_tm(const s32* seconds, tm* date) {
    const s64 wide = u32(*seconds);
    return time_to_tm64(&wide, date);
}

}  // namespace mv
