// The processor: special registers, exceptions, address translation. Its firmware side is board/door.h.
#pragma once
#include "board/door.h"

namespace board {

// The interrupt controller's line into the core.
void cpu_external_interrupt(bool pending);

// For the one kind of device that finds its work in memory: `look` is called whenever the processor idles.
void cpu_before_idle(void (*look)());

// Computing takes no card time. `delay` makes up for that: it is asked whenever interrupts are switched on,
// and answers with the ticks that pass there.
void cpu_on_interrupts_on(uint64_t (*delay)());

// Takes an exception with a given frame, as an instruction that fails would: SRR0 and the registers are the
// caller's, and so is the cause in SRR1. Returns when the handler has returned.
void cpu_raise(uint32_t vector, door::exception_frame& frame);

// The bus has changed: which device answers where is looked up anew.
void cpu_forget_windows();

// A host access to an address that nothing stands behind, as the storage exception it is on the card.
void card_catch_wild_accesses();
[[noreturn]] void cpu_wild_access(uint64_t address, uint64_t instruction, uint64_t frame);

}  // namespace board
