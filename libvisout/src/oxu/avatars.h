// Drawing that is recorded as a callback: a viewport inside another, and the fill around a hole. The `queue`
// functions and setPixelViewport record; the callbacks and GR_fillAround draw at once.
#pragma once
#include "libvisout/src/oxu/graphics_state.h"

namespace mv {

// Between the two, drawing is clipped to the rectangle, and float coordinates run from -1 to 1 across it.
void queueBeginChildViewport(const Rect& rect);
void queueEndChildViewport();
void beginChildViewport(GraphicsState* s, const void* rect);
void endChildViewport(GraphicsState* s, const void* nothing);

void setPixelViewport(const Rect& rect);  // float coordinates are those of the target

// No pixel is blended twice.
void queueFillAround(const Rect& outer, const Rect& hole, Colour colour);
void GR_fillAround(GraphicsState* s, const Rect& outer, const Rect& hole, Colour colour);

}  // namespace mv
