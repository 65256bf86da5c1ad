// The raster standard of each input, which the input interrupts note for the scalers and captions. No
// accessor locks: who needs two values that agree holds a vidcfg_guard.
#pragma once
#include "lib/util/lock_scope.h"
#include "sw/standards/video_standard.h"

namespace mv {

void vidcfg_init(u32 inputs);
u32 vidcfg_max_inputs();
void vidcfg_lock();
void vidcfg_unlock();
using vidcfg_guard = LockScope<vidcfg_lock, vidcfg_unlock>;

void vidcfg_set_raster_standard(u32 src, visin::rasstd_t standard);
visin::rasstd_t vidcfg_get_raster_standard(u32 src);

// ---- Read by nobody: what the outputs show comes from input_read_page (input_scaler.h).
void vidcfg_set_valid_raster_standard(u32 src, visin::rasstd_t standard);  // the last one that was valid
visin::rasstd_t vidcfg_get_valid_raster_standard(u32 src);
void vidcfg_set_read_page(u32 src, u32 page);
u32 vidcfg_get_read_page(u32 src);
void vidcfg_set_repeat(u32 src, bool parity);  // of the field in that page
bool vidcfg_get_repeat(u32 src);
void vidcfg_set_word_a(u32 src, u32 value);
u32 vidcfg_get_word_a(u32 src);
void vidcfg_set_word_b(u32 src, u32 value);
u32 vidcfg_get_word_b(u32 src);
void vidcfg_set_flag_c(u32 src, bool value);
bool vidcfg_get_flag_c(u32 src);

}  // namespace mv
