// What the hardware layer asks about the outputs: the settings that are applied; see display_output.h.
#pragma once
#include "lib/util/types.h"

namespace mv {

// Its raster, see raster_std.h; of an interlaced one the progressive form.
u32 display_output_standard(u32 out);
bool display_output_is_interlaced(u32 out);
u32 output_v_act_start(u32 out, u32 field);  // the first active line of field 0 or 1, counted from 1

// In Hz, as a fraction: 60000 / 1001.
u32 output_frame_rate_num();
u32 output_frame_rate_den();

}  // namespace mv
