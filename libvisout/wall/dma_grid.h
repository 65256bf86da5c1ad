// A map of the changed blocks of 64 pixels, for outputs of less than 2048 by 1366. The transfer keeps a
// coarser one of its own, which reaches further (gfx_output.h).
#pragma once
#include "lib/util/geometry/rect.h"

namespace mv {

constexpr u32 DMA_MAX_LINES_PER_OUTPUT = 1366, DMA_MAX_PIXELS_PER_LINE = 2048;

class DMAGrid {
  public:
    void init(u32 width, u32 height);  // nothing is marked; panics when the size is too large
    bool clip(Rect& rect) const;       // to the grid; false: nothing is left
    void mark(Rect rect);
    u32 blocksOf(u32 line) const { return line < _height ? _lines[line] : 0; }  // the first in bit 31
    void dump() const;

  private:
    u32 _width = 0, _height = 0;  // 0 before init
    u32 _lines[DMA_MAX_LINES_PER_OUTPUT] = {};
};

}  // namespace mv
