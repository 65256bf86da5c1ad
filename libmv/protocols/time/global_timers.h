// Four timers that run on the other core, which sends all of them when one has moved. Any thread may call.
#pragma once
#include "lib/util/types.h"

namespace mv {

constexpr u32 NUM_GLOBAL_TIMERS = 4;
constexpr u32 GLOBAL_TIMER_BYTES = 52, GLOBAL_TIMERS_BYTES = NUM_GLOBAL_TIMERS * GLOBAL_TIMER_BYTES;
constexpr u32 GLOBAL_TIMER_TEXT_LENGTH = 8;

void global_timers_init();
void global_timers_set(const u8* records);  // GLOBAL_TIMERS_BYTES, as they were sent

// A timer that does not exist stands at 0.
void global_timer_get(u32 timer, s32* hours, s32* minutes, s32* seconds);
void global_timer_text(u32 timer, u32* count, u32 (&text)[GLOBAL_TIMER_TEXT_LENGTH]);  // "13:05:09"

}  // namespace mv
