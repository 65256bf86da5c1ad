// The kernels that scale a bitmap onto a block of pixels. They clip nothing; the first and the last sample
// must lie within the bitmap, whose last texel stands for its missing neighbour.
#pragma once
#include "libvisout/src/oxu/graphics_state.h"

namespace mv {

struct Stretch {
    u32* to;
    s32 pitch;  // in pixels
    s32 width, height;
    s64 u, v, du, dv;  // texels in 16.16: at the first pixel, and from one to the next
    s32 filter;
};

// Of masks, painted in the bitmap's colour, whose alpha weighs nothing.
void maskSampleBlend(const Stretch& block, const Bitmap& mask);
void maskSampleBlendKeep(const Stretch& block, const Bitmap& mask);

void texSampleOpaque(const Stretch& block, const Bitmap& bitmap);
void texSampleCopy(const Stretch& block, const Bitmap& bitmap);
void texSampleBlend(const Stretch& block, const Bitmap& bitmap);
void texSampleBlendKeep(const Stretch& block, const Bitmap& bitmap);

}  // namespace mv
