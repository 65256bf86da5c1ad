/*
 * Changes the drawing state during playback: the target, the offset, the clip rectangle and the
 * matrices. Pixel drawing uses the offset as integers and float drawing uses one combined matrix,
 * so a change to the offset or to a matrix has to rebuild that product. The stacks save a value
 * before it is replaced, and a pop that finds nothing leaves the state alone.
 */
#include "libvisout/src/oxu/graphics_routines.h"

#include <assert.h>

#include "libvisout/src/oxu/raster/spans.h"
#include "zyk/kprintf.h"

namespace mv {

static Matrix3x2 operator*(const Matrix3x2& a, const Matrix3x2& b) {
    Matrix3x2 product;
    Matrix3x2_multiply(&product, a, b);
    return product;
}
// Enough for the viewport and the coordinate space, which are built here from rectangles and
// ranges and so hold no rotation.
static FloatPoint scales(const Matrix3x2& m) { return {m.m0, m.m4}; }
// The rightmost factor acts first: a point goes through the transform, the coordinate space, the
// viewport and last the offset.
static void combine(GraphicsState* s) {
    s->combined = s->offset_matrix * s->viewport * s->coord_space * s->transform;
}

static void set_offset(GraphicsState* s, Point offset) {
    s->offset = offset;
    Matrix3x2_translate(&s->offset_matrix, float(offset.x), float(offset.y));
    combine(s);
}

// ---- Targets

static void bind(GraphicsState* s, const RenderTarget& target) {
    // The offset is the negated origin, so with an origin of (100, 50) the point (100, 50) lands
    // on the target's first pixel. Negating in 64 bits keeps the lowest 32-bit value from
    // overflowing.
    s->render_target = target;
    s->clip_rect = target.drawable();
    set_offset(s, moved({}, -s64(target.origin.x), -s64(target.origin.y)));
    Matrix3x2_from_rect(&s->viewport, {0, 0, target.width, target.height});
    // Needed after set_offset, which multiplied with the viewport of the previous target.
    s->combined = s->offset_matrix * s->viewport;
}

void GR_setRenderTarget(GraphicsState* s, const RenderTarget& target) {
    // Has to come before bind, whose settings it could otherwise overwrite.
    s->init();
    bind(s, target);
}

void GR_pushRenderTarget(GraphicsState* s, s32 x, s32 y, const surface_t& surface) {
    assert_in("void GR_pushRenderTarget(GraphicsState*, int, int, surface_t&)",
              s->num_render_targets < MAX_NUM_RENDER_TARGETS);
    // Only the target is saved. On the way back bind works out the clip rectangle and the offset
    // from it anew, so ones pushed before are not restored by the pop.
    s->render_targets[s->num_render_targets++] = s->render_target;
    bind(s, {{x, y}, surface.width, surface.height, surface.pitch, static_cast<u32*>(surface.pixels)});
    Matrix3x2_map_range(&s->coord_space, 0, float(surface.width), 0, float(surface.height));
    s->viewport_scale = scales(s->viewport);
    s->coord_space_scale = scales(s->coord_space);
    s->combined = s->combined * s->coord_space;
}

void GR_popRenderTarget(GraphicsState* s) {
    assert_in("void GR_popRenderTarget(GraphicsState*)", s->num_render_targets > 0);
    bind(s, s->render_targets[--s->num_render_targets]);
}

void GR_clearSurface(GraphicsState* s, Colour colour) {
    const Rect& r = s->clip_rect;
    GR_vecFill(s->render_target.pixels, s->render_target.pitch * s32(sizeof(Colour)), r.x, r.y, r.w, r.h,
               colour);
}

void GR_printPixel(const GraphicsState* s, s32 x, s32 y) {
    const RenderTarget& target = s->render_target;
    // Takes the position in the target's own pixels, without offset or clip, and checks it before
    // the pixel is read.
    if (rect_contains({x, y, 1, 1}, {0, 0, target.width, target.height}))
        kprintf("pixel[%d,%d] = %08X\n", x, y, *target.at(x, y));
    else
        kprintf("pixel[%d,%d] = out of bounds\n", x, y);
}

// ---- Offset and clip

void GR_pushOffset(GraphicsState* s, Point by) {
    // Offsets add up: (10, 5) and then (3, 4) give (13, 9). If the stack does not take the old
    // offset, nothing moves.
    if (s->offsets.push(s->offset)) set_offset(s, moved(s->offset, by.x, by.y));
}
void GR_popOffset(GraphicsState* s) {
    if (Point offset; s->offsets.pop(offset)) set_offset(s, offset);
}
void GR_pushChildClipRect(GraphicsState* s, const Rect& rect) {
    if (s->clip_rects.push(s->clip_rect)) s->clip_rect = s->visiblePart(rect);
}
void GR_popClipRect(GraphicsState* s) {
    // It may have been saved under another target.
    if (s->clip_rects.pop(s->clip_rect)) rect_intersect(s->clip_rect, s->render_target.drawable());
}

// ---- Matrices

static void viewport_changed(GraphicsState* s) {
    s->viewport_scale = scales(s->viewport);
    combine(s);
}
void GR_setViewport(GraphicsState* s, const Rect& rect) {
    Matrix3x2_from_rect(&s->viewport, rect);
    viewport_changed(s);
}
void GR_popViewport(GraphicsState* s) {
    if (s->viewports.pop(s->viewport)) viewport_changed(s);
}

static void coord_space_changed(GraphicsState* s) {
    s->coord_space_scale = scales(s->coord_space);
    combine(s);
}
void GR_setCoordSpace(GraphicsState* s, float x0, float x1, float y0, float y1) {
    Matrix3x2_map_range(&s->coord_space, x0, x1, y0, y1);
    coord_space_changed(s);
}
void GR_popCoordSpace(GraphicsState* s) {
    if (s->coord_spaces.pop(s->coord_space)) coord_space_changed(s);
}

void GR_setTransform(GraphicsState* s, const Matrix3x2& matrix) {
    s->transform = matrix;
    combine(s);
}
void GR_multTransform(GraphicsState* s, const Matrix3x2& matrix) {
    // The new matrix goes on the right, so it acts on points before those already there.
    GR_setTransform(s, s->transform * matrix);
}
void GR_popTransform(GraphicsState* s) {
    if (s->transforms.pop(s->transform)) combine(s);
}

}  // namespace mv
