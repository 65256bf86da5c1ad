// Stands in for the outputs: each one counts as progressive 720p at 59.94 Hz, and there is no DisplayPort
// transmitter. Whoever builds a piece of them takes its names out of here.
#pragma once
#include "lib/util/types.h"

namespace mv {

constexpr void dp_init(u32 /*raster*/) {}
struct TAVDP {
    static u32 get_dp_rport_config(u32 /*output*/, u32 /*attribute*/) { return 0; }
};

constexpr void display_outputs_init() {}
constexpr void display_update_all() {}
constexpr u32 display_output_standard(u32 /*output*/) { return 5; }
constexpr bool display_output_is_interlaced(u32 /*output*/) { return false; }
constexpr u32 output_v_act_start(u32 /*output*/, u32 /*field*/) { return 26; }
constexpr u32 output_frame_rate_num() { return 60000; }
constexpr u32 output_frame_rate_den() { return 1001; }

constexpr void input_ip_mgr_update_data_port() {}

}  // namespace mv
