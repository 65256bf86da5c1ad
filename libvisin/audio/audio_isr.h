// The work on an input's audio interrupt, for a board that meters sound from its samples. This card has no
// such interrupt: nobody starts the work or establishes the handler. visinit_init comes first.
#pragma once
#include "lib/util/types.h"

namespace mv {

void audio_isr_start();  // and the thread "audio_lp"
void audio_isr_handler(u32 bank);
void audio_isr_run(u32 input);
void audio_isr_skip(u32 input, u32 interrupts);  // the next so many are only counted

}  // namespace mv
