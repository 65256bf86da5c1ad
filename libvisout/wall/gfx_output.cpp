/*
 * Records which viewport each cell of an output shows, and turns changes in the canvases into DMA
 * descriptors. transferDirty resets the line masks, lets markChanges set the blocks that dirty
 * rectangles touch, and then has addRuns describe the marked runs line by line. It only reads the
 * canvases' dirty lists, so clearing them is left to the caller. transferFrame goes past viewports
 * and masks and sends one surface. Both end in send, which clears _dmaPending.
 */
#include "libvisout/wall/gfx_output.h"

#include <bit>

#include "libvisout/wall/gfx_canvas.h"
#include "sw/tav_dma.h"
#include "zyk/kprintf.h"

namespace mv {

// ---- Cells

void GfxOutBase::setup(u32 id, u32 width, u32 height, u32 cellsX, u32 cellsY, u32 lsid, u32 asid) {
    kprintf("GfxOutBase::setup id = %u res = %u,%u cells = %u,%u lsid/asid = %u,%u\n", id, width, height,
            cellsX, cellsY, lsid, asid);
    _id = id;
    _lsid = lsid;
    _asid = asid;
    setResolution(width, height);
    setCells(cellsX, cellsY);
    _grid.init(width, height);
}

void GfxOutBase::setCells(u32 x, u32 y) {
    // Larger grids are ignored without a sign, and the old one stays.
    if (x <= MAX_CELLS && y <= MAX_CELLS) {
        _cellsX = x;
        _cellsY = y;
    }
}

void GfxOutBase::setResolution(u32 width, u32 height) {
    _width = width;
    _height = height;
    // _dmaPending lets the next transfer add descriptors at all; _fullRefresh makes transferDirty
    // start with every block marked.
    _dmaPending = _fullRefresh = true;
}

int GfxOutBase::attachViewportToCell(Viewport* vp, u32 x, u32 y) {
    if (x >= MAX_CELLS || y >= MAX_CELLS) return -1;
    kprintf("%s:writing to cell_to_viewport_[%u][%u]...", __func__, y, x);
    cell_to_viewport_[y][x] = vp;
    puts("done");
    return 0;
}

void GfxOutBase::releaseViewports(ViewportPool& pool) {
    // Goes through the whole array and not just the cells in use, so that viewports attached under
    // a larger grid get back to the pool as well.
    for (auto& row : cell_to_viewport_) {
        for (Viewport*& vp : row) {
            if (vp) pool.free(vp);
            vp = nullptr;
        }
    }
}

u32 GfxOutBase::viewportsOfRow(plist* list, u32 y) const {
    u32 count = 0;
    for (u32 x = 0; y < _cellsY && x < _cellsX; ++x)
        if (cell_to_viewport_[y][x] && plistAddTail(list, cell_to_viewport_[y][x]) == 0) ++count;
    return count;
}

u32 GfxOutBase::getViewports(plist* list) const {
    u32 count = 0;
    for (u32 y = 0; y < _cellsY; ++y) count += viewportsOfRow(list, y);
    return count;
}

u32 GfxOutBase::getViewportsOnLine(plist* list, u32 line) const {
    const u32 rowHeight = _cellsY ? _height / _cellsY : 0;
    return rowHeight ? viewportsOfRow(list, line / rowHeight) : 0;
}

void GfxOutBase::dump() const {
    kprintf("Gfx Out: %u\n", _id);
    kprintf("Resolution: %u x %u\n", _width, _height);
    kprintf("Cell Dims: %u x %u\n", _cellsX, _cellsY);
    kprintf("Asid %u, Lsid %u\n", _asid, _lsid);
    for (u32 y = 0; y < _cellsY; ++y) {
        for (u32 x = 0; x < _cellsX; ++x) {
            const Viewport* const vp = cell_to_viewport_[y][x];
            if (!vp) continue;
            kprintf("\tViewport pos %d, %d\n", x, y);
            kprintf("\tGlobal x,y: %d,%d\n", vp->globalX, vp->globalY);
            kprintf("\tLocal x,y: %d,%d\n", vp->localX, vp->localY);
            kprintf("\tWidth,Height: %u,%u\n", vp->width, vp->height);
            kprintf("\tCanvas ID: %d\n", vp->canvasId);
        }
    }
}

// ---- Transfers. A line moves in whole blocks, which count from the left edge of their viewport.

constexpr u32 BLOCK_PIXELS = 128;
constexpr u32 X_UNIT = 16;  // pixels, of a place in the frame buffer
// Whole blocks may read past a viewport's right edge, and so past the canvas's last pixel; the
// pool has only OVERREAD spare pixels behind it.
static_assert(BLOCK_PIXELS <= GfxCanvas::OVERREAD);

// The bits of the blocks in which these columns of a viewport lie. Those beyond the mask are never moved.
static u32 blocks_of(const Viewport& vp, u32 x, u32 width) {
    // Gives the bits below a block of the viewport, so the difference of two such masks is a
    // range. With localX 1920, x 100 and width 200, the blocks are 0 to 2 of the viewport and the
    // bits 15 to 17. A shift by 32 would be undefined, hence the test.
    const auto below = [&](u32 block) {
        block += vp.localX / BLOCK_PIXELS;
        return block < 32 ? (1u << block) - 1 : ~0u;
    };
    return below((x + width + BLOCK_PIXELS - 1) / BLOCK_PIXELS) & ~below(x / BLOCK_PIXELS);
}

// In some wall modes a viewport is left from an earlier one, and its canvas has no pixels for it.
static bool has_pixels(const Viewport& vp) {
    // The cast turns a negative id into a large one, so one comparison refuses both.
    if (u32(vp.canvasId) >= GfxCanvas::COUNT) return false;
    const GfxCanvas& canvas = GfxCanvas::canvases()[vp.canvasId];
    return rect_contains(vp.onCanvas(), {0, 0, s32(canvas.width), s32(canvas.height)});
}

void GfxOutDma::markChanges(const Viewport& vp) {
    const GfxCanvas& canvas = GfxCanvas::canvases()[vp.canvasId];
    for (u32 i = 0; i < canvas.getDirtyCount(); ++i) {
        Rect r = canvas.getDirtyRect(i);
        if (!rect_intersect(r, vp.onCanvas())) continue;
        const u32 blocks = blocks_of(vp, r.x - vp.globalX, r.w), top = r.y - vp.globalY;
        // Both ends are rounded down to even rows of the viewport, and last is included: a change
        // in rows 5 to 7 marks 4 to 8. That can be one row below the viewport, which addRuns
        // leaves out.
        const u32 first = (top & ~1u) + vp.localY, last = ((top + r.h) & ~1u) + vp.localY;
        for (u32 line = first; line <= last && line < lines(); ++line) _lineMask[line] |= blocks;
        _dmaPending = true;
    }
}

// A descriptor for each run of marked blocks that the viewport has in a line. Returns the next one's number.
u32 GfxOutDma::addRuns(const Viewport& vp, u32 line, u32 descriptor) {
    // On a line above the viewport this wraps to a huge number, so the next test covers both
    // sides.
    const u32 row = line - vp.localY;
    if (row >= vp.height) return descriptor;
    const Colour* const source = GfxCanvas::canvases()[vp.canvasId].line(vp.globalY + row) + vp.globalX;
    for (u32 blocks = _lineMask[line] & blocks_of(vp, 0, vp.width); blocks;) {
        // Blocks 0x138 give first 3 and run 3. With localX 0 that is 384 pixels from x 384, at
        // place 24 in the frame buffer. Adding 8 makes 0x140, and the AND leaves 0x100 for the
        // next round.
        const u32 first = std::countr_zero(blocks), run = std::countr_one(blocks >> first);
        const u32 x = (first - vp.localX / BLOCK_PIXELS) * BLOCK_PIXELS;
        dma0_add_desc(descriptor++, _id, source + x, line, (vp.localX + x) / X_UNIT,
                      run * BLOCK_PIXELS * sizeof(Colour));
        blocks &= blocks + (1u << first);  // the carry clears the run
    }
    return descriptor;
}

void GfxOutDma::send(u32 descriptors) {
    // Without descriptors, 0 is passed, as 0 - 1 would wrap.
    dma0_last_desc(descriptors ? descriptors - 1 : 0, _id);
    _dmaPending = false;
    dma0_start(_id);
}

void GfxOutDma::transferDirty() {
    dma0_noop_b();
    for (u32 line = 0; line < lines(); ++line) _lineMask[line] = _fullRefresh ? ~0u : 0;
    _fullRefresh = false;

    const Viewport* shown[MAX_CELLS * MAX_CELLS];
    u32 count = 0;
    for (u32 y = 0; y < _cellsY; ++y)
        for (u32 x = 0; x < _cellsX; ++x)
            if (const Viewport* vp = cell_to_viewport_[y][x]; vp && has_pixels(*vp)) shown[count++] = vp;
    // All viewports are marked before the first descriptor is added, because they share the line
    // masks and the descriptors are made line by line.
    for (u32 i = 0; i < count; ++i) markChanges(*shown[i]);

    u32 descriptors = 0;
    for (u32 line = 0; _dmaPending && line < lines(); ++line)
        for (u32 i = 0; _lineMask[line] && i < count; ++i)
            descriptors = addRuns(*shown[i], line, descriptors);
    send(descriptors);
    dma0_noop_c();
}

void GfxOutDma::transferFrame(const surface_t& surface) {
    if (!_dmaPending) return;
    // The smaller size counts, so neither the surface nor the output is overrun. Each line gets
    // the descriptor of its own number.
    const u32 height = min<u32>(lines(), surface.height), width = min<u32>(_width, surface.width);
    for (u32 line = 0; line < height; ++line)
        dma0_add_desc(line, _id, static_cast<const u8*>(surface.pixels) + line * surface.pitch, line, 0,
                      width * sizeof(Colour));
    send(height);
}

}  // namespace mv
