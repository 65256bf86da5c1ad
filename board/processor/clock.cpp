/*
 * Keeps the waiting events in one list, linked through the events themselves and sorted by time,
 * and mirrors the head's time in clock_next_event so that the processor can tell with one
 * comparison whether anything is due.
 */
#include "board/processor/clock.h"

#include "board/processor/cpu_state.h"

namespace board {

uint64_t clock_now = 0;
uint64_t clock_next_event = UINT64_MAX;

static Event* first = nullptr;  // sorted by time, equals in the order they were scheduled

void Event::at(uint64_t ticks) {
    cancel();
    _at = ticks;
    Event** link = &first;
    while (*link && (*link)->_at <= ticks) link = &(*link)->_next;
    _next = *link;
    *link = this;
    _scheduled = true;
    clock_next_event = first->_at;
}

void Event::in(uint64_t ticks) { at(clock_now + ticks); }

void Event::cancel() {
    if (!_scheduled) return;
    Event** link = &first;
    while (*link != this) link = &(*link)->_next;
    *link = _next;
    _scheduled = false;
    clock_next_event = first ? first->_at : UINT64_MAX;
}

void clock_run_due() {
    const CardAct act;
    while (first && first->_at <= clock_now) {
        Event* due = first;
        // Unlinked first, so that the action can schedule the same event again.
        due->cancel();
        due->_action();
    }
}

}  // namespace board
