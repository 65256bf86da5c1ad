// Texels, and polygons filled with them. A texture that is sampled has at least one texel. Wrapping is by its
// masks, and so repeats it only where its sizes are powers of two.
#pragma once
#include "libvisout/src/oxu/raster/edges.h"

namespace mv {

constexpr bool isPowerOfTwo(s32 v) { return v >= 0 && v < 1 << 30 && !(v & (v - 1)); }  // and 0

// At whole texels.
u32 GR_sampleClamp(const Texture& t, s32 x, s32 y);
u32 GR_sampleAlphaClamp(const Texture& mask, s32 x, s32 y);
u32 GR_sampleWrap(const Texture& t, s32 x, s32 y);
u32 GR_sampleFixed(const Texture& t, s32 u, s32 v);  // 16.16, within the texture

// Between four texels, in 24.8. The first two are opaque.
u32 GR_sampleBilinear(const Texture& t, s32 u, s32 v);      // all four must exist
u32 GR_sampleBilinearWrap(const Texture& t, s32 u, s32 v);  // a texel's centre is at one half
u32 GR_sampleBilinearBlock(const u32* first, s32 pitch, u32 u_fraction, u32 v_fraction);

// With the state's texture. The first three replace pixels.
void GR_texSpanWrap(const GraphicsState* s, const Span& span);
void GR_texSpanClamp(const GraphicsState* s, const Span& span);
void GR_texSpanBilinear(const GraphicsState* s, const Span& span);
void GR_texSpanBlend(const GraphicsState* s, const Span& span);       // by the texels' alpha; wraps
void GR_texSpanAlphaBlend(const GraphicsState* s, const Span& span);  // the state's colour through a mask

void GR_rasterTextured(GraphicsState* s, const FixedPolygon& p);

}  // namespace mv
