// For a thread that has much to say and others to keep waiting: a line takes the console longer than a
// frame's work. What it prints while one of these is in scope goes to memory, and the thread "late_prints"
// brings it to the console when nobody else prints. Before `start` it is printed at once.
#pragma once
#include "lib/util/types.h"

namespace mv {

struct kthread_t;

class late_prints {
  public:
    static void start(int priority);
    static void stop(u32 longest);  // at a panic: prints so much of the end of what waits
    late_prints();
    ~late_prints();
    late_prints(const late_prints&) = delete;
    static bool take(const char* text, u32 length);  // the console's: whether the text is to come later

  private:
    const kthread_t* const _writer;
    late_prints* _next;  // in scope, of any thread
};

}  // namespace mv
