// The four displays: each has a scene graph of objects, a cursor and a lock. Locks are taken in the order
// of the displays, after DisplayWallSys::canvasMutex, and never twice: an operation locks for itself unless
// it says otherwise. For a display above 3 it does nothing, and answers 0, null or its error.
#pragma once
#include <span>

#include "layout/objects/object_types.h"
#include "lib/util/lock_scope.h"
#include "libvisout/scene/background.h"
#include "libvisout/scene/layout_calls.h"

namespace mv {

class VideoDisplay;

enum : int {
    LAYOUT_FAILED = -1,
    LAYOUT_BAD_DISPLAY = -2,
    LAYOUT_NO_ROOM = -4,  // in the type's pool, or on the display
    LAYOUT_BAD_ID = -5,
    LAYOUT_DUPLICATE_ID = -6,
    LAYOUT_NO_OBJECT = -7,
    LAYOUT_CREATE_ERROR = -7,  // of createWindow, whose syntax error is LAYOUT_FAILED
    LAYOUT_UPDATE_SYNTAX = -8,
    LAYOUT_UPDATE_ERROR = -9,
};

// What becomes of a layout that was made for another size. It keeps its proportions.
enum : u32 {
    SCALE_NONE,
    SCALE_CENTRE,  // or fit, if it is too large
    SCALE_FIT,
};

struct LayoutMgr {
    static constexpr u32 MAX_SILENCED = 8;

    static void init(u32 maxVideoWindows);  // of one display

    static Background* getDisplayRoot(u32 n);  // takes no lock
    static Size getSize(u32 n);                // of its canvas, or else of its root; takes no lock
    static Background* lockDisplay(u32 n);     // its root
    static void unlockDisplay(u32 n);
    static void lockDisplayUnchecked(u32 n) { lockDisplay(n); }
    static void unlockDisplayUnchecked(u32 n) { unlockDisplay(n); }
    static void lockAll();
    static void unlockAll();
    static void assertLocked(u32 n);  // see assert_held
    static void assertAllLocked();
    // To its canvas, as each pass does. With the lock, before objects are placed or told where they lie, and
    // DisplayWallSys::waitUntilApplied before the lock: so a layout may follow a new size at once.
    static void placeRoot(u32 n);

    // ---- Objects. An id is not 0, and unique on its display.
    static u32 readId(const char* text);  // 0 for one that is no whole number above 0
    // It lies on no tree yet, and needs no lock until it is added to one. `error` may be null.
    static GraphicsNode* createObject(u32 type, u32 id, u32 n, int* error);
    template <class T>
    static T* createObject(u32 id, u32 n) {
        return objectAs<T>(createObject(T::TYPE, id, n, nullptr));
    }
    static int deleteObject(u32 n, u32 id);  // and all that lies inside it
    static void clearDisplay(u32 n);
    static u32 typeCapacity(u32 type);
    static u32 listObjectIds(u32 n, u32 maximum, u32* ids);
    // The caller holds the lock.
    static GraphicsNode* findObject(u32 n, u32 id);
    static VideoDisplay* findVideoWindowByAudio(u32 n, u32 audio);
    // Each number of "audio" stays with the window that took it last, and the display sounds like the input
    // of the last that has one. A LayoutChange and unlockObject do this at their end.
    static void settleSound(u32 n);
    static std::span<const u32> silencedWindows(u32 n);  // that the last settling took a number from
    // Pictures cover each other as their windows are drawn. A LayoutChange does this at its end, before
    // any frame can show a new window over those above it, and so does each pass.
    static void settleOrder(u32 n);
    // deleteObject and clearDisplay for the holder of a LayoutChange.
    static void destroyTree(GraphicsNode* object);
    static void destroyAll(u32 n);
    // With an object, its display stays locked until unlockObject.
    static GraphicsNode* lockObject(u32 n, u32 id);
    static GraphicsNode* lockObjectAt(Point p, u32 n);  // among the root's children
    static void unlockObject(GraphicsNode* object);     // null does nothing
    static int touchRegistry();

    // ---- Texts: layout/documents/. One with a syntax error changes nothing. After a layout error the result
    // is negative too, but the rest is built. `errors` gets the messages of both, and may be null.
    static int setLayout(u32 n, const char* json, u32 length, u32 scaleMode, char* errors, u32 size);
    static int setBackground(u32 n, const char* json, u32 length, char* errors, u32 size);
    static int createWindow(u32 n, u32 id, const char* json, u32 length, char* errors, u32 size);
    static int updateWindow(u32 n, u32 id, const char* json, u32 length, char* errors, u32 size);
    static void writeLayoutJson(u32 n, JsonWriter& writer);  // as members of the open object
    static void writeBackgroundJson(u32 n, JsonWriter& writer);
    static u32 layoutToText(u32 n, char* buffer, u32 size);  // its length; what does not fit is cut off

    // ---- Drawing
    // Records what has changed, for Graphics::flush. The caller holds the canvases' mutex.
    static void renderDisplay(u32 n, u32 ms, float seconds);
    static void broadcastEvent(const LayoutEvent& event);
    static void invalidateAll(bool lock);
    static void invalidateDisplay(u32 n, bool lock);

    static int setCursorVisible(u32 n, bool visible);  // 1: done
    static int setCursorPosition(u32 n, Point p);
    static int reloadCursors();

    // ---- For the console
    static void setShowFps(bool on);
    static void printFps(float fps);
    static void dumpDisplay(u32 n);
};

void layoutNotImplemented();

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

using AllDisplaysGuard = LockScope<LayoutMgr::lockAll, LayoutMgr::unlockAll>;

// The same with an object of it.
struct ObjectGuard {
    ObjectGuard(u32 n, u32 id) : object(LayoutMgr::lockObject(n, id)) {}
    ~ObjectGuard() { LayoutMgr::unlockObject(object); }
    ObjectGuard(const ObjectGuard&) = delete;
    ObjectGuard& operator=(const ObjectGuard&) = delete;

    GraphicsNode* const object;  // null: there is none, and nothing is locked
};

// For its scope nothing is drawn, not even what was recorded before: fonts and pictures can be replaced.
struct DrawingPause {
    DrawingPause();
    ~DrawingPause();
    DrawingPause(const DrawingPause&) = delete;
    DrawingPause& operator=(const DrawingPause&) = delete;
};

// The same for an interrupt's thread, which waits for nobody who draws or changes a layout.
struct TriedDrawingPause {
    TriedDrawingPause();
    ~TriedDrawingPause();
    TriedDrawingPause(const TriedDrawingPause&) = delete;
    TriedDrawingPause& operator=(const TriedDrawingPause&) = delete;

    const bool taken;
};

// For its scope, no other change and no write-out runs, and no display is drawn. All roots lie on the
// canvases that were asked for last. The outputs get the video of all its windows at its end, in one step.
// Take it before any lock.
struct LayoutChange {
    LayoutChange();
    ~LayoutChange();
    LayoutChange(const LayoutChange&) = delete;
    LayoutChange& operator=(const LayoutChange&) = delete;
};

}  // namespace mv
