// The kernels: runs and blocks of pixels written in one way each. They clip nothing, and a count below 1
// writes nothing. "Blend" leaves an opaque pixel, "composite" and "keep" add to the pixel's coverage. An
// alpha or a coverage above A_MAX weighs as A_MAX.
#pragma once
#include "libvisout/src/oxu/graphics_state.h"

namespace mv {

// One colour. The two that blend do nothing with alpha 0.
void spanFill(u32* p, s32 n, Colour c);
void spanBlend(u32* p, s32 n, Colour c);
void spanBlendKeep(u32* p, s32 n, Colour c);
void GR_zeroSpan(u32* p, s32 n);
void GR_invertSpan(u32* p, s32 n);  // all 32 bits

// The same downwards, in pixels of the target.
void GR_fillVertSpan(GraphicsState* s, s32 x, s32 y, s32 n, Colour c);
void GR_blendVertSpan(GraphicsState* s, s32 x, s32 y, s32 n, Colour c);
void GR_compositeVertSpan(GraphicsState* s, s32 x, s32 y, s32 n, Colour c);
inline void GR_putPixel(GraphicsState* s, s32 x, s32 y, Colour c) { *s->render_target.at(x, y) = c.word; }

// Red, green, blue and alpha in 16.16, and what each pixel adds to them.
struct Gradient {
    s32 value[4];
    s32 step[4];
};
void gradSpanCopy(u32* p, s32 n, const Gradient& g);  // opaque
void gradSpanBlend(u32* p, s32 n, const Gradient& g);
void gradSpanBlendKeep(u32* p, s32 n, const Gradient& g);

// Pixels of a bitmap.
void GR_copySpan(u32* p, const u32* src, s32 n);
void GR_copySpanKeyed(u32* p, const u32* src, s32 n, Colour key);
void GR_copySpanRepeat(u32* p, s32 n, const u32* row, s32 w, s32 start);  // start < w
void GR_copySpanRepeatKeyed(u32* p, s32 n, const u32* row, s32 w, s32 start, Colour key);
void GR_blendSpanConstAlpha(u32* p, const u32* src, s32 n, u32 alpha);
void GR_blendSpanSrcAlpha(u32* p, const u32* src, s32 n);
void GR_compositeSpanSrcAlpha(u32* p, const u32* src, s32 n);  // skips those of alpha 0

// Ink through a mask whose bytes lie `step` apart.
void GR_setSpanCoverage(u32* p, const u8* cov, s32 step, s32 n, Colour ink);
void GR_blendSpanCoverage(u32* p, const u8* cov, s32 step, s32 n, Colour ink);
void GR_compositeSpanCoverage(u32* p, const u8* cov, s32 step, s32 n, Colour ink);  // skips alpha 0

// Blocks; pitches count bytes.
void GR_vecFill(u32* pixels, s32 pitch, s32 x, s32 y, s32 w, s32 h, Colour c);
void GR_vecBlend(u32* pixels, s32 pitch, s32 x, s32 y, s32 w, s32 h, Colour c);  // leaves their alpha alone
void GR_vecComposite(u32* pixels, s32 pitch, s32 x, s32 y, s32 w, s32 h, Colour c);  // also with alpha 0
void GR_vecCopy(const u32* src, s32 src_pitch, s32 sx, s32 sy, u32* dst, s32 dst_pitch, s32 dx, s32 dy, s32 w,
                s32 h);
void GR_vecBlendRow(u32* dst, const u32* src, s32 n);  // whole fours only; alpha is mixed like the colours

// Of three ways to draw, the one for the state's blend mode. What is opaque replaces in every mode.
template <class T>
T byBlendMode(const GraphicsState* s, bool opaque, T replace, T over, T composite) {
    if (opaque || s->alpha_blend_mode == BLEND_REPLACE) return replace;
    return s->alpha_blend_mode == BLEND_OVER ? over : composite;
}

}  // namespace mv
