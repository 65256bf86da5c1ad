/*
 * Runs a thread that rebuilds the window regions under the windows' lock when the window manager
 * reports a change, and then sleeps until wake.
 */
#include "libvisout/windows/video_manager.h"

#include "libvisout/windows/video_win_mgr.h"
#include "libvisout/windows/window_regions.h"
#include "zyk/kprintf.h"

namespace mv {

static VideoManager manager;
VideoManager& VideoManager::instance() { return manager; }

void VideoManager::start(int priority) {
    VideoWinMgr::instance().init();
    // Set up before the thread exists, which may wait on it at once.
    procure_object_init(&_wakeup, 0);
    reset();
    puts("About to start video manager thread");
    kthread_create(
        &_thread, "video_manager", priority, [](void*) -> u32 { manager.mainLoop(); }, nullptr);
}

void VideoManager::reset() {
    puts("Video Manager Reset");
    _paused = false;
}

void VideoManager::wake() { procure_signal_one(&_wakeup); }

void VideoManager::mainLoop() {
    puts("Video Manager Mainloop - started");
    for (;;) {
        // The flag is cleared even during a pause, as it is tested first.
        if (VideoWinMgr::instance().testAndClearChanged() && !_paused) {
            const WindowsGuard windows;
            buildWindowRegions();
        }
        wait();
    }
}

}  // namespace mv
