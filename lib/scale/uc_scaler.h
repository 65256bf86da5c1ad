// Which pipeline of which output scaler works on a stream is decided anew for each output frame. That frame's
// work first gives the windows their pages, then calls uc_scaler_assign, which needs the streams' mutex
// (video_stream.h).
#pragma once
#include "lib/util/types.h"

namespace mv {

constexpr u32 UC_SCALER_PIPELINES = 6;   // that are used of an output scaler
constexpr u32 UC_SCALER_NO_LSID = 0xFF;  // an idle one
constexpr u32 UC_SCALER_NO_PAGE = ~0u;

void uc_scaler_init();            // before the output interrupt is attached
void uc_scaler_assign(u32 rate);  // output frames a second; 0 counts as 60
void uc_scaler_program(u32 scaler, const u32 lsids[UC_SCALER_PIPELINES]);  // and kicks it
void uc_scaler_isr(u32 bank);                                              // takes its scalers' interrupts

// The page that a window of this stream is to show now. None: no scaler works on it, or the page still has
// its input's signal of another standard.
u32 uc_scaler_lsid_current_entry(u32 lsid);

// ---- Figures of the last frame, for the menus. LSIDs are below 128, scalers below 16.
u32 uc_scaler_get_lsid_dp(u32 lsid);  // frames that its pictures take beyond one
u32 uc_scaler_get_lsid_scaler_mask(u32 lsid);
u32 uc_scaler_get_lsid_id(u32 lsid);          // its pipeline
u32 uc_scaler_get_scaler_bw(u32 scaler);      // pixels left of its budget
u32 uc_scaler_get_scaler_stream(u32 scaler);  // how many it was given

}  // namespace mv
