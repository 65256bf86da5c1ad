// The state's bitmap drawn at whole pixels: copied, tiled, as a frame or stretched. Places are moved by the
// state's offset and cut to its clip rectangle. The bitmap's pixels must last until it has been drawn.
#pragma once
#include "libvisout/src/oxu/graphics_state.h"

namespace mv {

// It becomes the texture too. The pitch counts pixels.
void GR_setBitmap(GraphicsState* s, s32 kind, const surface_t& surface, Colour colour, s32 global_alpha);

void GR_blit(GraphicsState* s, Point to);
// Nothing if the part is larger than the bitmap; what lies beyond the bitmap's edge is left out.
void GR_blitBitmap(GraphicsState* s, Point to, const Rect& part);
void GR_repeatBlit(GraphicsState* s, const Rect& r);  // copies, whatever the blend mode
// The bitmap's corners as they are, and between them its column split.x and its row split.y drawn out.
void GR_layoutBlit(GraphicsState* s, const Rect& r, Point split);
void GR_stretchBlit(GraphicsState* s, const Rect& r);

// The surface is at least as large as r, and its pitch counts pixels. It gets only what the clip shows.
void GR_readRenderTarget(GraphicsState* s, const surface_t& to, const Rect& r);

}  // namespace mv
