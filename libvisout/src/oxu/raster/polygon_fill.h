// Convex polygons and lines, given in float pixels of the target and drawn with the state's attributes. A
// pixel is drawn when its centre lies inside, or on a left or top edge. A coordinate that is not finite draws
// nothing.
#pragma once
#include "libvisout/src/oxu/raster/polygon.h"

namespace mv {

void GR_drawPolygon(GraphicsState* s, const Vertex* vertices, s32 n);      // textured, or one of these two
void GR_drawFlatPolygon(GraphicsState* s, const Vertex* vertices, s32 n);  // in the first one's colour
void GR_drawGouraudPolygon(GraphicsState* s, const Vertex* vertices, s32 n, bool fade);

// Bands along the edges that fade to nothing; they lie outside a polygon that GR_polygonIsClockwise.
void GR_drawPolygonFade(GraphicsState* s, const Polygon& p);

void GR_drawLine(GraphicsState* s, const Vertex& a, const Vertex& b);

}  // namespace mv
