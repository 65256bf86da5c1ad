// The processor: special registers, exceptions, address translation, contexts. Its firmware side is board/door.h.
#pragma once
#include "board/door.h"

namespace board {

// The interrupt controller's line into the core.
void cpu_external_interrupt(bool pending);

// Takes an exception with a given frame, as an instruction that fails would: SRR0 and the registers are the
// caller's. Returns when the handler has returned.
void cpu_raise(uint32_t vector, door::exception_frame& frame);

}  // namespace board
