// The time that all debouncers of the card share. It stands still between two calls of `update`, which every
// input's vertical interrupt makes; nobody else does, and readers take no lock.
#pragma once
#include "zyk/kmutex.h"
#include "zyk/timebase.h"

namespace mv {

namespace visin {

class TimeStamp {
  public:
    void init() { mutex_init(&_lock); }
    void update() { _ms = sample(); }

    u64 milliseconds() const { return _ms; }
    u32 lowMilliseconds() const { return u32(_ms); }  // never torn, and enough for intervals
    u32 seconds() const { return lowMilliseconds() / 1000; }

  protected:
    virtual u64 sample() { return tb_now_ms(); }

  private:
    u64 _ms = 0;
    kmutex_t _lock = {};
};

}  // namespace visin

inline visin::TimeStamp* visinit_aux_object() {  // the card's one
    static constinit visin::TimeStamp time;
    return &time;
}

}  // namespace mv
