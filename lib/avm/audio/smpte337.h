// Finds out which pairs of an input's sound carry bursts of coded data (ST 337), and of which type, and tells
// the AudioInput. The receiver looks at one group at a time; "ivisr_lp" takes the next with each poll.
#pragma once
#include "lib/util/types.h"

namespace mv {

void smpte337_reset_all();
void smpte337_poll(u32 input);
void smpte337_clear(u32 input);  // no pair carries anything

}  // namespace mv
