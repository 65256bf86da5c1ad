// From a window's description to its object, and from the size that a layout was made for to that of the
// canvas. Hold the display's lock.
#pragma once
#include "layout/documents/layout_keys.h"

namespace mv {

// All but the name, the rectangle and the driver; what the description does not give gets its default.
void applySettings(GraphicsNode* object, const LayoutWindowDesc& desc);

// Scales and moves all that lies on the root. Without a size of the design it stays as it is.
void scaleLayout(GraphicsNode* root, u32 scaleMode, Size design, Size canvas);

}  // namespace mv
