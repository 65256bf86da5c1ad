// The hardware layer's start and the card-wide registers of the video outputs: raster size, interrupts, clock
// family and transceiver resets. An output's timing and windows are in visout_hardware.h.
#pragma once
#include "lib/util/types.h"

namespace mv {

void hw_init();  // once, before other threads use the FPGAs' sub-modules
void hw_osd_init();
void hw_xcvr_init();

void hw_set_output_raster(u32 out);  // from its video standard
void hw_set_output_reg1a(u32 out, bool on);
void hw_set_output_genlock(u32 out, bool resync);
void hw_set_output_timing_words(u32 out, u32, u32 c, u32 h0, u32 l0, u32 h1, u32 l1, u32 h2, u32 l2, u32 h3,
                                u32 l3);
u32 hw_get_output_field_bit(u32 out);
u32 hw_get_output_status(u32 out);

// ---- The interrupt at the end of a frame, which all outputs share. Enable them before it is attached: then
// an acknowledgement needs no lock.
void hw_enable_output_interrupt(u32 out);
void hw_disable_output_interrupt(u32 out);
u32 hw_get_output_interrupt(u32 out);
bool hw_get_output_interrupt_src();  // true: it is pending at every output
void hw_ack_output_interrupt(u32 out);
void hw_ack_bank_output_interrupts(u32 bank);

// ---- These two sleep
void hw_set_output_clock_mode(u32 mode);  // 0: rates divided by 1.001, 1 and 2: whole ones
void hw_reset_output_xcvr(u32 out);

constexpr u32 hw_xcvr_query(u32, u32) { return 0; }
inline void hw_output_hook() {}

}  // namespace mv
