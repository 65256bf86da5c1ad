#include "layout/layout_mgr.h"

#include "lib/util/print.h"
#include "libvisout/scene/render_tree.h"
#include "zyk/kmutex.h"
#include "zyk/kprintf.h"

namespace mv {

static_assert(MAX_DISPLAYS == GfxCanvas::COUNT);

namespace {

struct Display {
    Size canvasSize = {};  // at the last pass
    Background* root = nullptr;
    Cursor* cursor = nullptr;
    ready_mutex lock;
};

Display displays[MAX_DISPLAYS];
Background backgrounds[MAX_DISPLAYS];
Cursor cursors[MAX_DISPLAYS];
bool showFps;

}  // namespace

void LayoutMgr::init(u32 /*maxVideoWindows*/) {
    showFps = false;
    for (u32 n = 0; n < MAX_DISPLAYS; ++n) {
        Display& display = displays[n];
        display.canvasSize = {};
        display.root = &backgrounds[n];
        display.root->init();
        display.root->setOutput(n);
        display.root->reset();
        display.cursor = &cursors[n];
        display.cursor->init();
    }
}

// ---- Locks

Background* LayoutMgr::getDisplayRoot(u32 n) { return n < MAX_DISPLAYS ? displays[n].root : nullptr; }

Background* LayoutMgr::lockDisplay(u32 n) {
    if (n < MAX_DISPLAYS) mutex_lock(&displays[n].lock);
    return getDisplayRoot(n);
}

void LayoutMgr::unlockDisplay(u32 n) {
    if (n < MAX_DISPLAYS) mutex_unlock(&displays[n].lock);
}

void LayoutMgr::lockAll() {
    for (u32 n = 0; n < MAX_DISPLAYS; ++n) lockDisplay(n);
}

void LayoutMgr::unlockAll() {
    for (u32 n = 0; n < MAX_DISPLAYS; ++n) unlockDisplay(n);
}

// ---- Drawing

void LayoutMgr::renderDisplay(u32 n, u32 ms, float seconds) {
    const DisplayGuard guard(n);
    if (!guard.root) return;
    Display& display = displays[n];
    GfxCanvas* const canvas = &GfxCanvas::canvases()[n];
    const Size size = {s32(canvas->width), s32(canvas->height)};
    display.root->setPosition({canvas->x, canvas->y});
    display.root->setSize(size.w, size.h);
    if (size != display.canvasSize) {
        display.root->notifyCanvasChanged();
        display.canvasSize = size;
    }
    renderTree(display.root, display.cursor, canvas, ms, seconds);
}

void LayoutMgr::broadcastEvent(const LayoutEvent& event) {
    for (u32 n = 0; n < MAX_DISPLAYS; ++n)
        if (const DisplayGuard guard(n); guard.root) guard.root->broadcastEvent(event);
}

void LayoutMgr::invalidateDisplay(u32 n, bool lock) {
    if (Background* const root = lock ? lockDisplay(n) : getDisplayRoot(n)) root->invalidate();
    if (lock) unlockDisplay(n);
}

void LayoutMgr::invalidateAll(bool lock) {
    for (u32 n = 0; n < MAX_DISPLAYS; ++n) invalidateDisplay(n, lock);
}

// ---- Cursors

int LayoutMgr::setCursorVisible(u32 n, bool visible) {
    const DisplayGuard guard(n);
    if (guard.root) displays[n].cursor->setVisible(visible);
    return guard.root != nullptr;
}

int LayoutMgr::setCursorPosition(u32 n, Point p) {
    const DisplayGuard guard(n);
    if (guard.root) displays[n].cursor->setPosition(p);
    return guard.root != nullptr;
}

int LayoutMgr::reloadCursors() {
    lockAll();
    Cursor::load();
    unlockAll();
    return 0;
}

// ---- The rate of passes

void LayoutMgr::setShowFps(bool on) { showFps = on; }

void LayoutMgr::printFps(float fps) {
    if (!showFps) return;
    kprintf("FPS: ");
    print_signed_fixed2(fps);
    kprintf("\n");
}

}  // namespace mv
