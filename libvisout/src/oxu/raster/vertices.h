// Drawing in float coordinates, which go through the state's `combined` matrix: arrays of vertices made into
// lines and polygons. Arrays are read where they lie, and nobody checks `first` and `count` against their
// size.
#pragma once
#include "libvisout/src/oxu/graphics_state.h"

namespace mv {

void GR_setColour(GraphicsState* s, Colour c);
void GR_texCoord(GraphicsState* s, float across, float down);  // 0 to 1 over the texture
void GR_vertexData(GraphicsState* s, s32 type, const void* vertices);
void GR_indexData(GraphicsState* s, s32 type, const void* indices);

void GR_draw(GraphicsState* s, s32 primitive, s32 first, s32 count);
void GR_drawIndexed(GraphicsState* s, s32 primitive, s32 first, s32 count);  // no textured vertices
void GR_submitVertex(GraphicsState* s, FloatPoint position);                 // one of the running draw

void GR_fillRect2D(GraphicsState* s, float x0, float x1, float y0, float y1, Colour c);
// Always anti-aliased. The radius follows the y scales of viewport and coordinate space.
void GR_fillCircleTransformed(GraphicsState* s, FloatPoint centre, Colour c, float radius);

}  // namespace mv
