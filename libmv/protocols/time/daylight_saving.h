// When daylight saving starts and ends. Until they are set both rules are zeros, and it never starts.
#pragma once
#include "lib/util/types.h"

namespace mv {

enum : u32 { DST_DAY_OF_MONTH, DST_DAY_OF_WEEK };
constexpr u32 DST_LAST_WEEK = 0;

struct DstRule {
    u32 mode;
    u32 hour;   // on the wall's clock just before the change
    u32 day;    // of the month, from 1; or of the week, 1 Sunday to 7 Saturday
    u32 week;   // for a day of the week: the first to the fourth in the month, or DST_LAST_WEEK
    u32 month;  // from 1
};
constexpr DstRule DST_DEFAULT_START = {.mode = DST_DAY_OF_WEEK, .hour = 2, .day = 1, .week = 2, .month = 3};
constexpr DstRule DST_DEFAULT_END = {.mode = DST_DAY_OF_WEEK, .hour = 2, .day = 1, .week = 1, .month = 11};

void sntp_get_dst_start(DstRule* rule);
void sntp_get_dst_end(DstRule* rule);
void sntp_set_dst_start(const DstRule* rule);
void sntp_set_dst_end(const DstRule* rule);

s32 dst_rule_hour(s32 year, u32 month, u32 week, u32 day, u32 hour, u32 mode);  // counted from New Year
bool dst_in_effect(s64 standard_time);  // local standard time, in seconds since 1970

}  // namespace mv
