// What is done once in each output frame, in the thread of the output interrupt: windows get their pages,
// streams their scalers, the clock advances and new display settings are applied. What is slow is left to
// threads (frame_tasks.h). Start in this order: oisr_init, attach the interrupt, oisr_enable.
#pragma once
#include "lib/util/types.h"

namespace mv {

void oisr_init();
void oisr_enable();
u32 oisr_run(u32 unused);  // the handler; returns the number of outputs

// ---- The fields of interlaced outputs, for the menus
u32 oisr_field_share();  // of frames in field 1, in hundredths of a percent
void oisr_field_stats_clear();
u32 oisr_field_mismatch_count();  // frames in which the outputs were in different fields
void oisr_field_mismatch_clear();

}  // namespace mv
