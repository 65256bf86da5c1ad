// What travels beside an input's picture: captions, teletext, programme data, aspect codes, time code and
// cues. The decoders belong to the thread "ivisr_lp". They write into the VideoInput and the caption buffer;
// other threads only take flags and leave requests. An input that the card doesn't have is ignored.
#pragma once
#include "lib/util/types.h"

namespace mv {

void avm_init();

// ---- For "ivisr_lp"
void avm_process_frame(u32 input, s32);  // at each field
void avm_video_lost(u32 input);          // all that was read beside it goes, too

// ---- Since the last call
bool avm_afd_present(u32 input);
bool avm_afd_changed(u32 input);
bool avm_wst_seen(u32 input);
u32 avm_services_seen(u32 input);  // of digital captions; bit 0 for service 1

// ---- Requests, for the next field
void wst_decoder_reset(u32 input);                     // its standard has changed: as if video was lost
void wst_apply_page_number(u32 input);                 // VideoInput::getParam
void selectDecodeServiceNum(u32 source, u32 service);  // of digital captions; 0: none

}  // namespace mv
