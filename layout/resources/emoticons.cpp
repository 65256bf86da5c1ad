// A smiling and a frowning face in each font size, which texts show in place of ":)" and ":(".
#include "layout/resources/font_manager.h"
#include "lib/util/unicode/ustr.h"
#include "libvisout/src/oxu/graphics_routines.h"
#include "libvisout/src/oxu/raster/vertices.h"
#include "libvisout/src/oxu/shapes.h"

namespace mv {

namespace {

constexpr u32 NUM_VARIANTS = 2, LENGTH = 2;

constexpr struct Variant {
    u32 codes[LENGTH];
    float mouthStart, mouthEnd;  // in degrees
    float mouthCentre;           // below that of the face, in its diameters
} VARIANTS[NUM_VARIANTS] = {
    {{':', ')'}, 45, 135, 0},
    {{':', '('}, 225, 315, 0.42f},
};

EmoticonBitmap bitmaps[NUM_FONT_SIZES][NUM_VARIANTS];
bool rendered;

void drawFace(GraphicsState* s, const Variant& variant, float d) {
    constexpr s32 MOUTH_SEGMENTS = 6;
    const float r = d / 2;
    GR_fillCircleTransformed(s, {r, r}, Colour::YELLOW, r);
    for (const float side : {-0.16f, 0.16f})
        GR_fillCircleTransformed(s, {r + d * side, r - d * 0.16f}, Colour::BLACK, d * 0.08f);
    GR_setAntiAliasMode(s, ANTI_ALIAS_COVERAGE);  // or small ones neither smile nor frown
    GR_setLineWidth(s, r * 0.15f, 1);
    GR_drawRingSegment(s, {r, r + d * variant.mouthCentre}, MOUTH_SEGMENTS, Colour::BLACK, d * 0.22f,
                       d * 0.28f, variant.mouthStart, variant.mouthEnd);
}

}  // namespace

void Emoticons::render() {
    static u32 pixels[NUM_VARIANTS * pixelsOfAllFontSizes()];
    static GraphicsState state;
    state.init();
    u32* next = pixels;
    for (u16 index = 0; index < NUM_FONT_SIZES; ++index) {
        const FontMetrics* const metrics = FontManager::getFont({0, index});
        if (!metrics) return;
        const s32 size = FONT_SIZES[index];
        const u16 diameter = u16(clamp(metrics->ascent, 0, size));
        for (u32 variant = 0; variant < NUM_VARIANTS; ++variant, next += size * size) {
            bitmaps[index][variant] = {diameter, diameter, u32(size), next};
            GR_pushRenderTarget(&state, 0, 0, {size, size, size, next});
            GR_clearSurface(&state, Colour::TRANSPARENT);
            GR_setAlphaBlendMode(&state, BLEND_OVER);
            drawFace(&state, VARIANTS[variant], diameter);
            GR_popRenderTarget(&state);
        }
    }
    rendered = true;
}

bool Emoticons::find(u32 count, const u32* codes, u32* index, u32* length) {
    if (!rendered || count < LENGTH) return false;
    for (u32 variant = 0; variant < NUM_VARIANTS; ++variant) {
        if (ustrncmp(codes, VARIANTS[variant].codes, LENGTH) != 0) continue;
        *index = variant;
        *length = LENGTH;
        return true;
    }
    return false;
}

const EmoticonBitmap* Emoticons::getBitmap(FontRef font, u32 index) {
    return rendered && font.size_index < NUM_FONT_SIZES && index < NUM_VARIANTS
               ? &bitmaps[font.size_index][index]
               : nullptr;
}

}  // namespace mv
