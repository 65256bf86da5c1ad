#include "libvisout/scene/box.h"

#include "libvisout/src/oxu/graphics.h"
#include "libvisout/src/oxu/raster/round_shapes.h"

namespace mv {

void drawBox(const Rect& rect, Colour colour, s32 radius, BevelShape bevel, s32 style) {
    if (style == BOX_SQUARE) Graphics::fillRect(rect, colour);
    if (style != BOX_ROUNDED) return;
    Graphics::fillRoundRect(rect, radius, ROUND_ALL, colour);

    const auto line = [&](s64 down, s64 inset, bool light, u32 alpha) {
        Colour shade = light ? Colour::WHITE : Colour::BLACK;
        shade.setAlpha(alpha);
        if (bevel.style != ELEVATION_SUNKEN && bevel.style != ELEVATION_RAISED) shade = Colour::TRANSPARENT;
        const Point from = moved({rect.x, rect.y}, inset, down);
        Graphics::horzLine(from.x, from.y, to_integer<s32>(rect.w - 2 * inset), shade);
    };
    const bool raised = bevel.style == ELEVATION_RAISED;
    line(0, radius, raised, A_MAX / 2);
    line(1, radius - radius / 3, raised, A_MAX / 4);
    line(s64(rect.h) - 1, radius, !raised, A_MAX / 2);
    line(s64(rect.h) - 2, radius - radius / 3, !raised, A_MAX / 4);
}

void queueBevelIfDeep(const Rect& rect, Colour colour, s32 depth, BevelShape bevel, s32 style) {
    if (depth > 0 && style != BOX_ROUNDED) Bevel::queueBox(rect, bevel, depth, colour);
}

}  // namespace mv
