#include "lib/util/poll_timer.h"

namespace mv {

static u32 tick_counter;

void tick_counter_advance() { ++tick_counter; }

void PollTimer::start(u32 period) {
    _startTick = tick_counter;
    _period = period;
    _running = true;
}

bool PollTimer::expired() {
    if (!_running) return true;
    if (tick_counter - _startTick < _period) return false;
    _startTick = tick_counter;
    _running = _periodic;
    return true;
}

}  // namespace mv
