/*
 * Keeps the properties of a fixed set of video windows, and a list of the visible ones sorted by
 * x. Most setters go through change, which checks the number, takes the mutex, applies a lambda
 * and calls setChanged. The video manager's thread collects that mark with testAndClearChanged and
 * rebuilds the regions. Callers with several changes put them between beginChange and endChange,
 * which must come in pairs; endChange rebuilds the regions itself.
 */
#include "libvisout/windows/video_win_mgr.h"

#include <span>
#include <tuple>

#include "lib/util/number.h"
#include "libvisout/wall/display_wall_sys.h"
#include "libvisout/windows/window_regions.h"
#include "sw/cardinfo.h"
#include "sw/sources/source_manager.h"
#include "zyk/kprintf.h"

namespace mv {

static constinit VideoWinMgr manager;
VideoWinMgr& VideoWinMgr::instance() { return manager; }

void VideoWinMgr::init() {
    mutex_init(&_mutex);
    _visible.init();
    reset();
}

void VideoWinMgr::reset() {
    _changed = false;
    for (s32 i = 0; i < WINDOWS; ++i) {
        // Each window starts with a z of its own. The scales are what setWindowScale stores for 1
        // and 1.
        _windows[i].setZOrder(i);
        _windows[i].scale1 = 0;
        _windows[i].scale2 = 1;
    }
}

VideoWindow& VideoWinMgr::window(s32 index) {
    VideoWindow* const win = index >= 0 && index < WINDOWS ? &_windows[index] : nullptr;
    assert(win != NULL);
    return *win;
}

template <class Change>
int VideoWinMgr::change(s32 win, Change apply) {
    // WINDOWS, which allocWindow returns when none is free, is refused here with -1. A negative
    // number gets past this test and panics in window.
    if (win >= WINDOWS) return -1;
    mutex_guard guard(&_mutex);
    apply(window(win));
    setChanged();
    return 0;
}

// Windows at the same x go by the order in which they are drawn, and at last by their numbers.
void VideoWinMgr::sort() {
    plistSort(&_visible, [](const void* first, const void* second) {
        const auto *a = static_cast<const VideoWindow*>(first), *b = static_cast<const VideoWindow*>(second);
        // The windows are in one array, so comparing their addresses compares their numbers. It
        // makes the order total: two different windows never count as equal.
        return std::tuple(a->getX(), a->getZOrder(), a) < std::tuple(b->getX(), b->getZOrder(), b) ? -1 : 1;
    });
}

// ---- One window

s32 VideoWinMgr::allocWindow() {
    mutex_guard guard(&_mutex);
    for (s32 win = 0; win < WINDOWS; ++win) {
        VideoWindow& w = _windows[win];
        if (w.allocated) continue;
        w.allocated = true;
        // freeWindow clears only the allocated flag, so the window may still count as visible.
        // Unless hidden here, it would make setWindowVisible see no change and leave it out of the
        // list.
        w.hide();
        plistRemoveData(&_visible, &w);  // deallocWindow leaves it there
        setChanged();
        return win;
    }
    return WINDOWS;
}

int VideoWinMgr::freeWindow(s32 win) {
    mutex_guard guard(&_mutex);
    // There is no test against WINDOWS as in change, so any number out of range panics.
    VideoWindow& w = window(win);
    plistRemoveData(&_visible, &w);
    w.allocated = false;
    setChanged();
    return 0;
}

int VideoWinMgr::setWindowVisible(s32 win, bool visible) {
    return change(win, [&](VideoWindow& w) {
        // Keeps a window from entering the list twice. It leaves only the lambda, so change still
        // calls setChanged.
        if (visible == w.isVisible()) return;
        if (visible) {
            w.show();
            plistAddTail(&_visible, &w);
            sort();
        } else {
            w.hide();
            plistRemoveData(&_visible, &w);
        }
    });
}

bool VideoWinMgr::isWindowVisible(s32 win) {
    if (win >= WINDOWS) return false;
    mutex_guard guard(&_mutex);
    return window(win).isVisible();
}

int VideoWinMgr::posWindow(s32 win, s32 x, s32 y) {
    return change(win, [&](VideoWindow& w) {
        // Rounds x down to a multiple of 4: 1023 becomes 1020, and -1 becomes -4.
        w.setPosition(x & ~3, y);
        sort();
    });
}

int VideoWinMgr::sizeWindow(s32 win, u32 width, u32 height) {
    return change(win, [&](VideoWindow& w) { w.setSize(width, height); });
}
int VideoWinMgr::setStreamId(s32 win, u32 asid, u32 idx) {
    return change(win, [&](VideoWindow& w) { w.setStreamId(asid, idx); });
}
int VideoWinMgr::setTargetDisplay(s32 win, u32 display) {
    return change(win, [&](VideoWindow& w) { w.targetDisplay = display; });
}
int VideoWinMgr::setWindowZOrder(s32 win, s32 z) {
    return change(win, [&](VideoWindow& w) {
        w.setZOrder(z);
        sort();
    });
}
// A window's place in the span becomes its z: {5, 2} gives window 5 z 0 and window 2 z 1. Windows
// that are not named keep theirs, and may then share one with a named window. If nothing differs,
// no rebuild is asked for.
void VideoWinMgr::setDrawingOrder(std::span<const s32> windows) {
    mutex_guard guard(&_mutex);
    bool changed = false;
    for (s32 z = 0; z < s32(windows.size()); ++z) {
        VideoWindow& w = window(windows[z]);
        changed |= w.getZOrder() != z;
        w.setZOrder(z);
    }
    if (!changed) return;
    sort();
    setChanged();
}
int VideoWinMgr::setWindowVFlip(s32 win, u32 flip) {
    return change(win, [&](VideoWindow& w) { w.vFlip = flip; });
}
int VideoWinMgr::setChromaLevel(s32 win, u32 level) {
    return change(win, [&](VideoWindow& w) { w.chromaLevel = level != 0; });
}
int VideoWinMgr::setLumaLevel(s32 win, u32 level) {
    return change(win, [&](VideoWindow& w) { w.lumaLevel = u8(level); });
}
int VideoWinMgr::setLayer(s32 win, u32 layer) {
    return change(win, [&](VideoWindow& w) { w.layer = layer; });
}

int VideoWinMgr::setWindowScale(s32 win, u32 s1, u32 s2) {
    if (s1 < 1 || s1 > 4 || s2 < 1 || s2 > 4) return -1;
    return change(win, [&](VideoWindow& w) {
        // s1 is stored halved, so 1, 2, 3 and 4 become 0, 1, 1 and 2; s2 is stored as it is.
        w.scale1 = s1 / 2;
        w.scale2 = s2;
    });
}

int VideoWinMgr::setCropRect(s32 win, const Rect& crop) {
    return change(win, [&](VideoWindow& w) {
        w.crop.setPosition(crop.x, crop.y);
        w.crop.setSize(crop.w, crop.h);
    });
}

int VideoWinMgr::setCropRect(s32 win, s32 x, s32 y, u32 width, u32 height) {
    return change(win, [&](VideoWindow& w) {
        // Limits the crop by the window's present size, so sizeWindow has to come first: a width
        // of 800 for a window of 640 is stored as 640. The overload above stores its rectangle as
        // given.
        w.crop.setPosition(max(x, 0), max(y, 0));
        w.crop.setSize(min(width, w.getWidth()), min(height, w.getHeight()));
    });
}

// ---- All of them

int VideoWinMgr::setOutputGeometry(u32 activeWidth, u32 activeHeight, u32 totalWidth, u32 totalHeight,
                                   u32 output) {
    if (output >= MAX_VID_OUTPUTS) return -1;
    mutex_guard guard(&_mutex);
    _outputs[output] = {activeWidth, activeHeight, totalWidth, totalHeight};
    setChanged();
    return 0;
}

int VideoWinMgr::invalidate() {
    mutex_guard guard(&_mutex);
    setChanged();
    return 0;
}

bool VideoWinMgr::testAndClearChanged() {
    mutex_guard guard(&_mutex);
    // Test and clear share one lock, so a change made in between cannot be lost.
    if (!_changed) return false;
    _changed = false;
    return true;
}

void VideoWinMgr::beginChange() {
    mutex_guard guard(&_mutex);
    ++_changes;
    SourceManager::beginChange();
}

void VideoWinMgr::endChange() {
    mutex_guard guard(&_mutex);
    --_changes;
    SourceManager::endChange();
    buildWindowRegions();
}

static u32 pixels_per_line(u32 display) {
    const DisplayWallSys& wall = DisplayWallSys::instance();
    const u32 per_frame = cardinfo_bus_clock_hz() / frame_rate_value(wall.getRefreshRate()) * 100;
    // The 1 avoids a division by zero for a raster without active lines.
    return per_frame / max(raster_vactive_scaled(wall.getResolution(display), 1, 1), 1u);
}

// The load can only grow on a line where a window begins.
bool VideoWinMgr::exceedsBandwidth(u32 display) {
    if (display >= MAX_VID_OUTPUTS) return false;
    const u32 budget = pixels_per_line(display);
    const auto shown = [=](const VideoWindow& w) {
        // A freed window can still be marked visible, so allocated is tested too.
        return w.allocated && w.isVisible() && w.targetDisplay == display;
    };
    mutex_guard guard(&_mutex);
    for (const VideoWindow& a : _windows) {
        if (!shown(a)) continue;
        // Sums the widths of all windows on the first line of a, itself included. With a budget of
        // 2314, two windows 1280 wide make 2560 and exceed it where they overlap; if the upper one
        // ends just above the lower, each counts alone.
        u64 load = 0;
        for (const VideoWindow& b : _windows)
            if (shown(b) && b.getY() <= a.getY() && a.getY() < s64(b.getY()) + b.getHeight())
                load += b.getWidth();
        if (load > budget) return true;
    }
    return false;
}

// A copy is printed, since the output interrupt must not wait for the console.
void VideoWinMgr::dump() {
    // WINDOWS copies are enough, since the list holds a window at most once. Being static, they
    // serve one dump at a time.
    static VideoWindow copies[WINDOWS];
    u32 count = 0;
    {
        const WindowsGuard windows;
        for (plist_elem* e = getWindowList(); e; e = plistElemNext(e))
            copies[count++] = *static_cast<const VideoWindow*>(plistElemData(e));
    }
    kprintf("Window Properties\n");
    for (const VideoWindow& w : std::span(copies, count))
        kprintf(
            "Window: vis: %d canvas %u stream: %u pos/size: %d,%d,%u,%u z: %d scale: %u,%u crop: "
            "%d,%d,%u,%u\n",
            w.isVisible(), w.targetDisplay, w.streamIds[0], w.getX(), w.getY(), w.getWidth(), w.getHeight(),
            w.getZOrder(), w.scale1, w.scale2, 0, 0, w.getWidth(), w.getHeight());
}

}  // namespace mv
