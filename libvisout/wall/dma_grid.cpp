/*
 * Keeps a 32-bit word per output line, one bit per block; mark clips a rectangle and sets its
 * blocks in each line it covers.
 */
#include "libvisout/wall/dma_grid.h"

#include <assert.h>

#include "zyk/kprintf.h"

namespace mv {

constexpr s32 BLOCK_PIXELS = 64;

void DMAGrid::init(u32 width, u32 height) {
    assert(height < DMA_MAX_LINES_PER_OUTPUT);
    assert(width < DMA_MAX_PIXELS_PER_LINE);
    _width = width;
    _height = height;
    for (u32& line : _lines) line = 0;
}

bool DMAGrid::clip(Rect& rect) const { return rect_intersect(rect, {0, 0, s32(_width), s32(_height)}); }

void DMAGrid::mark(Rect rect) {
    if (!clip(rect)) return;
    const u32 first = rect.x / BLOCK_PIXELS, last = (rect.x + rect.w - 1) / BLOCK_PIXELS;
    // For x 100 and w 100, first is 1 and last 3: 0x7fffffff & 0xf0000000 gives 0x70000000.
    for (s32 line = rect.y; line < rect.y + rect.h; ++line) _lines[line] |= ~0u >> first & ~0u << (31 - last);
}

void DMAGrid::dump() const {
    for (u32 line = 0; line < _height; ++line)
        if (_lines[line]) kprintf("%4u: %08x\n", line, _lines[line]);
}

}  // namespace mv
