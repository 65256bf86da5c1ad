// Stands in for the outputs: there is no DisplayPort transmitter. Whoever builds a piece of them takes its
// names out of here.
#pragma once
#include "lib/util/types.h"

namespace mv {

constexpr void dp_init(u32 /*raster*/) {}
constexpr void input_ip_stream_init(u32 /*input*/) {}
struct TAVDP {
    static u32 get_dp_rport_config(u32 /*output*/, u32 /*attribute*/) { return 0; }
};

}  // namespace mv
