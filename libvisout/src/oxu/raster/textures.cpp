/*
 * Reads single texels, clamped, wrapped or mixed from four, and fills polygons with them.
 * GR_rasterTextured chooses one span function from the state, builds the edges in the state's span
 * table and calls that function for each span. The span functions go through textureSpan, which
 * steps u and v along the span, calls the sampler for each pixel and leaves the writing to an
 * operation.
 */
#include "libvisout/src/oxu/raster/textures.h"

#include "libvisout/src/oxu/raster/quad.h"

namespace mv {

using namespace quad;

template <class Texel = u32>
static const Texel* texelAt(const Texture& t, s32 x, s32 y) {
    return static_cast<const Texel*>(t.pixels) + (std::ptrdiff_t(y) * t.pitch + x);
}
// The masks serve here as the highest column and row, so a coordinate off the texture reads a
// border texel.
template <class Texel>
static u32 clamped(const Texture& t, s32 x, s32 y) {
    return *texelAt<Texel>(t, clamp(x, 0, t.width_mask), clamp(y, 0, t.height_mask));
}

// One sample fills all four lanes alike, and lane 0 is the result. Callers may pass whole
// coordinates, as the low eight bits are cut out here: 0x340 weighs the right-hand texels with 64
// of 256.
static u32 filtered(u32 top_left, u32 top_right, u32 bottom_left, u32 bottom_right, u32 u, u32 v) {
    const Lanes fraction = spread(all(u & 255));
    return down(across(all(top_left), all(top_right), fraction),
                across(all(bottom_left), all(bottom_right), fraction), spread(all(v & 255)))[0];
}

u32 GR_sampleClamp(const Texture& t, s32 x, s32 y) { return clamped<u32>(t, x, y); }
u32 GR_sampleAlphaClamp(const Texture& mask, s32 x, s32 y) { return clamped<u8>(mask, x, y); }
u32 GR_sampleWrap(const Texture& t, s32 x, s32 y) { return *texelAt(t, x & t.width_mask, y & t.height_mask); }
u32 GR_sampleFixed(const Texture& t, s32 u, s32 v) { return *texelAt(t, u >> 16, v >> 16); }

u32 GR_sampleBilinearBlock(const u32* first, s32 pitch, u32 u_fraction, u32 v_fraction) {
    return filtered(first[0], first[1], first[pitch], first[pitch + 1], u_fraction, v_fraction);
}

u32 GR_sampleBilinear(const Texture& t, s32 u, s32 v) {
    return opaque(all(GR_sampleBilinearBlock(texelAt(t, u >> 8, v >> 8), t.pitch, u32(u), u32(v))))[0];
}

u32 GR_sampleBilinearWrap(const Texture& t, s32 u, s32 v) {
    // Taking off 128 puts texel centres at fraction 0. At u = 128, x is 0 with fraction 0, which
    // is texel 0 alone; at u = 0, x is -1 with fraction 128, half the last column and half the
    // first.
    const s32 x = (u - 128) >> 8, y = (v - 128) >> 8;
    return opaque(all(filtered(GR_sampleWrap(t, x, y), GR_sampleWrap(t, x + 1, y), GR_sampleWrap(t, x, y + 1),
                               GR_sampleWrap(t, x + 1, y + 1), u32(u - 128), u32(v - 128))))[0];
}

// The sampler gets coordinates with SHIFT of their 16 fraction bits cut off.
template <auto SAMPLE, int SHIFT = 16, class Operation>
static void textureSpan(const GraphicsState* s, const Span& span, Operation operation) {
    // Each place is worked out from the start of the span, not from its neighbour. With SHIFT 16,
    // 0x28000 becomes texel 2; with SHIFT 8 it becomes 0x280, the 24.8 that the bilinear sampler
    // takes.
    const Ramp u = span.ramp(span.row.left_u, span.row.right_u),
               v = span.ramp(span.row.left_v, span.row.right_v);
    run(span.pixels, span.count, operation, [&](s32 i, s32 count) {
        return paintOf(gather(count, [&](s32 k) {
            return SAMPLE(s->texture, s32((u.value + (i + k) * u.step) >> SHIFT),
                          s32((v.value + (i + k) * v.step) >> SHIFT));
        }));
    });
}

void GR_texSpanWrap(const GraphicsState* s, const Span& span) { textureSpan<GR_sampleWrap>(s, span, COPY); }
void GR_texSpanClamp(const GraphicsState* s, const Span& span) { textureSpan<GR_sampleClamp>(s, span, COPY); }
void GR_texSpanBilinear(const GraphicsState* s, const Span& span) {
    textureSpan<GR_sampleBilinearWrap, 8>(s, span, COPY);
}
void GR_texSpanBlend(const GraphicsState* s, const Span& span) { textureSpan<GR_sampleWrap>(s, span, BLEND); }
void GR_texSpanAlphaBlend(const GraphicsState* s, const Span& span) {
    const Quad ink = all(s->colour.word);
    // The sample is a mask's byte, so its alpha is kept as the weight and its colour gives way to
    // the ink.
    textureSpan<GR_sampleAlphaClamp>(s, span, [ink](const Paint& p, Quad under) {
        return BLEND({ink, p.alpha}, under);
    });
}

void GR_rasterTextured(GraphicsState* s, const FixedPolygon& p) {
    if (s->texture.width <= 0 || s->texture.height <= 0) return;
    // The order decides: a mask is blended whatever the mode, a blended texture ignores filter and
    // wrap mode, and a filtered one wraps even where the state asks for clamping.
    const auto draw = s->texture.kind == BITMAP_MASK             ? GR_texSpanAlphaBlend
                      : s->alpha_blend_mode != BLEND_REPLACE     ? GR_texSpanBlend
                      : s->texture_filter_mode != FILTER_NEAREST ? GR_texSpanBilinear
                      : s->texture_wrap_mode == WRAP_REPEAT      ? GR_texSpanWrap
                                                                 : GR_texSpanClamp;
    // forEachSpan works from the edges, so the table must be built first.
    buildEdgesFull(s->span_table, p);
    forEachSpan(s, p, [&](const Span& span) { draw(s, span); });
}

}  // namespace mv
