#include "layout/objects/drawing.h"

namespace mv {

void fillBox(const Rect& rect, s32 radius, Colour colour) {
    constexpr s32 ALL_SECTIONS = 7;
    radius > 0 ? Graphics::fillRoundRect(rect, radius, ALL_SECTIONS, colour)
               : Graphics::fillRect(rect, colour);
}

void frameBox(const Rect& rect, s32 radius, BevelShape bevel, s32 width, Colour colour) {
    radius > 0 ? Graphics::drawRoundRect(rect, radius, width, colour)
               : Bevel::queueBox(rect, bevel, width, colour);
}

void drawImage(const BitmapImage& image, const Rect& rect) {
    Graphics::setBitmap(image.isRGBA32 ? BITMAP_ALPHA : BITMAP_OPAQUE, image.surface, A_MAX,
                        Colour::TRANSPARENT);
    if (image.surface.width == rect.w && image.surface.height == rect.h)
        return Graphics::blit(rect.x, rect.y);
    Graphics::setTextureFilterMode(FILTER_BILINEAR);
    Graphics::stretchBlit(rect);
}

Rect inset(const Rect& rect, s32 dx, s32 dy) {
    const Point corner = moved({rect.x, rect.y}, dx, dy);
    return {corner.x, corner.y, to_integer<s32>(rect.w - 2.0 * dx), to_integer<s32>(rect.h - 2.0 * dy)};
}

bool boxCovers(const Rect& rect, s32 radius, const Rect& area) {
    return radius <= 0 || rect_contains(area, inset(rect, 0, radius));
}

}  // namespace mv
