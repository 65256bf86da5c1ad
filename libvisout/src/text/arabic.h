// The letters of scripts that run from right to left. Those of Arabic join.
#pragma once
#include "lib/util/types.h"

namespace mv {

constexpr bool is_hebrew(u32 code) { return code >= 0x590 && code <= 0x5FF; }
constexpr bool is_arabic(u32 code) { return code >= 0x600 && code <= 0x6FF; }

constexpr u32 MAX_ARABIC_LENGTH = 256;  // what is longer is cut

// Gives letters the forms in which they join. Returns the new length: some pairs of letters become one. For
// the render thread alone.
u32 shape_arabic(u32 count, const u32* codes, u32 (&shaped)[MAX_ARABIC_LENGTH]);

}  // namespace mv
