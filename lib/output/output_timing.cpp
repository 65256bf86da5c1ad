#include "lib/output/output_timing.h"

#include "lib/util/fraction.h"
#include "lib/util/number.h"
#include "sw/sdi/visout_hardware.h"
#include "sw/standards/raster_std.h"

namespace mv {

using namespace visout;

output_timing::output_timing(u32 raster) {
    const RasterStd& r = raster_std_entry(raster);
    const u32 last_field = r.interlaced != 0;
    tlpf = r.tlpf[0] + r.tlpf[1];
    v_act_start[0] = r.tlpf[last_field] - r.vsync_start[last_field] + 1;
    v_act_start[1] = r.tlpf[0] + v_act_start[0];
    for (u32 field = 0; field < 2; ++field) v_act_stop[field] = v_act_start[field] + r.alpf[field];
    f_bit_start = r.tlpf[0] + 1;
    f_bit_stop = 1;
    tspl = r.tspl;
    end_of_line = tspl - 1;
    h_act_start = end_of_line - r.hsync_start;
    h_act_stop = h_act_start + r.aspl;
}

// The clock in which a sample leaves.
static u32 clock_of(u32 sample, u32 pixels_per_clock) { return (sample + 1) / pixels_per_clock - 1; }

// The V and H bits mark the blanking, whose first and last four samples are EAV and SAV.
static void set_generators(u32 out, const output_timing& t, u32 pixels_per_clock) {
    constexpr u32 CODE_SAMPLES = 4;
    const auto at = [&](u32 sample) { return clock_of(sample, pixels_per_clock); };
    const struct {
        timing_field_pair sdi, p2i;
        const u32* lines;
    } vertical[] = {
        {hw_set_sdi_output_v_act_start, hw_set_p2i_output_v_act_start, t.v_act_start},
        {hw_set_sdi_output_v_act_stop, hw_set_p2i_output_v_act_stop, t.v_act_stop},
        {hw_set_sdi_output_v_bit_start, hw_set_p2i_output_v_bit_start, t.v_act_stop},
        {hw_set_sdi_output_v_bit_stop, hw_set_p2i_output_v_bit_stop, t.v_act_start},
    };
    const struct {
        timing_field sdi, p2i;
        u32 value;
    } others[] = {
        {hw_set_sdi_output_f_bit_start, hw_set_p2i_output_f_bit_start, t.f_bit_start},
        {hw_set_sdi_output_f_bit_stop, hw_set_p2i_output_f_bit_stop, t.f_bit_stop},
        {hw_set_sdi_output_h_tot_stop, hw_set_p2i_output_h_tot_stop, at(t.tspl - 1)},
        {hw_set_sdi_output_h_end_of_line, hw_set_p2i_output_h_end_of_line, at(t.end_of_line)},
        {hw_set_sdi_output_h_act_start, hw_set_p2i_output_h_act_start, at(t.h_act_start)},
        {hw_set_sdi_output_h_act_stop, hw_set_p2i_output_h_act_stop, at(t.h_act_stop)},
        {hw_set_sdi_output_h_bit_start, hw_set_p2i_output_h_bit_start, at(t.h_act_stop)},
        {hw_set_sdi_output_h_bit_stop, hw_set_p2i_output_h_bit_stop, at(t.h_act_start)},
        {hw_set_sdi_output_h_sav_start, hw_set_p2i_output_h_sav_start, at(t.h_act_start - CODE_SAMPLES)},
        {hw_set_sdi_output_h_sav_stop, hw_set_p2i_output_h_sav_stop, at(t.h_act_start)},
        {hw_set_sdi_output_h_eav_start, hw_set_p2i_output_h_eav_start, at(t.h_act_stop)},
        {hw_set_sdi_output_h_eav_stop, hw_set_p2i_output_h_eav_stop, at(t.h_act_stop + CODE_SAMPLES)},
    };
    hw_set_sdi_output_tlpf(out, t.tlpf, 0, 0);
    hw_set_p2i_output_tlpf(out, t.tlpf, 0, 0);
    for (const auto& f : vertical) {
        f.sdi(out, f.lines[0], f.lines[1]);
        f.p2i(out, f.lines[0], f.lines[1]);
    }
    for (const auto& f : others) {
        f.sdi(out, f.value);
        f.p2i(out, f.value);
    }
    hw_set_sdi_output_phase(out, 0, 0);
    hw_set_p2i_output_phase(out, 0, 0);

    constexpr u32 MASKED_CLOCKS = 16;
    const u32 mask_start = t.tspl / pixels_per_clock - MASKED_CLOCKS;
    hw_set_sdi_sync_mask(out, mask_start, MASKED_CLOCKS, at(t.end_of_line) < mask_start ? 1 : t.tlpf, 1);
}

// It is the whole picture.
static void set_window(u32 out, const output_timing& t, u32 pixels_per_clock) {
    hw_set_sdi_output_win_v_start(out, t.v_act_start[0], t.v_act_start[1]);
    hw_set_sdi_output_win_v_stop(out, t.v_act_stop[0], t.v_act_stop[1]);
    hw_set_sdi_output_win_h_start(out, clock_of(t.h_act_start, pixels_per_clock));
    hw_set_sdi_output_win_h_stop(out, clock_of(t.h_act_stop, pixels_per_clock));
    hw_set_sdi_output_win_h_offset(out, 0);
    hw_set_sdi_output_win_v_offset(out, 0);
}

// The rate class is the slowest SDI that carries the pixels: SD, HD, 3G or more.
static void set_mode(u32 out, fraction_t<u64> pixel_clock) {
    constexpr u64 SD_HZ = 27'000'000, HD_HZ = 74'250'000, THREE_G_HZ = 148'500'000;
    const u64 hz = pixel_clock.num() / pixel_clock.den();
    hw_output_hook_a(out, true);
    hw_set_output_rate_class(out, (hz > SD_HZ) + (hz > HD_HZ) + (hz > THREE_G_HZ));
    hw_set_sdi_output_sd_not_hd(out, hz == SD_HZ, hz > THREE_G_HZ, false);
    hw_output_hook_b(u32(hz), u32(pixel_clock.num() % pixel_clock.den()), u32(pixel_clock.den()));
    hw_output_hook_a(out, false);
}

void output_set_sdi_timing(u32 out, u32 raster, u32 rate_numerator, u32 rate_denominator) {
    const output_timing timing(raster);
    const u32 pixels_per_clock = max<u32>(raster_std_entry(raster).pixels_per_clock, 1);
    set_generators(out, timing, pixels_per_clock);
    set_window(out, timing, pixels_per_clock);
    set_mode(out, {raster_pixel_clock(raster, rate_numerator, 1), rate_denominator});
}

}  // namespace mv
