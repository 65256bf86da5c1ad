#include "sw/sdi/visout_hardware.h"

#include <assert.h>

#include "lib/output/output_calls.h"
#include "lib/util/number.h"
#include "lib/util/quotient.h"
#include "sw/fpga_reg_if.h"

namespace mv {

// The output layer's copies of what it can't read back, and what goes into no register.
constexpr u32 TIMING_REGISTERS = 0x40;
struct output_state {
    u32 timing[TIMING_REGISTERS];
    u64 rate_class;
    u64 enabled_windows, front_windows;
    u8 mode;
};
static output_state states[MAX_VID_OUTPUTS];

static output_state& state_of(u32 out) {
    assert(out < MAX_VID_OUTPUTS);
    return states[out];
}
static void write(u32 out, u32 reg, u64 value) { fpga_write(hw_out_reg(out, reg), value); }
static u32 halves(u32 high, u32 low) { return high << 16 | (low & 0xFFFF); }

void visout_hw_init() {
    for (output_state& state : states) state.rate_class = state.mode = 0;
}

namespace visout {

// ---- Timing

void timing_field::operator()(u32 out, u32 value) const {
    u32& all = state_of(out).timing[reg];
    set_field(all, shift, bits, value);
    write(out, reg, all);
}
void timing_field_pair::operator()(u32 out, u32 field1, u32 field2) const {
    timing_field{reg, shift, bits}(out, field1);
    timing_field{u8(reg + 1), shift, bits}(out, field2);
}

void hw_set_sdi_output_tlpf(u32 out, u32 lines, u32, u32) { write(out, 0x00, lines & 0xFFFF); }
void hw_set_p2i_output_tlpf(u32 out, u32 lines, u32, u32) { write(out, 0x34, lines & 0xFFFF); }
void hw_set_sdi_output_phase(u32 out, u32 a, u32 b) { write(out, 0x0f, halves(b & 0xFFF, a & 0xFFF)); }
void hw_set_p2i_output_phase(u32 out, u32 a, u32 b) { write(out, 0x3f, halves(b & 0xFFF, a & 0xFFF)); }
void hw_set_sdi_sync_mask(u32 out, u32 a, u32 b, u32 c, u32 d) {
    write(out, 0x2b, halves(b, a));
    write(out, 0x2c, halves(d, c));
}

void hw_set_output_rate_class(u32 out, u64 rate_class) { state_of(out).rate_class = rate_class; }
void hw_set_sdi_output_sd_not_hd(u32 out, bool sd, bool flag_b, bool flag_c) {
    const u64 rate_class = state_of(out).rate_class;
    const bool fast = rate_class == 2 || rate_class == 3;
    write(out, 0x10, sd ? 0 : !fast ? 1 : flag_b ? 3 : flag_c ? 4 : 2);
}

// ---- Windows

struct win_prop_t {
    u32 x, width, top, height, page;
};
constexpr u32 WINDOWS = 64;
static win_prop_t hw_win_prop[MAX_VID_OUTPUTS][WINDOWS];

static win_prop_t& window(u32 output, u32 win) {
    state_of(output);
    // clang-format off
    assert(win < (sizeof(hw_win_prop[output])/sizeof(win_prop_t)));
    // clang-format on
    return hw_win_prop[output][win];
}

void hw_set_win_horizontal(u32 out, u32 win, u32 x, u32 width) {
    window(out, win).x = x;
    window(out, win).width = width;
}
void hw_set_win_vertical(u32 out, u32 win, u32 y, u32 height) {
    window(out, win).top = output_v_act_start(out, 0) + y;
    window(out, win).height = height;
}
void hw_set_win_page(u32 out, u32 win, u32 page) { window(out, win).page = page; }

void hw_win_update(u32 out, u32 win) {
    constexpr u32 PIXELS_PER_BURST = 24;
    const win_prop_t& w = window(out, win);
    const u32 bursts = quotient_up<u32>(w.width, PIXELS_PER_BURST);
    write(out, 0x15, halves(w.width, w.x));
    write(out, 0x16, bursts * PIXELS_PER_BURST);
    write(out, 0x17, halves(w.height, w.top));
    write(out, 0x18, w.page << 24);
    write(out, 0x19, bursts - 1);
    write(out, 0x14, win);  // the window takes over the registers above
}

void hw_set_windows_enabled(u32 out, u64 windows) {
    output_state& state = state_of(out);
    state.enabled_windows = windows;
    write(out, 0x13, state.mode ? 0 : windows);
}
void hw_set_windows_in_front(u32 out, u64 windows) {
    write(out, 0x42, state_of(out).front_windows = windows);
}

void hw_set_window_enable(u32 out, u32 win, bool enable) {
    u64 windows = state_of(out).enabled_windows;
    if (win < WINDOWS) set_field(windows, win, 1, enable);
    hw_set_windows_enabled(out, windows);
}
void hw_set_output_mode(u32 out, u8 mode) { state_of(out).mode = mode; }

void hw_set_window_z(u32 out, u32 win, u32 z) {
    u64 front = state_of(out).front_windows;
    if (z < 2 && win < WINDOWS) set_field(front, win, 1, z);
    hw_set_windows_in_front(out, front);
}
void hw_set_layer_alpha(u32 out, u32 alpha) { write(out, 0x43, alpha); }

}  // namespace visout
}  // namespace mv
