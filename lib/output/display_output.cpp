#include "lib/output/display_output.h"

#include "lib/dp/tav_dp.h"
#include "lib/fpll/tav_fpll_config.h"
#include "lib/output/output_capture.h"
#include "lib/output/output_timing.h"
#include "libvisout/wall/wall_calls.h"
#include "sw/cardinfo.h"
#include "sw/fpga_reg_if.h"
#include "sw/sdi/audio_hardware.h"
#include "sw/sdi/tav_hardware.h"
#include "sw/standards/raster_std.h"
#include "zyk/kmutex.h"

namespace mv {

// ---- Rasters

u32 display_output_standard(u32 out) {
    const u32 raster = wall_resolution(out);
    return raster == RASTER_1080I60 ? RASTER_1080P60 : raster == RASTER_1080I50 ? RASTER_1080P50 : raster;
}
bool display_output_is_interlaced(u32 out) { return display_output_standard(out) != wall_resolution(out); }

u32 output_v_act_start(u32 out, u32 field) {
    return output_timing(display_output_standard(out)).v_act_start[field != 0];
}

// ---- The rate

enum clock_family : u32 { CLOCK_1001, CLOCK_60, CLOCK_50, CLOCK_UNSET };
static constexpr struct {
    u32 num, den;
    clock_family family;
} rates[FRAME_RATES] = {
    {60000, 1000, CLOCK_60},   {60000, 1001, CLOCK_1001}, {50000, 1000, CLOCK_50},   {48000, 1000, CLOCK_60},
    {48000, 1001, CLOCK_1001}, {30000, 1000, CLOCK_60},   {30000, 1001, CLOCK_1001}, {25000, 1000, CLOCK_50},
};

u32 output_frame_rate_num() { return rates[wall_refresh_rate()].num; }
u32 output_frame_rate_den() { return rates[wall_refresh_rate()].den; }

// ---- Changes

static kmutex_t* display_mode_lock() {
    static ready_mutex mutex;
    return &mutex;
}

void display_output_set_standard(u32 out, u32 raster) { wall_change_mode(out, raster, FRAME_RATES); }
void display_set_wall_mode(u32 rate_index) { wall_change_mode(0, RASTERS, rate_index); }

struct output_state {
    u32 raster = RASTERS, rate = FRAME_RATES;  // what it was last set up for
    u32 rotation = 0, format_4k = 0;
};
static output_state* output_state_of(u32 out) {  // null for an output that no card has
    static output_state states[MAX_VID_OUTPUTS];
    return out < MAX_VID_OUTPUTS ? &states[out] : nullptr;
}

static TAVFPLLConfig& pll_of(u32 out) {
    return *fpll_config_for(hw_out_to_bank(out), hw_out_idx_from_out(out));
}

// Its display loses the picture meanwhile.
static void set_up(u32 out) {
    const u32 raster = output_state_of(out)->raster;
    const auto& rate = rates[output_state_of(out)->rate];
    TAVDP& dp = TAVDP::getInstance(out);
    dp.begin_change();
    output_set_sdi_timing(out, raster, rate.num, rate.den);
    pll_of(out).programFPLLParameters(raster, rate.num, rate.den);
    dp.set_raster(raster);
    dp.end_change();
    hw_set_audout_fifo_delay(out, rate.num / 1000);
}

static clock_family running_clock = CLOCK_UNSET;

static void switch_clock(clock_family family) {
    if (family == running_clock) return;
    running_clock = CLOCK_UNSET;  // none fits meanwhile
    hw_set_output_clock_mode(family);
    running_clock = family;
}

bool display_clock_fits() { return rates[wall_next_refresh_rate()].family == running_clock; }
void display_switch_clock() {
    mutex_guard guard(display_mode_lock());
    switch_clock(rates[wall_next_refresh_rate()].family);
}

void display_update_all() {
    mutex_guard guard(display_mode_lock());
    const u32 rate = wall_refresh_rate();
    switch_clock(rates[rate].family);
    for (u32 out = 0; out < cardinfo_num_video_outputs(); ++out) {
        hw_set_output_raster(out);
        hw_set_output_reg1a(out, true);
        TAVDP::getInstance(out).update_output_mode();
        const u32 raster = display_output_standard(out);
        output_state& state = *output_state_of(out);
        if (state.raster == raster && state.rate == rate) continue;
        state.raster = raster;
        state.rate = rate;
        set_up(out);
    }
}

// Outputs are never encrypted.
void display_outputs_init() {
    running_clock = CLOCK_UNSET;
    for (u32 out = 0; out < cardinfo_num_video_outputs(); ++out) {
        output_state_of(out)->raster = RASTERS;
        pll_of(out).init(hw_out_to_bank(out), hw_out_idx_from_out(out));
    }
    display_update_all();
    for (u32 bank = 0; bank < cardinfo_num_banks(); ++bank) output_capture_set_bank_enable(bank, true);
    output_capture_set_encrypted(false);
}

// ---- What is only kept

u32 display_output_rotation(u32 out) { return output_state_of(out) ? output_state_of(out)->rotation : 0; }
u32 display_output_4k_format(u32 out) { return output_state_of(out) ? output_state_of(out)->format_4k : 0; }

void display_output_set_rotation(u32 out, u32 degrees) {
    mutex_guard guard(display_mode_lock());
    output_state* const state = output_state_of(out);
    if (state && (degrees == 0 || degrees == 90 || degrees == 270)) state->rotation = degrees;
}

void display_output_set_4k_format(u32 out, u32 format) {
    constexpr u32 FORMATS = 3;
    mutex_guard guard(display_mode_lock());
    output_state* const state = output_state_of(out);
    if (!state || format >= FORMATS || format == state->format_4k) return;
    state->format_4k = format;
    if (state->raster < RASTERS) set_up(out);
}

}  // namespace mv
