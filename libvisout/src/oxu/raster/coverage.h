// Anti-aliasing by four samples a pixel. The state's edge table gives the shape, a span for each half row.
// Pixels that it covers wholly get the colour word, the others are blended by their share: the colour's alpha
// weighs nothing.
#pragma once
#include "libvisout/src/oxu/graphics_state.h"

namespace mv {

// In half pixels of the target, the last ones included. The edge table is read in these rows only.
struct HalfPixelBounds {
    s32 x_min, x_max, y_min, y_max;
};

void aaSpansBlend(GraphicsState* s, const HalfPixelBounds& bounds, Colour c);
void aaSpansBlendKeep(GraphicsState* s, const HalfPixelBounds& bounds, Colour c);

}  // namespace mv
