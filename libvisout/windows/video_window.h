// A rectangle on a canvas that shows a video stream. VideoWinMgr owns and changes them; others read them
// under its lock.
#pragma once
#include <assert.h>

#include "lib/util/geometry/rect.h"

namespace mv {

class WindowRect {
  public:
    void setPosition(s32 x, s32 y) {
        _x = x;
        _y = y;
    }
    void setSize(u32 width, u32 height) {
        _width = width;
        _height = height;
    }
    void setZOrder(s32 z) { _zOrder = z; }
    void show() { _visible = true; }
    void hide() { _visible = false; }

    s32 getX() const { return _x; }
    s32 getY() const { return _y; }
    s32 getRight() const { return _x + _width - 1; }
    s32 getBottom() const { return _y + _height - 1; }
    u32 getWidth() const { return _width; }
    u32 getHeight() const { return _height; }
    s32 getZOrder() const { return _zOrder; }
    bool isVisible() const { return _visible; }
    Rect rect() const { return {_x, _y, s32(_width), s32(_height)}; }

  private:
    s32 _x = 0, _y = 0;
    u32 _width = 0, _height = 0;
    s32 _zOrder = 0;
    bool _visible = false;
};

constexpr u32 MAX_STREAMS_PER_VIDWIN = 2;

struct VideoWindow : WindowRect {
    bool allocated = false;
    u32 streamIds[MAX_STREAMS_PER_VIDWIN] = {};  // frame-buffer areas; the first is shown
    u32 targetDisplay = 0;                       // a canvas

    // These reach no hardware.
    u32 vFlip = 0;
    u32 scale1 = 0, scale2 = 0;
    u32 layer = 0;
    bool chromaLevel = false;
    u8 lumaLevel = 0;
    WindowRect crop;

    void setStreamId(u32 stream, u32 idx) {
        assert(idx < MAX_STREAMS_PER_VIDWIN);
        streamIds[idx] = stream;
    }
};

}  // namespace mv
