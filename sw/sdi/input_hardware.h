// The card-wide registers of the video inputs: their interrupts, their buffers of ancillary packets and their
// resets. Enable the interrupts before they are attached: then an acknowledgement needs no lock.
#pragma once
#include "lib/util/types.h"

namespace mv {

// ---- An input interrupts at each field, or without a signal at its maximum time-out
void hw_enable_input_interrupt(u32 input);
bool hw_any_input_interrupt(u32 bank);
bool hw_any_scaler_interrupt(u32 bank);    // they share the line
s32 hw_get_input_interrupt_src(u32 bank);  // the lowest input that is pending, or -1
bool hw_get_input_interrupt(u32 input);
void hw_ack_input_interrupt(u32 input);
void hw_set_input_irq_timeout(u32 input, u32 max_timeout_us, u32 cutoff_timeout_us);
u32 hw_get_input_reg2_bit0(u32 input);  // the field of the current interrupt

// ---- Ancillary packets that have passed the filter
constexpr u32 PROG_ANC_BUF_DEPTH = 512, PROG_ANC_WORDS_PER_READ = 6;
void hw_set_input_anc_timing(u32 input, u32 rate_class);
void hw_input_anc_service(u32 input);  // the same for the input standard that it has now
// `count` brings the room for 10-bit words and takes their number. False: there are none, or none were read.
[[nodiscard]] bool hw_get_prog_anc_data(u32 input, bool, u16* words, u32& count);

u32 hw_get_input_reg5(u32 input);     // its status; 0 while it has no signal
void hw_pulse_input_reg1(u32 input);  // clears its count of RTP errors
void hw_reset_input_xcvr(u32 input);  // takes 20 us

constexpr u32 VISIN_NUM_INPUT_PAGES_PER_VID = 6;
void hw_calc_vid_in_page(u32 input, u32 page);  // which of its pages the input writes
void hw_set_input_field5(u32 input, u32 value);

// ---- Places where a card with an interrupt for sound would have something to do
u64 hw_get_audio_interrupt_status(u32 bank);
constexpr void hw_input_irq_hook() {}
constexpr s32 hw_get_audio_interrupt_src() { return -1; }
constexpr void hw_enable_audio_interrupt(u32 /*input*/) {}
constexpr void hw_ack_audio_interrupt(u32 /*input*/) {}
constexpr void hw_audio_irq_select(u32 /*input*/) {}
constexpr void hw_set_audio_irq_timeout(u32 /*input*/, u32 /*timeout*/) {}
constexpr u32 hw_read_audio_irq_hi(u32 /*input*/) { return 0; }
constexpr u32 hw_read_audio_irq_lo(u32 /*input*/) { return 0; }
constexpr u32 hw_audio_irq_zero_a() { return 0; }
constexpr u32 hw_audio_irq_zero_b() { return 0; }

}  // namespace mv
