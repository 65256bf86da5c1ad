// The time of day, kept as a distance to the processor's time base: reading it needs no clock chip. Until it
// is first set it is the time since start. A word of seconds counts without a sign, so it lasts until 2106.
#pragma once
#include "lib/util/types.h"

namespace mv {

struct tod_time {
    s32 seconds;  // since 1970-01-01 00:00
    s32 microseconds;
};
struct tod_time_ns {
    u64 seconds;
    u32 nanoseconds;
};

// These return 0.
int tod_set(const tod_time& time);
int tod_get(tod_time* time);
int tod_set_ns(const tod_time_ns& time);
int tod_get_ns(tod_time_ns* time);

// Whole seconds, also stored through the pointer when there is one.
s32 tod_seconds(s32* seconds = nullptr);
u64 tod_seconds64(u64* seconds = nullptr);

}  // namespace mv
