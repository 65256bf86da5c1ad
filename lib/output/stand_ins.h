// Stands in for the outputs: there is no DisplayPort transmitter. Whoever builds a piece of them takes its
// names out of here.
#pragma once
#include "lib/util/types.h"

namespace mv {

constexpr void dp_init(u32 /*raster*/) {}
struct TAVDP {
    static u32 get_dp_rport_config(u32 /*output*/, u32 /*attribute*/) { return 0; }
};

// ---- No PLL follows its output, and nothing is captured.
struct TAVFPLLConfig {
    void trackFifoLevel(u16 /*level*/) {}
};
inline TAVFPLLConfig* fpll_config_for(u32 /*bank*/, u32 /*pll*/) {
    static TAVFPLLConfig config;
    return &config;
}
constexpr void output_capture_start() {}
constexpr void output_capture_alloc_buffers() {}
constexpr void output_capture_setup(u32 /*output*/, u32 /*frame*/) {}
constexpr u32 output_capture_hw_status(u32 /*output*/) { return 1; }

}  // namespace mv
