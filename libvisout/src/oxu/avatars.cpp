/*
 * Builds compound drawing out of the basic routines and records it as callbacks, whose data is a
 * small struct given by address and size. A child viewport pushes the viewport, the coordinate
 * space and the clip together and later pops all three, so each begin needs its end, properly
 * nested with other pushes.
 */
#include "libvisout/src/oxu/avatars.h"

#include <iterator>

#include "libvisout/src/oxu/graphics.h"
#include "libvisout/src/oxu/graphics_routines.h"
#include "libvisout/src/oxu/raster/rects.h"

namespace mv {

void beginChildViewport(GraphicsState* s, const void* data) {
    const Rect& rect = *static_cast<const Rect*>(data);
    GR_pushViewport(s);
    GR_pushCoordSpace(s);
    GR_setViewport(s, rect);
    GR_pushChildClipRect(s, rect);
    GR_setCoordSpace(s, -1, 1, -1, 1);
}

void endChildViewport(GraphicsState* s, const void*) {
    GR_popViewport(s);
    GR_popClipRect(s);
    GR_popCoordSpace(s);
}

void queueBeginChildViewport(const Rect& rect) {
    Graphics::drawAvatar(beginChildViewport, sizeof rect, &rect);
}
void queueEndChildViewport() { Graphics::drawAvatar(endChildViewport, 0, nullptr); }

void setPixelViewport(const Rect& rect) {
    Graphics::setViewport(rect);
    // The far edges are added in 64 bits, because x + w can exceed 32.
    Graphics::setCoordSpace(float(rect.x), float(s64(rect.x) + rect.w), float(rect.y),
                            float(s64(rect.y) + rect.h));
}

void GR_fillAround(GraphicsState* s, const Rect& outer, const Rect& hole, Colour colour) {
    // Starts as the whole outer rectangle. Taking out a hole leaves at most four bands, as when it
    // lies wholly inside, so the array is large enough.
    Rect bands[4] = {outer};
    RectList list = {1, std::size(bands), bands};
    RectList_subtract(&list, hole);
    for (u32 i = 0; i < list.size; ++i) GR_fillRectRef(s, bands[i], colour);
}

namespace {

struct FillAround {
    Rect outer, hole;
    Colour colour;
};

void fillAround(GraphicsState* s, const void* data) {
    const auto& fill = *static_cast<const FillAround*>(data);
    GR_fillAround(s, fill.outer, fill.hole, fill.colour);
}

}  // namespace

void queueFillAround(const Rect& outer, const Rect& hole, Colour colour) {
    const FillAround fill = {outer, hole, colour};
    Graphics::drawAvatar(fillAround, sizeof fill, &fill);
}

}  // namespace mv
