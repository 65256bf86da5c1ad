/*
 * Records a bevel as a single command and works out its lines only when that is played. Both
 * callbacks come down to draw_edge, which walks the lines of one side that the clip shows, numbers
 * each from the outside, and has draw_line shorten it for the mitres and colour it through shade.
 * A box is four such edges with slanted ends, except a plain one deep enough to fill its
 * rectangle.
 */
#include "libvisout/src/bevel.h"

#include "libvisout/src/oxu/graphics.h"
#include "libvisout/src/oxu/raster/rects.h"

namespace mv::Bevel {
namespace {

struct BevelBox {
    Rect rect;
    BevelShape shape;
    s32 depth;
    Colour colour;
};

struct BevelEdge {
    BevelBox box;
    s32 side, mitres;
    bool reverse;

    bool horizontal() const { return side == SIDE_TOP || side == SIDE_BOTTOM; }
    bool near() const { return side == SIDE_TOP || side == SIDE_LEFT; }  // to the origin, and to the light
};

// Lines are counted from the outside.
Colour shade(const BevelEdge& edge, s64 line) {
    const auto [kind, style] = edge.box.shape;
    const bool sunk = style == BEVEL_SUNK;
    s32 percent = 0;
    if (kind == BEVEL_SHADED) {
        percent = edge.horizontal() ? 75 : 50;
    } else if (kind != BEVEL_PLAIN) {
        const bool back = kind == BEVEL_GRADED_BACK && !(edge.reverse && edge.horizontal());
        const s64 most = edge.horizontal() ? 100 : 75, depth = edge.box.depth;
        // A raised graded side grows stronger inwards; being sunk or graded back turns that round,
        // and both together cancel out. With a depth of 4, the top of a raised BEVEL_GRADED gets
        // 0, 25, 50 and 75 percent, and a sunk one 100, 75, 50 and 25. The depth can't be 0 here,
        // since draw_edge then has no lines.
        percent = s32(most - most * (sunk != back ? line : depth - line) / depth);
    }
    Colour colour = edge.box.colour;
    colour.brighten(edge.near() != sunk ? percent : -percent);
    return colour;
}

// The corners of a whole frame belong to its upright sides.
void draw_line(GraphicsState* s, const BevelEdge& edge, s64 line, s64 across) {
    const Rect& r = edge.box.rect;
    const bool yields = edge.box.shape.kind == BEVEL_PLAIN || edge.mitres == MITRE_ALL;
    const s64 inset = line + (yields && edge.horizontal());
    const auto cut = [&](s32 mitre) { return edge.mitres & mitre ? inset : 0; };
    const Colour colour = shade(edge, line);
    if (edge.horizontal())
        GR_horzLine(s, r.x + cut(MITRE_LEFT), across, r.w - cut(MITRE_LEFT) - cut(MITRE_RIGHT), colour);
    else
        GR_vertLine(s, across, r.y + cut(MITRE_TOP), r.h - cut(MITRE_TOP) - cut(MITRE_BOTTOM), colour);
}

// Goes through the rows or columns that the clip shows, so that no depth takes long.
void draw_edge(GraphicsState* s, const BevelEdge& edge) {
    // As unsigned numbers, negative values fail the test too.
    if (u32(edge.box.shape.kind) > BEVEL_GRADED_BACK || u32(edge.side) > SIDE_LEFT) return;
    const Rect &r = edge.box.rect, &clip = s->clip_rect;
    const bool rows = edge.horizontal();
    const s64 start = rows ? r.y : r.x, end = start + (rows ? r.h : r.w);
    const s64 first = edge.near() ? start : end - edge.box.depth;
    // The rectangle is relative to the offset and the clip is not, so the offset is taken off the
    // clip.
    const s64 first_shown = rows ? s64(clip.y) - s->offset.y : s64(clip.x) - s->offset.x;
    const s64 limit = min(first + edge.box.depth, first_shown + (rows ? clip.h : clip.w));
    for (s64 across = max(first, first_shown); across < limit; ++across)
        draw_line(s, edge, edge.near() ? across - start : end - 1 - across, across);
}

void play_edge(GraphicsState* s, const void* data) { draw_edge(s, *static_cast<const BevelEdge*>(data)); }

void play_box(GraphicsState* s, const void* data) {
    const BevelBox& box = *static_cast<const BevelBox*>(data);
    // Sides this deep meet, as 3 and 3 do in a height of 6. Any deeper and they would overlap, so
    // one fill draws each pixel once.
    if (box.shape.kind == BEVEL_PLAIN && 2 * s64(box.depth) >= min(box.rect.w, box.rect.h))
        return GR_fillRectClipped(s, box.rect, box.colour);
    for (s32 side : {SIDE_TOP, SIDE_BOTTOM, SIDE_RIGHT, SIDE_LEFT})
        draw_edge(s, {box, side, MITRE_ALL, false});
}

}  // namespace

void queueBox(const Rect& rect, BevelShape shape, s32 depth, Colour colour) {
    const BevelBox box = {rect, shape, depth, colour};
    Graphics::drawAvatar(play_box, sizeof box, &box);
}

void queueEdge(const Rect& rect, BevelShape shape, s32 depth, s32 side, s32 mitres, bool reverse,
               Colour colour) {
    const BevelEdge edge = {{rect, shape, depth, colour}, side, mitres, reverse};
    Graphics::drawAvatar(play_edge, sizeof edge, &edge);
}

}  // namespace mv::Bevel
