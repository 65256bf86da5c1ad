// What an input's receiver finds in its pictures: whether they are frozen or black, and counts that tell of
// macroblocks. A value that is too wide for its register loses its upper bits.
#pragma once
#include "lib/util/types.h"

namespace mv::visin {

// ---- Frozen and black
bool hw_is_video_frozen(u32 src);
bool hw_is_video_black(u32 src);
void hw_set_frzblk_field_lo(u32 src, u32 line);  // the first and
void hw_set_frzblk_field_hi(u32 src, u32 line);  // the last line that is looked at
void hw_set_frzblk_noise_threshold(u32 src, u32 threshold);
void hw_set_frzblk_nomo_black_tolerance(u32 src, u32 nomotol, u32 blacktol);
constexpr void hw_frzblk_hook_a(u32 /*src*/, u32 /*value*/) {}  // lines are looked at in their whole width
constexpr void hw_frzblk_hook_b(u32 /*src*/, u32 /*value*/) {}

// ---- Macroblocks
void hw_set_macroblk_src_thresh(u32 src, u32 threshold, u32 selector);  // there are two thresholds
u32 hw_get_macroblk_total(u32 src);
u32 hw_get_macroblk_flat(u32 src);
u32 hw_get_macroblk_qxs(u32 src);
u32 hw_get_macroblk_qhvss(u32 src);
u32 hw_get_macroblk_qxl(u32 src);
u32 hw_get_macroblk_qhvsl(u32 src);

}  // namespace mv::visin
