// For judges of the firmware: interrupts that come too early for the processor, which has not acknowledged
// the unit's last one.
#pragma once
#include "board/processor/clock.h"

namespace board {

// Outputs interrupt together, as number 0. So many have come since one that still waits, for so long.
enum class FieldUnit { INPUT, OUTPUTS };
extern void (*on_missed_field)(FieldUnit unit, unsigned number, unsigned missed, uint64_t ticks);

class MissedFields {
  public:
    void interrupt(FieldUnit unit, unsigned number, bool still_pending) {
        if (!still_pending) {
            _missed = 0;
            _since = clock_now;
        } else if (++_missed && on_missed_field) {
            on_missed_field(unit, number, _missed, clock_now - _since);
        }
    }

  private:
    unsigned _missed = 0;
    uint64_t _since = 0;
};

}  // namespace board
