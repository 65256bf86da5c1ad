// For a page that is printed under a lock: others need that sooner than the console is ready. What the thread
// prints while one of these is in scope goes to memory, and at the scope's end it prints it itself: the whole
// page comes before what follows, unlike with late_prints. So it stands before the lock:
//     const held_prints page;
//     const DisplayGuard display(n);
#pragma once
#include "lib/util/types.h"

namespace mv {

class held_prints {
  public:
    held_prints();
    ~held_prints();
    held_prints(const held_prints&) = delete;
    static void stop(u32 longest);                   // as late_prints::stop
    static bool take(const char* text, u32 length);  // the console's: whether the text is held
};

}  // namespace mv
