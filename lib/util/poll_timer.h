// Timers that their owner polls. They count the ticks of whoever calls tick_counter_advance, not time.
#pragma once
#include "lib/util/types.h"

namespace mv {

void tick_counter_advance();

class PollTimer {
  public:
    explicit PollTimer(bool periodic) : _periodic(periodic) {}
    void start(u32 period);
    bool expired();  // once true a periodic timer starts again; true, too, when it isn't running

  private:
    u32 _startTick = 0;
    u32 _period = 0;
    bool _running = false;
    bool _periodic;
};

}  // namespace mv
