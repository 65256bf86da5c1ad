// What the scene graph and the layout's objects draw with. Each call only records a command: a recording
// begins with `setRenderTarget`, and `flush` draws it. Pixels that are named must stay until then; all else
// is copied. What doesn't fit the buffer is lost, so call `makeRoom` before each object. For the render
// thread alone.
#pragma once
#include "libvisout/src/oxu/commands.h"

namespace mv {

struct GraphicsProfile {
    struct Counters {
        s32 calls, bytes;
        u32 time;
    };
    Counters commands[GC_NUM_OF_GRAPHICS_COMMANDS], sections[2];
};

struct Graphics {
    static bool init();
    static void setRenderTarget(Point origin, const surface_t& surface);
    static Size renderTargetSize();
    static void flush();
    static void makeRoom();  // draws what is recorded, if that is much, and lets the recording go on

    // ---- In pixels, moved by the offset
    static void clearSurface(Colour colour);  // the clip rectangle, unblended
    static void pushOffset(Point by);
    static void popOffset();
    static void pushChildClipRect(const Rect& rect);
    static void popClipRect();
    static void setAlphaBlendMode(s32 mode);

    static void horzLine(s32 x, s32 y, s32 length, Colour colour);
    static void vertLine(s32 x, s32 y, s32 length, Colour colour);
    static void zeroRect(const Rect& rect);
    static void drawRect(const Rect& rect, s32 thickness, Colour colour);
    static void fillRect(const Rect& rect, Colour colour);
    static void fillRectColour(s32 x, s32 y, s32 w, s32 h, Colour colour) { fillRect({x, y, w, h}, colour); }
    static void drawBevelBox(const Rect& rect, Colour top_left, Colour fill, Colour bottom_right);
    static void drawRoundRect(const Rect& rect, s32 radius, s32 thickness, Colour colour);
    // Sections: 1 the rounded top, 2 the middle, 4 the rounded bottom.
    static void fillRoundRect(const Rect& rect, s32 radius, s32 sections, Colour colour);
    // `at` is the top left of the corner's square. Quadrants: 0 top left, 1 top right, 2 bottom left, 3
    // bottom right.
    static void fillRoundCorner(Point at, s32 size, s32 thickness, s32 quadrant, Colour colour);
    static void drawRectXOR(const Rect& rect, s32 thickness);
    static void fillRectXOR(const Rect& rect);
    // Directions: 0 to the right, 1 down.
    static void gradRect(const Rect& rect, s32 direction, Colour start, Colour end);
    static void drawCircle(Point centre, s32 radius, Colour colour);
    static void fillCircle(Point centre, s32 radius, Colour colour);

    static void setBitmap(s32 kind, const surface_t& surface, u32 alpha, Colour key_or_ink);
    static void setBitmapTransform(s32 flags);
    static void blit(s32 x, s32 y);
    static void subBlit(s32 x, s32 y, s32 from_x, s32 from_y, s32 w, s32 h);
    static void repeatBlit(const Rect& rect);
    static void layoutBlit(s32 x, s32 y, s32 w, s32 h, s32 corner_w, s32 corner_h);
    static void stretchBlit(const Rect& rect);
    static void readRenderTarget(const surface_t& to, const Rect& rect);

    static void setFont(FontRef font);
    static void drawChar(Point at, u32 code, Colour colour);  // `at` is the top left of the glyph's mask

    // ---- In floats: through the transform, the coordinate space and the viewport, then moved by the offset
    static void pushViewport();
    static void setViewport(const Rect& rect);
    static void popViewport();
    static void pushCoordSpace();
    static void setCoordSpace(float x0, float x1, float y0, float y1);
    static void setCoordSpacePixels();
    static void popCoordSpace();
    static void pushTransform();
    static void popTransform();
    static void setTransform(const Matrix3x2& matrix);
    static void loadIdentity() { setTransform(Matrix3x2_identity); }
    static void multTransform(const Matrix3x2& matrix);  // the last one given acts first
    static void translate(float tx, float ty);
    static void rotate(float degrees);
    static void scale(float s);

    static void setLineWidth(float width, float fade);
    static void setPolygonFadeWidth(float width);
    static void setAntiAliasMode(s32 mode);
    static void setTexturing(bool on);
    static void setTextureFilterMode(s32 mode);
    static void setTextureWrapMode(s32 mode);
    static void pushState();
    static void popState();
    static void setColour(Colour colour);

    static void vertexData(s32 type, u32 count, const void* vertices);
    static void indexData(s32 type, u32 count, const void* indices);
    static void draw(s32 primitive, s32 first, s32 count);
    static void drawIndexed(s32 primitive, s32 first, s32 count);
    static void fillRect2D(float x0, float x1, float y0, float y1, Colour colour);
    static void fillCircle2D(FloatPoint centre, Colour colour, float radius);
    static void setVectorFont(u32 slot, float size);
    static void drawVectorChar(FloatPoint at, u32 code);

    // ---- The caller's own
    // The copy in the buffer, or null if that is full. Without `data` the caller fills it.
    static void* setData(u64 size, const void* data);
    static void drawAvatar(AvatarCallback callback, u32 size, const void* data);
    // The data for the caller to fill. With the buffer full it is thrown away, and null if it has more than
    // 4,096 bytes.
    static void* allocAvatar(AvatarCallback callback, u32 size);

    // ---- For the console
    static void printPixel(s32 x, s32 y);
    static void setStateWord(u32 word);
    static void setProfileID(s32 section);  // 0 ends a section
    static void dumpProfile();              // and clears it
    static GraphicsProfile profile;         // playback does not count: it is all zeros
};

class GraphicsProfileScope {
  public:
    explicit GraphicsProfileScope(s32 section) : _section(section) { Graphics::setProfileID(section); }
    ~GraphicsProfileScope() { Graphics::setProfileID(0); }
    GraphicsProfileScope(const GraphicsProfileScope&) = delete;
    GraphicsProfileScope& operator=(const GraphicsProfileScope&) = delete;
    s32 section() const { return _section; }

  private:
    s32 _section;
};

}  // namespace mv
