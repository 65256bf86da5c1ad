#include "bsp/time/tod.h"

#include "bsp/board_support.h"
#include "zyk/timebase.h"

namespace mv {

static s64 tod_offset;  // ticks from the time base to the time of day

// Not the kernel's word for it: the board sets the time of day before the kernel knows its clock.
static u32 ticks_per_second() { return bus_frequency / 4; }

static int set(u64 seconds, s64 parts, s64 parts_per_second) {
    const u32 hz = ticks_per_second();
    tod_offset = s64(seconds * hz + u64(parts * hz / parts_per_second) - tb_now());
    return 0;
}

static u64 ticks() { return tb_now() + u64(tod_offset); }

// Splits the time of day into whole seconds and the parts beyond them.
static u64 get(u32* parts, u32 parts_per_second) {
    const u32 hz = ticks_per_second();
    const u64 now = ticks();
    *parts = u32(now % hz * parts_per_second / hz);
    return now / hz;
}

int tod_set(const tod_time& time) { return set(u32(time.seconds), time.microseconds, 1'000'000); }
int tod_set_ns(const tod_time_ns& time) { return set(time.seconds, time.nanoseconds, 1'000'000'000); }

int tod_get(tod_time* time) {
    u32 microseconds;
    time->seconds = s32(get(&microseconds, 1'000'000));
    time->microseconds = s32(microseconds);
    return 0;
}

int tod_get_ns(tod_time_ns* time) {
    time->seconds = get(&time->nanoseconds, 1'000'000'000);
    return 0;
}

u64 tod_seconds64(u64* seconds) {
    const u64 now = ticks() / ticks_per_second();
    if (seconds) *seconds = now;
    return now;
}

s32 tod_seconds(s32* seconds) {
    const s32 now = s32(tod_seconds64());
    if (seconds) *seconds = now;
    return now;
}

}  // namespace mv
