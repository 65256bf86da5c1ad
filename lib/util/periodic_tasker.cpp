#include "lib/util/periodic_tasker.h"

#include "zyk/clock.h"

namespace mv {

PeriodicTasker::PeriodicTasker(u32 period_ms) : _period(period_ms) { procure_object_init(&_wake, 0); }

int PeriodicTasker::wait(bool* timedOut, bool* triggered) {
    timeout_t delay;
    timeout_in_ms(&delay, _pending ? _pendingDelay : _period);
    if (procure_until(&_wake, &delay, "p1:periodic_tasker")) return 0;
    *timedOut = true;
    *triggered = _pending;
    if (*triggered) _pending = false;  // a trigger that comes right now is kept
    return 1;
}

void PeriodicTasker::trigger(u32 delay_ms) {
    _pendingDelay = delay_ms;
    _pending = true;
    procure_signal_one(&_wake);
}

int PeriodicTasker::step() {
    bool timedOut = false, triggered = false;
    const int result = wait(&timedOut, &triggered);
    return timedOut ? run(triggered) : result;
}

}  // namespace mv
