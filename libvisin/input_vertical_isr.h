// The work on each field of each input. What must be done within the field runs in the bank's interrupt
// thread; the slow decoders run in the thread "ivisr_lp", for one input after the other. Start in this order:
// visinit_init, ivisr_init, fault_status_start, ivisr_attach_interrupts.
#pragma once
#include "lib/util/types.h"

namespace mv {

void ivisr_init();
void ivisr_attach_interrupts();  // that of the outputs, too

void ivisr_run(u32 bank);  // for its lowest input that is pending
void ivisr_run_video(u32 input);

}  // namespace mv
