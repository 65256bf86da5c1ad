// The card's time of day, as SNTP counts it: seconds since 1900 in the upper half, their fraction in the
// lower. The output frame's work advances it, and the time services set it. It is two words to the card's
// processor: a thread reads and writes it in a critical section.
#pragma once
#include "lib/util/types.h"

namespace mv {

constexpr u32 SECONDS_UNTIL_2005 = 3'313'526'400;
inline u64 frame_locked_clock = u64(SECONDS_UNTIL_2005) << 32;

}  // namespace mv
