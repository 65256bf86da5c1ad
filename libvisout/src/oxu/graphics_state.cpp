/*
 * Puts the drawing context into its starting state and works out how much of a rectangle the clip
 * lets through. After init the clip rectangle is empty, so visiblePart yields nothing until a
 * target and clip are set.
 */
#include "libvisout/src/oxu/graphics_state.h"

namespace mv {

void GraphicsState::init() {
    render_target = {};
    offset = {};
    clip_rect = {};
    num_render_targets = offsets.count = clip_rects.count = states.count = 0;

    // Reads two fields of the very bitmap that it replaces, so the key colour and the alpha
    // outlive a restart.
    bitmap = {BITMAP_OPAQUE, 0, 0, 0, bitmap.key_colour, bitmap.global_alpha, nullptr};
    bitmap_transform = 0;
    line_width = {1, 1};
    polygon_fade_width = 1;
    alpha_blend_mode = BLEND_OVER;
    anti_alias_mode = ANTI_ALIAS_NONE;
    texturing = false;
    texture = {};
    texture_filter_mode = FILTER_NEAREST;
    texture_wrap_mode = WRAP_CLAMP;

    viewport_scale = coord_space_scale = {1, 1};
    viewport = coord_space = transform = combined = offset_matrix = Matrix3x2_identity;
    viewports.count = coord_spaces.count = transforms.count = 0;

    primitive_type = PRIMITIVE_LINES;
    current_vertex = {0, 0, 0, 0, {1, 1, 1, 1}, 0};
    num_vertices = 0;
    vertex_array = index_array = {};  // they lay in the last recording
}

// Sums in 64 bits, since with any offset a 32-bit sum could wrap back into the clip. From x 10, a
// width of 20 under a clip of 0 to 25 leaves 15 columns.
Rect GraphicsState::visiblePart(const Area& rect) const {
    const s64 x = rect.x + offset.x, y = rect.y + offset.y;
    const s64 left = max<s64>(x, clip_rect.x), right = min(x + rect.w, s64(clip_rect.x) + clip_rect.w);
    const s64 top = max<s64>(y, clip_rect.y), bottom = min(y + rect.h, s64(clip_rect.y) + clip_rect.h);
    if (left >= right || top >= bottom) return {};
    return {s32(left), s32(top), s32(right - left), s32(bottom - top)};
}

}  // namespace mv
