// The counters that an input's page manager stamps its pages with, in microseconds.
#pragma once
#include "zyk/clock.h"

namespace mv {

class PageClock {
  public:
    virtual u64 readFreeCounter() { return uptime_us(); }
    virtual u32 readInputCounter(u32 /*input*/, bool /*is_input_event*/) { return 0; }  // no input has one
};

}  // namespace mv
