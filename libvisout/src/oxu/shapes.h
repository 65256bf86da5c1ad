// Shapes made of float vertices and recorded with Graphics. Angles are in degrees, from x towards y. A round
// shape has `n` segments, 64 at most; with fewer than one, nothing is recorded.
#pragma once
#include "libvisout/src/oxu/graphics_state.h"

namespace mv {

// They fill the rectangle. At angle 0 the first colour is on the right, the last on the left.
void gradientQuad(const Rect& r, Colour first, Colour last, float angle);
void gradientQuad3(const Rect& r, Colour first, Colour middle, Colour last, float angle);

void circleOutline(FloatPoint centre, s32 n, Colour c, float radius);
void circleFill(FloatPoint centre, s32 n, Colour c, float radius);
void circleFillOutline(FloatPoint centre, s32 n, Colour fill, Colour outline, float radius);

void arcLine(FloatPoint centre, s32 n, Colour c, float radius, float start, float end);
void pieOutline(FloatPoint centre, s32 n, Colour c, float radius, float start, float end);
void pieFill(FloatPoint centre, s32 n, Colour c, float radius, float start, float end);
void pieSweep(FloatPoint centre, s32 n, Colour at_end, Colour at_start, float radius, float start, float end);

// With n tips, the first towards negative y. It lies around (0, 0): the transform places it.
void starFill(const void* unused, s32 n, Colour c, float notch_radius, float tip_radius);

// Draws at once, and leaves the state without a vertex array.
void GR_drawRingSegment(GraphicsState* s, FloatPoint centre, s32 n, Colour c, float radius1, float radius2,
                        float start, float end);

// Moved into low..high by whole multiples of their distance; both ends stay as they are.
float wrapFloat(float value, float low, float high);

}  // namespace mv
