// A viewport is a rectangle of a canvas that an output shows, graphics and video windows alike. Only the
// display wall's update takes them from the pool and fills them in.
#pragma once
#include "lib/util/geometry/rect.h"

namespace mv {

struct Viewport {
    s32 globalX, globalY;  // on the canvas
    s32 localX, localY;    // on the output
    u32 width, height;
    s32 canvasId;
    u32 id;  // its place in the pool

    Rect onCanvas() const { return {globalX, globalY, s32(width), s32(height)}; }
};

class ViewportPool {
  public:
    static constexpr u32 SIZE = 24;

    void init() {
        for (u32 i = 0; i < SIZE; ++i) {
            _viewports[i].id = i;
            _used[i] = false;
        }
    }
    Viewport* allocate() {  // the lowest that is free, or null
        for (u32 i = 0; i < SIZE; ++i) {
            if (_used[i]) continue;
            _used[i] = true;
            return &_viewports[i];
        }
        return nullptr;
    }
    void free(const Viewport* viewport) { _used[viewport->id] = false; }

  private:
    Viewport _viewports[SIZE] = {};
    bool _used[SIZE] = {};
};

}  // namespace mv
