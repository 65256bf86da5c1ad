// Sound in the FPGAs: which input's sound an output embeds, and the monitor that measures the sound of the
// inputs. An input has 16 channels or 8 pairs of them. One thread at a time routes; the loudness settings
// belong to the thread that measures loudness.
#pragma once
#include "lib/util/types.h"

namespace mv {

// ---- Outputs
void hw_set_emb_aud_route(u32 input, u32 output);
void hw_set_emb_aud_enable(u32 output, u32 enable);
void hw_set_audout_fifo_delay(u32 output, u32 frame_rate);  // in hertz

// ---- The monitor's settings
struct audmon_setting {
    u8 reg, per_input;
    u16 mask;
    void operator()(u32 input, u32 channel, u32 value) const;  // or pair
};
// clang-format off
constexpr audmon_setting
    hw_set_audmon_silence_threshold      {105, 16, 0xFFFF},
    hw_set_audmon_silence_duration       {106, 16, 0x02FF},
    hw_set_audmon_over_threshold         {107, 16, 0xFFFF},
    hw_set_audmon_samephase_threshold    {108,  8, 0x03FF},
    hw_set_audmon_samephase_duration     {109,  8, 0x02FF},
    hw_set_audmon_invertedphase_threshold{110,  8, 0x03FF},
    hw_set_audmon_invertedphase_duration {111,  8, 0x02FF};
// clang-format on
void hw_set_audmon_common(u32 value);

// ---- What it measured. Select the input first; its bank measures one at a time. False: nothing was read.
using audmon_values = u32[16];  // one for each channel
void hw_set_audmon_src_addr(u32 input);
[[nodiscard]] bool hw_get_audmon_peak_rms_data(u32 input, audmon_values& first, audmon_values& second);
[[nodiscard]] bool hw_get_audmon_aud_status(u32 input, audmon_values& first, audmon_values& second);

// ---- Loudness
void hw_set_amon_read_src(u32 input);  // before the next two
[[nodiscard]] bool hw_get_amon_energy(u32 input, audmon_values& energy);
u32 hw_get_amon_stat(u32 input, u32 channel);
void hw_set_amon_silence_over(u32 input, u32 channel, u32 a, u32 b, u32 c, u32 d);
void hw_set_amon_loudness(u32 input, u32 channel, u32 a, u32 b, u32 c);
void hw_set_amon_progam(u32 input, u32 channel, u32 program);

}  // namespace mv
