// Each input's own scaler shrinks its picture, on the way into the input memory, to what its windows need.
// What size a page of the input's ring holds is noted here for those who read it.
#pragma once
#include "lib/util/types.h"

namespace mv {

void ivisr_scaler_work(u32 input, u32 page);  // at each vertical interrupt, for the page that is written next
void input_counters_clear();

// A blurred input goes through 32 by 32 pixels. Inputs above 35 are ignored, and never blurred.
void input_blur_set(u32 input, bool blur);
bool input_blur_get(u32 input);

// ---- Of a page, 0 to 5, of an input below 36
u32 input_scaled_length(u32 input, u32 page);  // the picture in it; 0 before the first
u32 input_scaled_lines(u32 input, u32 page);
u32 input_width_hint(u32 input, u32 page);  // about what the windows asked for, to reckon their load by
u32 input_height_hint(u32 input, u32 page);

// The active size of a signal's frames, or fields. A page that was written for another one is no picture.
struct InputRaster {
    u32 width, height;
    bool operator==(const InputRaster&) const = default;
};
InputRaster input_raster(u32 input);  // of its present standard

// The page that the input's frame synchroniser gives the outputs now.
struct InputPage {
    u32 number;  // in the bank's input memory
    u32 width, height;
    bool field;
    InputRaster raster;
};
InputPage input_read_page(u32 input);

u32 input_read_page_bits(u32 input);

}  // namespace mv
