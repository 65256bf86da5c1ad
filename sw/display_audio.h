// Which source each display's sound comes from. Layouts choose it; whoever reports it to the other core asks
// what has changed, one display at a time.
#pragma once
#include "lib/util/types.h"

namespace mv {

void display_audio_sources_reset();
void display_set_audio_source(u32 display, u32 source);  // counted from 0; others are ignored
bool display_audio_source_changed(u32* display, u32* source);
void display_audio_source_untold(u32 display);  // it counts as changed again
void display_audio_dump();

}  // namespace mv
