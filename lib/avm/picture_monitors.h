// What is watched in an input's picture: the start values of the detector of frozen and black pictures, and
// the search for the edges of macroblocks, which "ivisr_lp" runs at each field.
#pragma once
#include "lib/util/types.h"

namespace mv {

void avm_video_detect_init();

void avm_macroblock_init();
void avm_macroblock_detect(u32 input);  // tells the VideoInput when its result changes
void avm_macroblock_clear(u32 input);   // there is no picture, so it is not blocky

struct MacroblockRatios {  // in 1/1000, each the mean of the last four fields
    u32 flat, shortEdges, longEdges;
};
MacroblockRatios avm_macroblock_ratios(u32 input);

}  // namespace mv
