// The two readers of linear time code, and their settings. This card has no such input, so a reader stands at
// 00:00:00:00, moved by its frame offset when that is enabled. Any thread may call once ltc_init has run.
// Calls return 0, or -1 for a reader that does not exist.
#pragma once
#include "lib/util/types.h"

namespace mv {

constexpr u32 ltc_num_readers() { return 2; }

void ltc_init();  // reads the stored settings
void ltc_save();

// With a negative offset the fields are negative. After an error all are 0.
int ltc_parse(u32 reader, s32* hours, s32* minutes, s32* seconds, s32* frames);

int ltc_set_frames_per_second(u32 reader, u32 fps);  // -1 for 0 too
int ltc_set_frame_offset(u32 reader, s32 frames);
int ltc_get_frame_offset(u32 reader, s32* frames);
int ltc_enable_frame_offset(u32 reader, bool enable);
bool ltc_frame_offset_enabled(u32 reader);
int ltc_set_option(u32 reader, u32 value);  // 0 or 1; it is only kept
int ltc_get_option(u32 reader, u32* value);

// What the readers have received.
int ltc_get_times(u64* a, u64* b);
int ltc_get_digit_pairs(u32* a, u32* b);

}  // namespace mv
