// What several objects draw in the same way. A radius below 1 makes square corners.
#pragma once
#include "layout/style.h"
#include "libvisout/src/bitmap_image.h"
#include "libvisout/src/oxu/graphics.h"

namespace mv {

// For the time of an object's `draw`: nothing gets outside its rectangle, and the usual blend mode comes
// back.
class DrawScope {
  public:
    explicit DrawScope(const Rect& rect) { Graphics::pushChildClipRect(rect); }
    ~DrawScope() {
        Graphics::popClipRect();
        Graphics::setAlphaBlendMode(BLEND_OVER);
    }
    DrawScope(const DrawScope&) = delete;
    DrawScope& operator=(const DrawScope&) = delete;
};

void fillBox(const Rect& rect, s32 radius, Colour colour);
void frameBox(const Rect& rect, s32 radius, BevelShape bevel, s32 width, Colour colour);
void drawImage(const BitmapImage& image, const Rect& rect);  // stretched to fill it

Rect inset(const Rect& rect, s32 dx, s32 dy);  // on both sides
// Whether an opaque fillBox covers an area of its rectangle, judged by the rows between its corners.
bool boxCovers(const Rect& rect, s32 radius, const Rect& area);

}  // namespace mv
