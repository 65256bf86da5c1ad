// The battery-backed clock chip on the local bus. It is read once at start, for the time of day
// (bsp/time/tod.h), and for display.
#pragma once
#include "bsp/time/calendar.h"

namespace mv {

struct rtc_t {
    u32 base;  // of the chip's 32 KiB window
    u32 battery_bad;
    u32 attached;
    u64 check_ms;  // when rtc_check_start took `check`
    u8 check[8];
};

// Attaches the clock and resets one with an impossible date. Null when it is attached already; the first
// argument has no meaning.
rtc_t* rtc_init(u32, u32 window);
void rtc_get_time(const rtc_t* clock, tm* date);
void rtc_set_time(const rtc_t* clock, const tm* date);

// Panics unless the clock has moved within a second.
void rtc_check_start(rtc_t* clock);
void rtc_check_running(const rtc_t* clock);

}  // namespace mv
