// What the floors below the display wall need of it; see DisplayWallSys. Getters tell what is applied, and
// what is set takes effect with the next output frame.
#pragma once
#include "lib/util/types.h"

namespace mv {

u32 wall_resolution(u32 output);
u32 wall_refresh_rate();
u32 wall_next_refresh_rate();  // as it is set
void wall_set_resolution(u32 raster, u32 output);
void wall_set_refresh_rate(u32 index);
void wall_set_dirty();
void wall_wait_until_applied();  // before any lock

}  // namespace mv
