// Critical sections: external and decrementer interrupts are off on the one core. They nest: only the
// outermost one switches interrupts on again. Every kernel structure is changed inside one and nowhere else.
#pragma once
#include "board/door.h"
#include "lib/util/types.h"

namespace mv {

// Returns what kernel_critical_leave wants back: whether interrupts were on.
inline u32 kernel_critical_enter() { return msr_read() & MSR_EE ? system_call(0) : 0; }
inline void kernel_critical_leave(u32 were_on) {
    if (were_on) system_call(1);
}

// The same for a block of code.
class critical_section {
  public:
    critical_section() : _were_on(kernel_critical_enter()) {}
    ~critical_section() { kernel_critical_leave(_were_on); }
    critical_section(const critical_section&) = delete;
    critical_section& operator=(const critical_section&) = delete;

  private:
    u32 _were_on;
};

}  // namespace mv
