// The receiver of an input: the rate that it listens at, what it measures of the signal, and the video
// standard that it is programmed for. The calls for one input come from one thread at a time.
#pragma once
#include "sw/sdi/visin_hardware.h"

namespace mv {

// Nominal rates in hertz, from the measured line period and the total lines of a frame; 0 when either is 0.
u32 hw_get_frame_rate(u32 src, u32 lines);  // 59, 29 and 23 are those divided by 1.001
u32 hw_get_field_rate(u32 src, u32 htotal, u32 lines, u32 vactive);

namespace visin {

// Sets the rate and resets the transceiver; sleeps.
void hw_set_viddetect_clk(u32 src, bool hd, bool three_g, bool level_b, bool twelve_g, bool six_g);
bool hw_is_mgt_vid_h_locked(u32 src);
bool hw_is_mgt_vid_pres(u32 src);

// Programs the receiver for the standard that it measures; visin_mgt_raster_standard tells which.
void hw_set_mgt_raster_standard(u32 src);
// Each call is a measurement. The answer changes with the eleventh in a row that differs.
bool hw_is_div_1_001(u32 src, u32 lines, bool interlaced);

u32 hw_get_input_reg11(u32 src);

// Places where a card with analog inputs would have something to do.
constexpr void hw_set_detect_mode(u32 /*src*/, u32 /*mode*/) {}
constexpr void hw_input_hook_b(u32 /*src*/, u32 /*flag*/, bool /*rate_is_1001*/) {}

}  // namespace visin
}  // namespace mv
