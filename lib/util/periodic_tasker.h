// A task that runs once a period, or some time after a trigger. The thread that it belongs to calls step() in
// a loop; any thread may trigger it.
#pragma once
#include "zyk/procure.h"

namespace mv {

class PeriodicTasker {
  public:
    explicit PeriodicTasker(u32 period_ms);
    void setPeriod(u32 ms) { _period = ms; }  // from the next wait on
    int step();                               // waits, then runs the body unless a trigger ended the wait
    void kick(u32 delay_ms) { trigger(delay_ms); }

    virtual int wait(bool* timedOut, bool* triggered);
    virtual void trigger(u32 delay_ms);  // the next run comes after the delay; a further trigger restarts it

  protected:
    virtual int run(bool triggered) = 0;
    ~PeriodicTasker() = default;

  private:
    u32 _period;
    bool _pending = false;
    u32 _pendingDelay = 1000;
    procure_object _wake;
};

}  // namespace mv
