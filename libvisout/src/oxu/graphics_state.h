// The whole context of drawing. The command player has one; who draws off screen keeps another, as a static
// (it has more than a megabyte), and calls `init` first. Nothing outside `clip_rect` is ever written, and
// that lies within the target and its first MAX_TARGET_ROWS rows.
#pragma once
#include "lib/util/geometry/matrix3x2.h"
#include "libvisout/src/oxu/font.h"
#include "libvisout/src/oxu/surface.h"

namespace mv {

constexpr u32 MAX_NUM_RENDER_TARGETS = 4;
constexpr s32 MAX_TARGET_ROWS = 17280;
constexpr s32 MAX_POLYGON_VERTICES = 32;

// The modes are plain words, as they are recorded.
enum : s32 {
    BLEND_REPLACE,
    BLEND_OVER,       // onto an opaque destination
    BLEND_COMPOSITE,  // keeps the destination's coverage; so does any other value
};
enum : s32 { ANTI_ALIAS_NONE, ANTI_ALIAS_COVERAGE, ANTI_ALIAS_FADE };
enum : s32 { BITMAP_OPAQUE, BITMAP_ALPHA, BITMAP_MASK };
enum : s32 { BITMAP_FLIP = 1, BITMAP_MIRROR = 2 };  // upside down, left to right; masks only
enum : s32 { FILTER_NEAREST, FILTER_BILINEAR };
enum : s32 { WRAP_CLAMP, WRAP_REPEAT };
enum : s32 {
    PRIMITIVE_LINES,
    PRIMITIVE_LINE_STRIP,
    PRIMITIVE_LINE_LOOP,
    PRIMITIVE_TRIANGLES,
    PRIMITIVE_TRIANGLE_FAN,
    PRIMITIVE_QUADS,
    PRIMITIVE_QUAD_STRIP,
    PRIMITIVE_POLYGON,
};
enum : s32 { VERTEX_PLAIN, VERTEX_COLOURED, VERTEX_TEXTURED };  // FloatPoint and the two below
enum : s32 { INDEX_8, INDEX_16 };

struct ColouredVertex {
    FloatPoint position;
    Colour colour;
};
struct TexturedVertex {
    FloatPoint position;
    float s, t;  // 0 to 1 across the texture
};

// Saved values. A push when full and a pop when empty do nothing and say false.
template <class T, u32 DEPTH>
struct SaveStack {
    T saved[DEPTH];
    u32 count;

    bool push(const T& value) { return count < DEPTH && (saved[count++] = value, true); }
    bool pop(T& value) { return count > 0 && (value = saved[--count], true); }
};

struct RenderTarget {
    Point origin;  // what is drawn there lands on the first pixel
    s32 width, height;
    s32 pitch;  // in pixels
    u32* pixels;

    u32* at(s32 x, s32 y) const { return pixels + (std::ptrdiff_t(y) * pitch + x); }
    Rect drawable() const { return {0, 0, max(width, 0), clamp(height, 0, MAX_TARGET_ROWS)}; }
};

struct Bitmap {
    s32 kind;
    s32 width, height;
    s32 pitch;          // in pixels, which are bytes in a mask
    Colour key_colour;  // pixels to skip, 0 for none; of a mask, the ink
    s32 global_alpha;   // A_MAX for none
    const void* pixels;
};

struct Texture {
    s32 kind;
    s32 width, height, pitch;
    s32 width_mask, height_mask;  // the sizes less one
    const void* pixels;
};

struct VectorFont {
    u32 slot;
    float size;  // in pixels
};

struct LineWidth {
    float width;
    float fade;  // on each side
};

// What pushState saves.
struct DrawingAttributes {
    Bitmap bitmap;
    LineWidth line_width;
    float polygon_fade_width;
    s32 alpha_blend_mode;
    s32 anti_alias_mode;
    s32 texture_filter_mode;
    s32 texture_wrap_mode;
};

// A corner of a line or polygon, in pixels of the target and texels.
struct Vertex {
    float x, y, u, v;
    float colour[4];
    s32 outcode;  // the sides of the clip rectangle that it lies beyond
};

struct DataArray {
    s32 type;
    const void* data;  // null: nothing is drawn
};

// A row of the edge table, which has one for each half of a row of pixels.
struct EdgeRow {
    s32 left, right;
};

// A row of a polygon, in fixed point.
struct SpanRow {
    s32 left_x, right_x;                   // 28.4
    s32 left_colour[4], right_colour[4];   // 8.16
    s32 left_u, left_v, right_u, right_v;  // 16.16
};

struct GraphicsState : DrawingAttributes {
    // Leaves the bitmap's colour and alpha, the fonts, `colour` and `profile_word` as they are.
    void init();

    // What the clip rectangle shows of a rectangle after the offset, in pixels of the target; all zeros if
    // nothing.
    Rect visiblePart(const Area& rect) const;
    // The columns and rows of it that lie before that part.
    Point hiddenBefore(const Area& rect, const Rect& visible) const {
        return {s32(visible.x - rect.x - offset.x), s32(visible.y - rect.y - offset.y)};
    }

    RenderTarget render_target;
    RenderTarget render_targets[MAX_NUM_RENDER_TARGETS];
    u32 num_render_targets;
    Point offset;  // added to integer coordinates; any value may occur
    SaveStack<Point, 32> offsets;
    Rect clip_rect;  // in pixels of the target
    SaveStack<Rect, 32> clip_rects;

    s32 bitmap_transform;
    FontRef font;
    VectorFont vector_font;
    u32 profile_word;  // nothing reads it
    bool texturing;
    Texture texture;  // the bitmap that was set last, whatever popState restored since
    SaveStack<DrawingAttributes, 8> states;

    // Float coordinates go through `combined` = offset_matrix * viewport * coord_space * transform.
    FloatPoint viewport_scale, coord_space_scale;
    Matrix3x2 viewport, coord_space, transform;
    SaveStack<Matrix3x2, 8> viewports, coord_spaces, transforms;
    Matrix3x2 combined, offset_matrix;

    s32 primitive_type;
    Colour colour;
    Vertex current_vertex;                  // its colour and texels go to the next one
    Vertex vertices[MAX_POLYGON_VERTICES];  // of the primitive being built
    s32 num_vertices;
    DataArray vertex_array, index_array;
    s32 profile_section;

    EdgeRow edge_table[2 * MAX_TARGET_ROWS];
    SpanRow span_table[MAX_TARGET_ROWS];
};

}  // namespace mv
