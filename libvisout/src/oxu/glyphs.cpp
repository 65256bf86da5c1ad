/*
 * Draws single characters by making a glyph's mask the state's bitmap, then either blitting it at
 * pixel positions or stretching it over a textured quad.
 */
#include "libvisout/src/oxu/glyphs.h"

#include <iterator>

#include "libvisout/src/oxu/raster/blit.h"
#include "libvisout/src/oxu/raster/vertices.h"

namespace mv {

static void bind(GraphicsState* s, const Glyph& glyph, Colour ink) {
    GR_setBitmap(s, BITMAP_MASK, {glyph.width, glyph.height, glyph.pitch, glyph.mask}, ink, 0);
}

void GR_drawGlyph(GraphicsState* s, Point at, Colour colour, const Glyph& glyph) {
    bind(s, glyph, colour);
    GR_blit(s, at);
}

void GR_drawChar(GraphicsState* s, Point at, Colour colour, u32 code) {
    if (const Glyph* glyph = FontManager::getGlyph(s->font, code)) GR_drawGlyph(s, at, colour, *glyph);
}

// Takes the mask of the nearest font size that is not larger and scales by line height, not by
// nominal size. At size 30 the 28-pixel font is used; if its extent is 40, the scale is 0.75 and a
// mask 16 wide covers 12 units.
void GR_drawVectorChar(GraphicsState* s, FloatPoint at, u32 code) {
    const auto [slot, size] = s->vector_font;
    const FontRef font = {u16(slot), Text::fontSizeIndex(to_integer<s32>(size))};
    const Glyph* glyph = FontManager::getGlyph(font, code);
    const FontMetrics* metrics = FontManager::getFont(font);
    if (!glyph || !metrics) return;

    const float scale = size / float(metrics->extent);
    const float right = at.x + glyph->width * scale, bottom = at.y + glyph->height * scale;
    const TexturedVertex quad[] = {
        {at, 0, 0}, {{at.x, bottom}, 0, 1}, {{right, bottom}, 1, 1}, {{right, at.y}, 1, 0}};
    bind(s, *glyph, Colour::WHITE);
    GR_vertexData(s, VERTEX_TEXTURED, quad);
    GR_draw(s, PRIMITIVE_QUADS, 0, s32(std::size(quad)));
    // The quad is a local array, so it must not stay bound after the return.
    GR_vertexData(s, VERTEX_TEXTURED, nullptr);
}

}  // namespace mv
