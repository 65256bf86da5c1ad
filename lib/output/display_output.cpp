#include "lib/output/display_output.h"

#include "lib/output/raster_std.h"

namespace mv {

// Without a display wall every output shows the raster that a new card starts with.
u32 display_output_standard(u32) { return 5; }
bool display_output_is_interlaced(u32) { return false; }
u32 output_frame_rate_num() { return 60000; }
u32 output_frame_rate_den() { return 1001; }

// The frame's first line is the one in which the vertical sync begins, after the last field's active lines.
u32 output_v_act_start(u32 out, u32 field) {
    const RasterStd& raster = raster_std_entry(display_output_standard(out));
    const u32 last = raster.interlaced;
    const u32 start = raster.tlpf[last] - raster.vsync_start[last] + 1;
    return field ? raster.tlpf[0] + start : start;
}

}  // namespace mv
