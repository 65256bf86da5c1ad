// What the display wall asks of the board. This one's graphics link has no limit, and its outputs no offsets.
#pragma once
#include "lib/util/types.h"

namespace mv {

// Negative: the link can't carry such a raster. Its last two arguments come from the next two functions.
constexpr int visout_null_hook_a(u32 /*lines*/, u32 /*total_width*/, u32 /*active_width*/, u32, u32) {
    return 0;
}
constexpr u32 visout_null_hook_b(u32 /*rate*/) { return 0; }
constexpr u32 visout_null_hook_c(u32 /*rate*/) { return 0; }

constexpr void visout_null_hook_d(s32 /*h_offset*/, u32 /*output*/) {}  // an offset has changed
constexpr void visout_null_hook_e(s32 /*v_offset*/, u32 /*output*/) {}

}  // namespace mv
