// The thread "init": brings the card up step by step and ends. DIP switches that ask for an erase of the
// settings leave the card in safe mode, with nothing but its menus and the other core's access.
#pragma once
#include "lib/util/types.h"

namespace mv {

extern u32 nv_reset_requested;  // before init_main: erase the settings first

u32 init_main(void* arg);
u32 check_dip_nv_erase();  // prints and returns the DIP switches, with a warning when they ask for an erase
bool in_safe_mode();       // the switches decide it once, at the start

}  // namespace mv
