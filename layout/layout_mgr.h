// The four displays: each has the root of its scene graph, a cursor and a lock. Locks are taken in the order
// of the displays, after DisplayWallSys::canvasMutex, and never twice: an operation locks for itself unless
// it says otherwise. For a display above 3 it does nothing, and answers 0 or null.
#pragma once
#include "libvisout/scene/background.h"
#include "libvisout/scene/layout_calls.h"

namespace mv {

struct LayoutMgr {
    static void init(u32 maxVideoWindows);  // of one display

    static Background* getDisplayRoot(u32 n);  // takes no lock
    static Background* lockDisplay(u32 n);     // its root
    static void unlockDisplay(u32 n);
    static void lockAll();
    static void unlockAll();

    static int setLayout(u32 n, const char* json, u32 length, u32 scaleMode, char* errors, u32 size);

    // Records what has changed, for Graphics::flush. The caller holds the canvases' mutex.
    static void renderDisplay(u32 n, u32 ms, float seconds);
    static void broadcastEvent(const LayoutEvent& event);
    static void invalidateAll(bool lock);
    static void invalidateDisplay(u32 n, bool lock);

    static int setCursorVisible(u32 n, bool visible);  // 1: done
    static int setCursorPosition(u32 n, Point p);
    static int reloadCursors();

    static void setShowFps(bool on);
    static void printFps(float fps);
};

// Holds a display's lock for its scope.
class DisplayGuard {
  public:
    explicit DisplayGuard(u32 n) : root(LayoutMgr::lockDisplay(n)), _display(n) {}
    ~DisplayGuard() { LayoutMgr::unlockDisplay(_display); }
    DisplayGuard(const DisplayGuard&) = delete;
    DisplayGuard& operator=(const DisplayGuard&) = delete;

    Background* const root;  // null: there is no such display

  private:
    u32 _display;
};

}  // namespace mv
