// What the outputs show: their rasters and the frame rate that all of them have. The display wall keeps these
// settings, so a getter tells a new one only after the next output frame has applied it.
#pragma once
#include "lib/output/output_calls.h"

namespace mv {

// Both bring the wall's active settings to the outputs: timing, PLL and DisplayPort of those that have
// changed. They sleep half a second if the clock does not fit yet.
void display_outputs_init();
void display_update_all();
// Each family of frame rates has a clock of its own. So whoever can't sleep has it switched to that of the
// next rate before the wall is updated.
bool display_clock_fits();
void display_switch_clock();

void display_output_set_standard(u32 out, u32 raster);
void display_set_wall_mode(u32 rate_index);  // despite its name: the refresh rate

// These two are only kept: neither changes the picture. Other values are ignored.
void display_output_set_rotation(u32 out, u32 degrees);  // 0, 90 or 270
u32 display_output_rotation(u32 out);
void display_output_set_4k_format(u32 out, u32 format);  // 0 to 2; a change sets the output up anew
u32 display_output_4k_format(u32 out);

}  // namespace mv
