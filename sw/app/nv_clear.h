// The question at a start whether the settings shall be cleared.
#pragma once
#include "lib/util/types.h"

namespace mv {

// Clears them when the DIP switches (mode 1) or, within five seconds, a key at the console (mode 0) ask for
// it, and resets the card.
void nv_clear_prompt(u32 mode);

}  // namespace mv
