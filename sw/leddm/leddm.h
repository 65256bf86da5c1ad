// The eight characters and three buttons at the card's edge. Model, version and address scroll by until the
// select button opens the menu (sw/leddm/leddm_menu.cpp). They have one thread, which nobody else may draw
// for.
#pragma once
#include "lib/util/types.h"

namespace mv {

extern u32 leddm_reboot_needed;  // not 0: the text that scrolls by asks for it

int leddm_start(int priority);

}  // namespace mv
