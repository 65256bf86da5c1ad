// The card's time of day, in UTC. The output frames advance it and the time services set it; any thread may
// call. A timestamp counts as SNTP does: seconds since 1900 in the upper half, their fraction in the lower.
#pragma once
#include "lib/util/types.h"

namespace mv {

constexpr u32 SECONDS_UNTIL_1970 = 2'208'988'800, SECONDS_UNTIL_2005 = 3'313'526'400;
constexpr u64 SNTP_SECOND = u64(1) << 32;

// Two words to the card's processor: it is read and changed in a critical section.
inline u64 frame_locked_clock = SECONDS_UNTIL_2005 * SNTP_SECOND;
inline bool sntp_time_debug;  // a switch of the menus

// Seconds since 1970. A timestamp's seconds wrap in 2036: those that would lie before 1970 are after that.
constexpr s64 sntp_to_unix_time(u64 timestamp) {
    return u32(u32(timestamp / SNTP_SECOND) - SECONDS_UNTIL_1970);
}

u64 sntp_timestamp();
// For intervals, in a timestamp's units. Its seconds begin with the clock's, so setting the clock moves it by
// half a second at most.
u64 sntp_running_time();
void sntp_get_time(s64* unix_time);
void sntp_get_time_of_day(u32* hour, u32* minute, u32* second, u32* fraction);  // the fraction is always 0
u64 sntp_last_update();  // the timestamp that was set last
void sntp_print_time_of_day(u32 sntp_seconds);

void sntp_advance(u64 step);

// With the filter enabled, any time but the first that is over ten minutes off waits for another that is off
// by about as much.
void sntp_set_enabled(bool filter);
void sntp_apply_time(u32 sntp_seconds, u32 fraction);
void sntp_set_time(u64 unix_time);
void sntp_apply_offset(s64 offset);  // in a timestamp's units, past the filter

}  // namespace mv
