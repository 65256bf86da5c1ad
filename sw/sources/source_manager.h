// Turns what a video window wants to show into a stream, which it knows by an LSID. Equal requests of a
// bank's displays share a stream; each LSID that was handed out is given back once. Any thread may call, but
// not between lock and unlock.
#pragma once
#include "lib/util/geometry/rect.h"
#include "lib/util/lock_scope.h"

namespace mv {

enum : int {
    SRCMGR_OK,
    SRCMGR_ASIDS_EXHAUSTED,  // of callers only
    SRCMGR_LSIDS_EXHAUSTED,
    SRCMGR_SCALERS_EXHAUSTED,
    SRCMGR_WINDOW_TOO_BIG,
    SRCMGR_INVALID_WINDOW,
    SRCMGR_LINE_PIXELS_EXCEEDED,  // of callers only
};
const char* srcmgr_error_text(int code);

class SourceManager {
  public:
    static constexpr u32 NO_LSID = 0xFFFF;
    static constexpr s32 WHOLE = 10000;  // a side of the input's picture

    static void init();

    // The window of width * height shows `inCrop` of the input, in parts of WHOLE. `outCrop` is what can be
    // seen of the window, in its own pixels. NO_LSID: `error` tells why not.
    static u32 allocateStream(u32 display, u32 input, s32 width, s32 height, const Rect& inCrop,
                              const Rect& outCrop, bool osd, int* error);
    // Gives `lsid` back for another. If that fails, the caller keeps it, and it is returned.
    static u32 reallocateStream(u32 display, u32 lsid, u32 input, s32 width, s32 height, const Rect& inCrop,
                                const Rect& outCrop, bool osd, int* error);
    static int releaseLsid(u32 display, u32 lsid);  // always 0; NO_LSID is ignored

    // In between the streams stay as they are, and then they follow all requests in one step. For
    // VideoWinMgr's change.
    static void beginChange();
    static void endChange();

    // The stream records' mutex (video_stream.h)
    static void lock();
    static void unlock();
};

using StreamsGuard = LockScope<SourceManager::lock, SourceManager::unlock>;

void srcmgr_dump();
void srcmgr_dump_text(char* text, u32 size);  // of the first bank; what does not fit is left out

}  // namespace mv
