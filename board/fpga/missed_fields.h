// For judges of the firmware: interrupts that come too early for the processor, which has not acknowledged the
// unit's last one.
#pragma once

namespace board {

// Outputs interrupt together, as number 0. `missed` counts from the last interrupt that came in time.
enum class FieldUnit { INPUT, OUTPUTS };
extern void (*on_missed_field)(FieldUnit unit, unsigned number, unsigned missed);

class MissedFields {
  public:
    void interrupt(FieldUnit unit, unsigned number, bool still_pending) {
        _missed = still_pending ? _missed + 1 : 0;
        if (_missed && on_missed_field) on_missed_field(unit, number, _missed);
    }

  private:
    unsigned _missed = 0;
};

}  // namespace board
