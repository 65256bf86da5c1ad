/*
 * Gives the canvases their pixels from one static pool, collects the rectangles that changed and
 * writes their lines out of the data cache. The rectangles can be merged by sortDirty before the
 * flush, and flushing leaves them listed until clearDirty or release. Because release resets the
 * shared pool, the other canvases have to be released too before any is set up anew.
 */
#include "libvisout/wall/gfx_canvas.h"

#include <assert.h>

#include "board/door.h"
#include "libvisout/wall/pix_buf_allocator.h"

namespace mv::gfxcanvas {

alignas(32) static Colour pool[PixBufAllocator::CAPACITY + GfxCanvas::OVERREAD];
static constinit PixBufAllocator allocator(pool);
static constinit GfxCanvas all[GfxCanvas::COUNT];

GfxCanvas* GfxCanvas::canvases() { return all; }

// ---- Memory

void GfxCanvas::setup(s32 left, s32 top, s32 configW, s32 configH, u32 w, u32 h) {
    setup(left, top, configW, configH, w, h, round_up(w, LINE_ALIGNMENT));
}

void GfxCanvas::setup(s32 left, s32 top, s32 configW, s32 configH, u32 w, u32 h, u32 pitchPixels) {
    // The product is taken in 64 bits and capped: 65536 by 65536 would wrap to 0 in 32 bits and
    // seem to fit, while the cap is more than the pool holds.
    Colour* const bufptr = allocator.allocate(u32(min<u64>(u64(pitchPixels) * h, UINT32_MAX)));
    assert(bufptr != NULL);
    x = left;
    y = top;
    configWidth = configW;
    configHeight = configH;
    width = w;
    height = h;
    pitch = pitchPixels * sizeof(Colour);
    pixels = bufptr;
    kprintf("GfxCanvas::setup x %d y %d w %u  h %u  pitch %u\n", x, y, width, height, pitchPixels);
}

void GfxCanvas::release() {
    pixels = nullptr;
    width = height = pitch = 0;
    clearDirty();
    allocator.reset();
}

void GfxCanvas::releaseAll() {
    for (GfxCanvas& canvas : all) canvas.release();
}

// ---- What has changed

void GfxCanvas::append(const Rect& rect) {
    if (_dirtyCount < MAX_DIRTY) {
        _dirty[_dirtyCount++] = rect;
    } else {
        // The new rectangle needs no entry of its own, since the whole canvas covers it.
        _dirty[0] = whole();
        _dirtyCount = 1;
    }
}

void GfxCanvas::addDirtyRect(const Rect& rect) {
    Rect r;
    getRect(r);
    // On a canvas at x 1920, a rectangle from 1900 with width 100 is cut to 1920 and 80, and kept
    // as x 0, w 80.
    if (rect_intersect(r, rect)) append({r.x - x, r.y - y, r.w, r.h});
}

void GfxCanvas::sortDirty() {
    RectList list = {_dirtyCount, MAX_DIRTY, _dirty};
    RectList_merge(&list);
    _dirtyCount = list.size;
}

void GfxCanvas::flushDirty() const {
    if (!pixels) return;
    for (u32 i = 0; i < _dirtyCount; ++i) {
        const Rect& r = _dirty[i];
        for (s32 n = r.y; n < r.y + r.h; ++n) {
            sync();
            cache_store(line(n) + r.x, r.w * sizeof(Colour));
            sync();
        }
    }
}

void GfxCanvas::flushAll() {
    for (const GfxCanvas& canvas : all) canvas.flushDirty();
}

// ---- Dumps

void GfxCanvas::dump() const {
    kprintf("width,height = %u,%u\n", width, height);
    kprintf("pitch = %u\n", pitch);
}

void GfxCanvas::dumpAll() {
    for (u32 i = 0; i < COUNT; ++i) {
        kprintf("Canvas %u\n", i);
        all[i].dump();
    }
}

}  // namespace mv::gfxcanvas
