// The pointer above a display's graphics. It keeps the pixels that it covers: a pass erases it first and
// draws it last, and no node is drawn for its sake. All cursors share one picture, which is empty until
// `load`. Call with the display's lock held, and `load` with those of all displays.
#pragma once
#include "libvisout/wall/gfx_canvas.h"

namespace mv {

struct PointerEvent {
    enum kind_t : u16 { VISIBILITY = 8, MOTION = 9 };

    u16 kind;
    s32 first, second;  // 1 for visible; or x and y
};

class Cursor {
  public:
    static constexpr u32 MAX_PIXELS = 4096;

    Cursor();  // forgets the picture
    Cursor(const Cursor&) = delete;
    Cursor& operator=(const Cursor&) = delete;
    void init() {}
    static void load();  // from the CompactFlash card, or else an arrow

    // A position is that of the picture's top left pixel.
    void setVisible(bool visible) { _visible = visible; }
    void setPosition(Point p) { _position = p; }
    int onEvent(const PointerEvent& event);
    // These two forget where a cursor was drawn: it has to be erased before.
    void show(Point p) {
        _visible = true;
        _position = _drawnPosition = p;
    }
    void moveTo(Point p) {
        _drawnPosition = _position;
        _position = p;
    }
    void hide() { _visible = false; }

    // These record through Graphics, and add to the canvas's dirty list.
    void erase(GfxCanvas* canvas);
    void draw(GfxCanvas* canvas);
    void drawAt(GfxCanvas* canvas, Point p);
    void restoreAt(GfxCanvas* canvas, Point p);
    static void drawCrosshair(GfxCanvas* canvas, Point p);

  private:
    bool _visible = false, _drawn = false;
    Point _position = {}, _drawnPosition = {};
    Colour _savedPixels[MAX_PIXELS] = {};
    surface_t _saved = {0, 0, 0, _savedPixels};
};

}  // namespace mv
