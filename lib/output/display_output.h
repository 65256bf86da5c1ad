// What the outputs show: their rasters and the frame rate that all of them have. The display wall keeps these
// settings, so a getter tells a new one only after the next output frame has applied it.
#pragma once
#include "lib/util/types.h"

namespace mv {

// Both bring the wall's active settings to the outputs: timing, PLL and DisplayPort of those that have
// changed. They sleep half a second when they switch the clock.
void display_outputs_init();
void display_update_all();

void display_output_set_standard(u32 out, u32 raster);
void display_set_wall_mode(u32 rate_index);  // despite its name: the refresh rate

// These two are only kept: neither changes the picture. Other values are ignored.
void display_output_set_rotation(u32 out, u32 degrees);  // 0, 90 or 270
u32 display_output_rotation(u32 out);
void display_output_set_4k_format(u32 out, u32 format);  // 0 to 2; a change sets the output up anew
u32 display_output_4k_format(u32 out);

// Its raster, see raster_std.h; of an interlaced one the progressive form.
u32 display_output_standard(u32 out);
bool display_output_is_interlaced(u32 out);
u32 output_v_act_start(u32 out, u32 field);  // the first active line of field 0 or 1, counted from 1

// In Hz, as a fraction: 60000 / 1001.
u32 output_frame_rate_num();
u32 output_frame_rate_den();

}  // namespace mv
