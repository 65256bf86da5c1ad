// What the outputs show: their rasters and the frame rate that all of them have.
#pragma once
#include "lib/util/types.h"

namespace mv {

u32 display_output_standard(u32 out);  // its raster, see raster_std.h
bool display_output_is_interlaced(u32 out);
u32 output_v_act_start(u32 out, u32 field);  // the first active line of field 0 or 1, counted from 1

// In Hz, as a fraction: 60000 / 1001.
u32 output_frame_rate_num();
u32 output_frame_rate_den();

}  // namespace mv
