// Where the parts of a raster lie in time, for the outputs' timing generators and read ports.
#pragma once
#include "lib/util/types.h"

namespace mv {

// Lines count from 1, the line in which the vertical sync begins; a stop is the line after the last. Samples
// count from 0, where the horizontal sync begins, and each is the last one before what it names. Pairs are of
// the two fields: a progressive raster's second lies behind its last line.
struct output_timing {
    explicit output_timing(u32 raster);

    u32 tlpf;
    u32 v_act_start[2], v_act_stop[2];
    u32 f_bit_start, f_bit_stop;
    u32 tspl, end_of_line;
    u32 h_act_start, h_act_stop;
};

// Both timing generators of an output, its window and its mode, for a frame rate in Hz.
void output_set_sdi_timing(u32 out, u32 raster, u32 rate_numerator, u32 rate_denominator);

}  // namespace mv
