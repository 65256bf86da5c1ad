// Card time, in ticks of the processor's time base (100 MHz), and the events that wait for it. Time moves
// only with the processor's door calls, so every run is the same.
#pragma once
#include <cstdint>
#include <functional>

namespace board {

constexpr uint64_t TICKS_PER_US = 100, TICKS_PER_MS = 100'000, TICKS_PER_S = 100'000'000;

// Something that happens later. Its owner keeps it; an event that has run can be scheduled again.
class Event {
  public:
    explicit Event(std::function<void()> action) : _action(std::move(action)) {}
    Event(const Event&) = delete;
    ~Event() { cancel(); }
    void at(uint64_t ticks);  // schedules it, or moves it
    void in(uint64_t ticks);  // from now
    void cancel();
    bool scheduled() const { return _scheduled; }

  private:
    friend void clock_run_due();
    std::function<void()> _action;
    uint64_t _at = 0;
    Event* _next = nullptr;
    bool _scheduled = false;
};

extern uint64_t clock_now;         // moved by the processor only
extern uint64_t clock_next_event;  // UINT64_MAX when nothing waits
void clock_run_due();              // runs the events whose time has come

}  // namespace board
