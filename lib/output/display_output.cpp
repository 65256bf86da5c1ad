#include "lib/output/display_output.h"

#include "lib/output/raster_std.h"
#include "libvisout/wall/wall_calls.h"
#include "sw/cardinfo.h"
#include "sw/sdi/tav_hardware.h"
#include "zyk/kmutex.h"

namespace mv {

// ---- Rasters

enum : u32 { RASTER_1080I60 = 8, RASTER_1080I50 = 35, RASTER_1080P60 = 16, RASTER_1080P50 = 17 };

u32 display_output_standard(u32 out) {
    const u32 raster = wall_resolution(out);
    return raster == RASTER_1080I60 ? RASTER_1080P60 : raster == RASTER_1080I50 ? RASTER_1080P50 : raster;
}
bool display_output_is_interlaced(u32 out) { return display_output_standard(out) != wall_resolution(out); }

// The frame's first line is the one in which the vertical sync begins, after the last field's active lines.
u32 output_v_act_start(u32 out, u32 field) {
    const RasterStd& raster = raster_std_entry(display_output_standard(out));
    const u32 last = raster.interlaced;
    const u32 start = raster.tlpf[last] - raster.vsync_start[last] + 1;
    return field ? raster.tlpf[0] + start : start;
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

void display_output_set_standard(u32 out, u32 raster) {
    mutex_guard guard(display_mode_lock());
    wall_set_resolution(raster, out);
}

void display_set_wall_mode(u32 rate_index) {
    mutex_guard guard(display_mode_lock());
    wall_set_refresh_rate(rate_index);
}

static clock_family running_clock = CLOCK_UNSET;

void display_update_all() {
    mutex_guard guard(display_mode_lock());
    const clock_family family = rates[wall_refresh_rate()].family;
    if (family != running_clock) hw_set_output_clock_mode(family);
    running_clock = family;
    for (u32 out = 0; out < cardinfo_num_video_outputs(); ++out) {
        hw_set_output_raster(out);
        hw_set_output_reg1a(out, true);
    }
}

void display_outputs_init() {
    running_clock = CLOCK_UNSET;
    display_update_all();
}

}  // namespace mv
