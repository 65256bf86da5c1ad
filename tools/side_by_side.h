// Host code that runs by turns with the card, in the card's process and by its clock: only within an event,
// until it pauses or ends. So it may look at the firmware, but never calls what waits or locks.
#pragma once
#include <functional>

#include "board/door.h"
#include "board/processor/clock.h"

namespace tools {

class SideBySide {
  public:
    explicit SideBySide(std::function<void()> body);  // it begins at once; the object outlasts the card

    // For a body, outside of `catch` blocks.
    static void pause(uint64_t ticks);
    static void pause_ms(uint64_t ms) { pause(ms * board::TICKS_PER_MS); }

  private:
    static void begin(void* self);

    std::function<void()> _body;
    door::context _context{};
    board::Event _resume;
};

}  // namespace tools
