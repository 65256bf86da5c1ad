// The picture of one display in main memory, and the rectangles of it that changed in this pass. The renderer
// draws into it and the display wall sets it up, both under DisplayWallSys::canvasMutex.
#pragma once
#include "lib/util/geometry/rect.h"
#include "libvisout/src/oxu/surface.h"

namespace mv {
namespace gfxcanvas {

class GfxCanvas {
  public:
    static constexpr u32 COUNT = 4, MAX_DIRTY = 4096;
    static constexpr u32 LINE_ALIGNMENT = 8;  // pixels: a cache line
    static constexpr u32 OVERREAD = 128;      // so many pixels may be read behind any canvas's last

    static GfxCanvas* canvases();  // COUNT of them, by canvas id
    static void releaseAll();
    static void flushAll();
    static void dumpAll();

    s32 x = 0, y = 0;                       // on the wall
    s32 configWidth = 0, configHeight = 0;  // as set by the user: the size of the background's picture
    u32 width = 0, height = 0;
    u32 pitch = 0;             // bytes
    Colour* pixels = nullptr;  // null: the canvas has no memory

    // All canvases share one pool. These two panic when it is used up; `release` frees the whole of it.
    void setup(s32 x, s32 y, s32 configWidth, s32 configHeight, u32 width, u32 height);
    void setup(s32 x, s32 y, s32 configWidth, s32 configHeight, u32 width, u32 height, u32 pitchPixels);
    void release();

    void getRect(Rect& rect) const { rect = {x, y, s32(width), s32(height)}; }
    surface_t surface() const { return {s32(width), s32(height), s32(pitch), pixels}; }
    Colour* line(u32 n) const { return pixels + n * (pitch / sizeof(Colour)); }

    // Rectangles are added in wall coordinates and kept in the canvas's. One more than the list holds makes
    // it a single rectangle over the whole canvas.
    void addDirtyRect(const Rect& rect);
    void markAllDirty() { append(whole()); }
    u32 getDirtyCount() const { return _dirtyCount; }
    const Rect& getDirtyRect(u32 i) const { return _dirty[i]; }
    void clearDirty() { _dirtyCount = 0; }
    void sortDirty();         // joins neighbours
    void flushDirty() const;  // out of the data cache, for the DMA

    void dump() const;

  private:
    Rect whole() const { return {0, 0, s32(width), s32(height)}; }
    void append(const Rect& rect);

    Rect _dirty[MAX_DIRTY] = {};
    u32 _dirtyCount = 0;
};

}  // namespace gfxcanvas
using gfxcanvas::GfxCanvas;
}  // namespace mv
