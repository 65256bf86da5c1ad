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

// What a stream's pictures show: a part of an input, in fractions, at a size.
struct StreamPicture {
    u32 input = ~0u;
    u32 width = 0, height = 0;
    double x = 0, y = 0, w = 0, h = 0;

    bool operator==(const StreamPicture&) const = default;
};
StreamPicture uc_scaler_lsid_picture(u32 lsid);  // as it is asked for

// The page that a window of this stream is to show now; none while no scaler works on it.
u32 uc_scaler_lsid_current_entry(u32 lsid);
// The same, and none while that page still shows something else, or its input's signal of another standard.
u32 uc_scaler_lsid_page_with(u32 lsid, const StreamPicture& picture);

// Whether the last frame's scaling knew all streams as they are now. Call it with their mutex.
bool uc_scaler_knows_streams();

// ---- Figures of the last frame, for the menus. LSIDs are below 128, scalers below 16.
u32 uc_scaler_get_lsid_dp(u32 lsid);  // frames that its pictures take beyond one
u32 uc_scaler_get_lsid_scaler_mask(u32 lsid);
u32 uc_scaler_get_lsid_id(u32 lsid);          // its pipeline
u32 uc_scaler_get_scaler_bw(u32 scaler);      // pixels left of its budget
u32 uc_scaler_get_scaler_stream(u32 scaler);  // how many it was given

}  // namespace mv
