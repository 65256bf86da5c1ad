#include "libmv/protocols/time/daylight_saving.h"

#include "bsp/time/calendar.h"
#include "lib/util/number.h"

namespace mv {

static DstRule start_rule, end_rule;

void sntp_get_dst_start(DstRule* rule) { *rule = start_rule; }
void sntp_get_dst_end(DstRule* rule) { *rule = end_rule; }
void sntp_set_dst_start(const DstRule* rule) { start_rule = *rule; }
void sntp_set_dst_end(const DstRule* rule) { end_rule = *rule; }

// Years count from 2000 here, and every fourth is a leap year.
static u32 month_length(u32 year, u32 month) {
    static constexpr u8 DAYS[] = {31, 28, 31, 30, 31, 30, 31, 31, 30, 31, 30, 31};
    return DAYS[month - 1] + (month == 2 && year % 4 == 0);
}

// In a month that begins so many days after New Year; the first day is 0.
static u32 weekday_in_month(u32 year, u32 month, u32 days_before, u32 week, u32 day) {
    constexpr u32 SATURDAY = 7;  // 1 January 2000
    const u32 first_of_month = (SATURDAY + year * 365 + (year + 3) / 4 + days_before) % 7;
    const u32 first = (day + 7 - first_of_month) % 7;
    return first + 7 * (week == DST_LAST_WEEK ? (month_length(year, month) - 1 - first) / 7 : week - 1);
}

s32 dst_rule_hour(s32 full_year, u32 month, u32 week, u32 day, u32 hour, u32 mode) {
    const u32 year = u32(clamp(full_year, 2000, 2200) - 2000);
    month = clamp<u32>(month, 1, 12);
    u32 days = 0;
    for (u32 m = 1; m < month; ++m) days += month_length(year, m);
    days += mode == DST_DAY_OF_MONTH ? day - 1 : weekday_in_month(year, month, days, week, day);
    return s32(days * 24 + hour);
}

bool dst_in_effect(s64 standard_time) {
    tm date;
    time_to_tm64(&standard_time, &date);
    const auto hour_of = [&](const DstRule& r) {
        return dst_rule_hour(date.tm_year + 1900, r.month, r.week, r.day, r.hour, r.mode);
    };
    const s32 start = hour_of(start_rule), end = hour_of(end_rule);
    const s32 now =
        hour_of({DST_DAY_OF_MONTH, u32(date.tm_hour), u32(date.tm_mday), 0, u32(date.tm_mon + 1)});
    const bool started = start <= now, ended = now + 1 >= end;  // the end is given in summer time
    return start <= end ? started && !ended : started || !ended;
}

}  // namespace mv
