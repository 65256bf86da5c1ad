// The order in which the characters of a mixed line are drawn: Unicode's bidirectional algorithm, for lines
// that run from right to left as a whole.
#pragma once
#include "lib/util/types.h"

namespace mv {

constexpr u32 MAX_BIDI_LENGTH = 256;

// Puts a line of up to that many characters into the order from left to right, and brackets where they open
// and close. Returns how many are left: characters that only steer the order are gone.
u32 order_line(u32* codes, u32 count);

}  // namespace mv
