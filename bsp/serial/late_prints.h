// For the thread of an interrupt that has much to say: a line takes the console longer than a frame's work.
// What it prints while one of these is in scope goes to memory, and the thread "late_prints" brings it to the
// console. One thread at a time.
#pragma once
#include "lib/util/types.h"

namespace mv {

class late_prints {
  public:
    static void start(int priority);
    late_prints();
    ~late_prints();
    late_prints(const late_prints&) = delete;
};

bool late_prints_take(const char* text, u32 length);  // the console's: whether the text is to come later

}  // namespace mv
