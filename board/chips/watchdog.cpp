#include "board/chips/watchdog.h"

#include "board/card.h"
#include "board/processor/clock.h"

namespace board {

class Watchdog : public Device {
  public:
    uint64_t read(uint64_t, unsigned) override { return 0; }
    void write(uint64_t, unsigned, uint64_t) override {
        _last_strobe = clock_now;
        if (!_check.scheduled()) _check.in(PATIENCE);
    }

  private:
    static constexpr uint64_t PATIENCE = 1600 * TICKS_PER_MS;

    // Strobes come by the thousand: the event stays where it is and looks at the last one when it runs.
    void look() {
        if (clock_now >= _last_strobe + PATIENCE) card_end(End::RESET);
        _check.at(_last_strobe + PATIENCE);
    }

    uint64_t _last_strobe = 0;
    Event _check{[this] { look(); }};
};

Device& watchdog() {
    static Watchdog& chip = *new Watchdog;
    return chip;
}

}  // namespace board
