// The frame buffer of one video output: a grid of cells, each showing a viewport, and the DMA that brings
// what has changed in their canvases into it. Use it under DisplayWallSys::canvasMutex. Viewports
// change under the windows' lock too (WindowsGuard), which is enough to read them.
#pragma once
#include "lib/util/containers/plist.h"
#include "libvisout/src/oxu/surface.h"
#include "libvisout/wall/dma_grid.h"
#include "libvisout/wall/viewport.h"

namespace mv {

class GfxOutBase {
  public:
    static constexpr u32 MAX_CELLS = 3;  // across, and down
    static constexpr u32 MAX_VIEWPORTS = 6;

    void setup(u32 id, u32 width, u32 height, u32 cellsX, u32 cellsY, u32 lsid, u32 asid);
    void setCells(u32 x, u32 y);
    void setResolution(u32 width, u32 height);  // the next transfer moves everything

    int attachViewportToCell(Viewport* vp, u32 x, u32 y);
    void releaseViewports(ViewportPool& pool);
    // Both append to the list, row by row, and return how many they found.
    u32 getViewports(plist* list) const;
    u32 getViewportsOnLine(plist* list, u32 line) const;

    u32 getAsid() const { return _asid; }
    u32 getHeight() const { return _height; }
    void dump() const;

  protected:
    u32 viewportsOfRow(plist* list, u32 y) const;

    u32 _id = 0, _asid = 0, _lsid = 0;
    u32 _width = 0, _height = 0;
    u32 _cellsX = 0, _cellsY = 0;
    Viewport* cell_to_viewport_[MAX_CELLS][MAX_CELLS] = {};  // [y][x]
    bool _dmaPending = false, _fullRefresh = false;
    DMAGrid _grid;
};

// Both transfers return while the pixels are still on their way.
class GfxOutDma : public GfxOutBase {
  public:
    static constexpr u32 MAX_LINES = 4096;

    void transferDirty();
    void transferFrame(const surface_t& surface);  // only when the resolution was set since the last transfer

  private:
    u32 lines() const { return min(_height, MAX_LINES); }
    void markChanges(const Viewport& vp);
    u32 addRuns(const Viewport& vp, u32 line, u32 descriptor);
    void send(u32 descriptors);

    u32 _lineMask[MAX_LINES] = {};  // bit b: the line's block b is to be moved
};

}  // namespace mv
