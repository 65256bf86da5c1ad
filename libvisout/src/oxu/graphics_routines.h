// The frame of reference of drawing: target, offset, clip, matrices and attributes. Each operation acts at
// once on the state that it is given, as the command of its name does. Only the stack of targets panics at
// its ends.
#pragma once
#include "libvisout/src/oxu/graphics_state.h"

namespace mv {

// Begins anew. Float coordinates then run from 0 to 1 across the target.
void GR_setRenderTarget(GraphicsState* s, const RenderTarget& target);
// The surface's pitch counts pixels. Float coordinates then are pixels.
void GR_pushRenderTarget(GraphicsState* s, s32 x, s32 y, const surface_t& surface);
void GR_popRenderTarget(GraphicsState* s);
void GR_clearSurface(GraphicsState* s, Colour colour);
void GR_printPixel(const GraphicsState* s, s32 x, s32 y);

void GR_pushOffset(GraphicsState* s, Point by);
void GR_popOffset(GraphicsState* s);
void GR_pushChildClipRect(GraphicsState* s, const Rect& rect);
void GR_popClipRect(GraphicsState* s);

inline void GR_pushViewport(GraphicsState* s) { s->viewports.push(s->viewport); }
void GR_setViewport(GraphicsState* s, const Rect& rect);
void GR_popViewport(GraphicsState* s);
inline void GR_pushCoordSpace(GraphicsState* s) { s->coord_spaces.push(s->coord_space); }
void GR_setCoordSpace(GraphicsState* s, float x0, float x1, float y0, float y1);
void GR_popCoordSpace(GraphicsState* s);
inline void GR_pushTransform(GraphicsState* s) { s->transforms.push(s->transform); }
void GR_setTransform(GraphicsState* s, const Matrix3x2& matrix);
void GR_multTransform(GraphicsState* s, const Matrix3x2& matrix);
void GR_popTransform(GraphicsState* s);

inline void GR_pushState(GraphicsState* s) { s->states.push(*s); }
inline void GR_popState(GraphicsState* s) { s->states.pop(*s); }
inline void GR_setAlphaBlendMode(GraphicsState* s, s32 mode) { s->alpha_blend_mode = mode; }
inline void GR_setLineWidth(GraphicsState* s, float width, float fade) { s->line_width = {width, fade}; }
inline void GR_setAntiAliasMode(GraphicsState* s, s32 mode) { s->anti_alias_mode = mode; }
inline void GR_setTextureFilterMode(GraphicsState* s, s32 mode) { s->texture_filter_mode = mode; }

}  // namespace mv
