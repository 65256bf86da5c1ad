// The video windows of all displays, named by their numbers. A change is only noted here; window_regions.h
// tells how it comes to the outputs. Calls take the lock themselves, which is not recursive, and return 0, or
// -1 for a window above 127. A negative one is a panic.
#pragma once
#include <span>

#include "lib/util/containers/plist.h"
#include "libvisout/windows/video_window.h"
#include "sw/fpga_reg_if.h"
#include "zyk/kmutex.h"

namespace mv {

class VideoWinMgr {
  public:
    static constexpr s32 WINDOWS = 128;
    static VideoWinMgr& instance();

    void init();  // VideoManager::start does
    void reset();

    static constexpr s32 getNumWindows() { return WINDOWS; }
    s32 allocWindow();                                              // a hidden one; WINDOWS: all are taken
    int freeWindow(s32 win);                                        // a panic for WINDOWS too
    void deallocWindow(s32 win) { window(win).allocated = false; }  // and nothing else
    bool isAllocated(s32 win) { return window(win).allocated; }

    int posWindow(s32 win, s32 x, s32 y);  // x goes down to a multiple of 4
    int sizeWindow(s32 win, u32 width, u32 height);
    int setStreamId(s32 win, u32 asid, u32 idx);
    int setTargetDisplay(s32 win, u32 display);
    int setWindowVisible(s32 win, bool visible);
    bool isWindowVisible(s32 win);
    int setWindowZOrder(s32 win, s32 z);                 // the higher one of a display lies on top
    void setDrawingOrder(std::span<const s32> windows);  // of one display, from the lowest to the topmost
    int setWindowVFlip(s32 win, u32 flip);
    int setChromaLevel(s32 win, u32 level);
    int setLumaLevel(s32 win, u32 level);
    int setLayer(s32 win, u32 layer);
    int setWindowScale(s32 win, u32 s1, u32 s2);  // 1 to 4
    int setCropRect(s32 win, const Rect& crop);
    int setCropRect(s32 win, s32 x, s32 y, u32 width, u32 height);  // at most the window's size

    // Whether the visible windows of a display need more pixels on some line than its output can fetch.
    bool exceedsBandwidth(u32 display);
    void dump();

    // ---- Outputs. One above 3 is refused, and has no size.
    int setOutputGeometry(u32 activeWidth, u32 activeHeight, u32 totalWidth, u32 totalHeight, u32 output);
    u32 getOutputActiveWidth(u32 output) const { return geometry(output).activeWidth; }
    u32 getOutputActiveHeight(u32 output) const { return geometry(output).activeHeight; }
    u32 getOutputTotalWidth(u32 output) const { return geometry(output).totalWidth; }
    u32 getOutputTotalHeight(u32 output) const { return geometry(output).totalHeight; }

    // ---- Changes
    void setChanged() { _changed = true; }
    void commit() { setChanged(); }
    int invalidate();
    bool testAndClearChanged();
    void beginChange();  // WindowsChange does these two
    void endChange();
    bool isChanging() const { return _changes; }

    // ---- For those who read the windows themselves
    void lock() { mutex_lock(&_mutex); }
    void unlock() { mutex_unlock(&_mutex); }
    void assertLocked() const { assert_held(&_mutex); }
    plist_elem* getWindowList() const {  // of VideoWindow, from left to right
        assertLocked();
        return plistHead(&_visible);
    }

  private:
    struct Geometry {
        u32 activeWidth, activeHeight, totalWidth, totalHeight;
    };
    Geometry geometry(u32 output) const { return output < MAX_VID_OUTPUTS ? _outputs[output] : Geometry{}; }
    VideoWindow& window(s32 index);
    template <class Change>
    int change(s32 win, Change apply);
    void sort();

    VideoWindow _windows[WINDOWS];
    FixedPList<WINDOWS> _visible;
    Geometry _outputs[MAX_VID_OUTPUTS] = {};
    bool _changed = false;
    u32 _changes = 0;  // under way
    kmutex_t _mutex = {};
};

inline VideoWinMgr& getVideoWinMgr() { return VideoWinMgr::instance(); }

// For its scope the outputs go on with the windows and streams as they were. Then they get all changes in one
// step, so no frame shows a part of them. Take it before the windows' lock; it may be nested.
struct WindowsChange {
    WindowsChange() { getVideoWinMgr().beginChange(); }
    ~WindowsChange() { getVideoWinMgr().endChange(); }
    WindowsChange(const WindowsChange&) = delete;
};

struct WindowsGuard {
    WindowsGuard() { getVideoWinMgr().lock(); }
    ~WindowsGuard() { getVideoWinMgr().unlock(); }
    WindowsGuard(const WindowsGuard&) = delete;
};

}  // namespace mv
