// What the floors below the display wall need of it; see DisplayWallSys. Getters tell what is applied, and
// what is set takes effect with the next output frame.
#pragma once
#include "lib/util/types.h"

namespace mv {

u32 wall_resolution(u32 output);
u32 wall_refresh_rate();
u32 wall_next_refresh_rate();                             // as it is set
void wall_change_mode(u32 output, u32 raster, u32 rate);  // DisplayWallSys::changeMode
void wall_set_dirty();

}  // namespace mv
