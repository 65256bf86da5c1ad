// The registers of one output: its timing generators and its 64 video windows. One thread sets up an output
// at a time. A window's size and page are kept here until hw_win_update sends them to the FPGA.
//     visout::hw_set_sdi_output_h_act_start(out, 191);
//     visout::hw_set_sdi_output_v_act_start(out, 21, 584);  // of fields 1 and 2
#pragma once
#include "lib/util/types.h"

namespace mv {

void visout_hw_init();  // the state that is no register's

namespace visout {

// ---- Timing. A register holds two fields, and a call changes its own one only.
struct timing_field {
    u8 reg, shift, bits;
    void operator()(u32 out, u32 value) const;
};
struct timing_field_pair {  // the second value belongs into the next register
    u8 reg, shift, bits;
    void operator()(u32 out, u32 field1, u32 field2) const;
};

// clang-format off
// The SDI generator's                                           and the interlace converter's
constexpr timing_field_pair
    hw_set_sdi_output_v_act_start   {0x01, 16, 16},  hw_set_p2i_output_v_act_start   {0x35, 16, 16},
    hw_set_sdi_output_v_act_stop    {0x01,  0, 16},  hw_set_p2i_output_v_act_stop    {0x35,  0, 16},
    hw_set_sdi_output_v_bit_start   {0x03, 16, 16},  hw_set_p2i_output_v_bit_start   {0x37, 16, 16},
    hw_set_sdi_output_v_bit_stop    {0x03,  0, 16},  hw_set_p2i_output_v_bit_stop    {0x37,  0, 16},
    hw_set_sdi_output_win_v_start   {0x0b, 16, 12},
    hw_set_sdi_output_win_v_stop    {0x0b,  0, 12};
constexpr timing_field
    hw_set_sdi_output_f_bit_start   {0x05, 16, 16},  hw_set_p2i_output_f_bit_start   {0x39, 16, 16},
    hw_set_sdi_output_f_bit_stop    {0x05,  0, 16},  hw_set_p2i_output_f_bit_stop    {0x39,  0, 16},
    hw_set_sdi_output_h_tot_stop    {0x06, 16, 16},  hw_set_p2i_output_h_tot_stop    {0x3a, 16, 16},
    hw_set_sdi_output_h_end_of_line {0x06,  0, 16},  hw_set_p2i_output_h_end_of_line {0x3a,  0, 16},
    hw_set_sdi_output_h_act_start   {0x07, 16, 12},  hw_set_p2i_output_h_act_start   {0x3b, 16, 12},
    hw_set_sdi_output_h_act_stop    {0x07,  0, 12},  hw_set_p2i_output_h_act_stop    {0x3b,  0, 12},
    hw_set_sdi_output_h_bit_start   {0x08, 16, 12},  hw_set_p2i_output_h_bit_start   {0x3c, 16, 12},
    hw_set_sdi_output_h_bit_stop    {0x08,  0, 12},  hw_set_p2i_output_h_bit_stop    {0x3c,  0, 12},
    hw_set_sdi_output_h_sav_start   {0x09, 16, 12},  hw_set_p2i_output_h_sav_start   {0x3d, 16, 12},
    hw_set_sdi_output_h_sav_stop    {0x09,  0, 12},  hw_set_p2i_output_h_sav_stop    {0x3d,  0, 12},
    hw_set_sdi_output_h_eav_start   {0x0a, 16, 12},  hw_set_p2i_output_h_eav_start   {0x3e, 16, 12},
    hw_set_sdi_output_h_eav_stop    {0x0a,  0, 12},  hw_set_p2i_output_h_eav_stop    {0x3e,  0, 12},
    hw_set_sdi_output_win_h_start   {0x0d, 16, 12},
    hw_set_sdi_output_win_h_stop    {0x0d,  0, 12},
    hw_set_sdi_output_win_v_offset  {0x0e, 16, 12},
    hw_set_sdi_output_win_h_offset  {0x0e,  0, 12};
// clang-format on

void hw_set_sdi_output_tlpf(u32 out, u32 lines, u32, u32);
void hw_set_p2i_output_tlpf(u32 out, u32 lines, u32, u32);
void hw_set_sdi_output_phase(u32 out, u32 a, u32 b);
void hw_set_p2i_output_phase(u32 out, u32 a, u32 b);
void hw_set_sdi_sync_mask(u32 out, u32 a, u32 b, u32 c, u32 d);

void hw_set_output_rate_class(u32 out, u64 rate_class);  // 0 to 3, for the next function
void hw_set_sdi_output_sd_not_hd(u32 out, bool sd, bool flag_b, bool flag_c);
inline void hw_output_hook_a(u32, bool) {}
inline void hw_output_hook_b(u32, u32, u32) {}

// ---- Windows
void hw_set_win_horizontal(u32 out, u32 win, u32 x, u32 width);
void hw_set_win_vertical(u32 out, u32 win, u32 y, u32 height);
void hw_set_win_page(u32 out, u32 win, u32 page);
void hw_win_update(u32 out, u32 win);

// Those that are on and those in front of the others; bit n is window n.
void hw_set_windows_enabled(u32 out, u64 windows);
void hw_set_windows_in_front(u32 out, u64 windows);
void hw_set_window_enable(u32 out, u32 win, bool enable);
void hw_set_window_z(u32 out, u32 win, u32 z);  // 0 or 1
void hw_set_output_mode(u32 out, u8 mode);    // not 0: no window is shown, from the next enable or disable on
void hw_set_layer_alpha(u32 out, u32 alpha);  // 0 to 128

}  // namespace visout
}  // namespace mv
