// Genlock: the outputs follow a house reference whose field rate is theirs. The analog reference is searched
// on two inputs; the other source is the stream of tav_reference.h.
#pragma once
#include "lib/util/types.h"
#include "sw/fpga_reg_if.h"

namespace mv {

void tav_reference_init();  // once, at start-up
void genlock_service();     // once every output frame
void genlock_monitor();     // the analog reference; every sixth call has an effect

void genlock_set_source(u32 source);  // 0: analog, 1: a stream with time stamps
u32 genlock_source();
void genlock_force_update();  // decides anew whether the outputs can be locked

bool genlock_is_locked();
bool genlock_ref_present();
u32 genlock_ref_select();    // 0 or 1
u32 genlock_ref_standard();  // 0: PAL, 1: NTSC, 3: there is no reference
void genlock_ref_standard_text(char* buffer, u32 size);

extern bool genlock_resync_request[MAX_VID_OUTPUTS];  // synchronises an output anew; ends by itself

}  // namespace mv
