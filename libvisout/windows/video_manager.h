// The thread "video_manager", which finds the video windows their slots when something has changed outside of
// a WindowsChange: their order, or an output. The output frame's work wakes it once a frame.
#pragma once
#include "zyk/kthread.h"
#include "zyk/procure.h"

namespace mv {

class VideoManager {
  public:
    static VideoManager& instance();

    void start(int priority);  // sets up the window manager too
    void reset();
    void wake();
    void pause() { _paused = true; }  // changes during a pause show with the next change after it
    void resume() { _paused = false; }

  private:
    [[noreturn]] void mainLoop();
    void wait() { procure_one(&_wakeup, "p:vidmgr"); }

    bool _paused;
    procure_object _wakeup;
    kthread_t _thread;
};

}  // namespace mv
