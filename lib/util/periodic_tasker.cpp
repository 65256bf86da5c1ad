#include "lib/util/periodic_tasker.h"

#include "zyk/clock.h"

namespace mv {

PeriodicTasker::PeriodicTasker(u32 period_ms) : _period(period_ms) { procure_object_init(&_wake, 0); }

int PeriodicTasker::wait(bool* timedOut, bool* triggered) {
    timeout_t delay{};
    timeout_in_ms(&delay, _pending ? _pendingDelay : _period);
    procure_object* set[] = {&_wake, timeout_event(&delay)};
    const int woken_by = procure(2, set, "p1:periodic_tasker");
    if (woken_by == 1) {
        timeout_complete(&delay);
        *timedOut = true;
        *triggered = _pending;
        if (*triggered) _pending = false;  // a trigger that comes right now is kept
    } else {
        timeout_cancel(&delay);
    }
    return woken_by;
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
