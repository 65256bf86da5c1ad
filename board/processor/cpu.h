// The processor: special registers, exceptions, address translation. Its firmware side is board/door.h.
#pragma once
#include "board/door.h"

namespace board {

// The interrupt controller's line into the core.
void cpu_external_interrupt(bool pending);

// For the one kind of device that finds its work in memory: `look` is called whenever the processor idles.
void cpu_before_idle(void (*look)());

// Computing takes no card time, and a thread loses the processor in door calls only. On the card it can do so
// between any two instructions. Firmware that was built for that (PREEMPTIBLE in CMakeLists.txt) makes up for
// it once `ask` is set, wherever interrupts are on: the ticks that it answers with pass at this branch, while
// interrupts are taken and other threads work. It is asked again after so many branches, and at the first one
// after a system call, for it may mean that a lock was taken or given back; `left` of them were then to come.
struct BranchPause {
    uint64_t ticks;
    uint32_t branches;
    bool (*goes_on)() = nullptr;  // asked after each step; a pause may end before its time
};
void cpu_on_branch(BranchPause (*ask)(uint32_t left));

// Takes an exception with a given frame, as an instruction that fails would: SRR0 and the registers are the
// caller's, and so is the cause in SRR1. Returns when the handler has returned.
void cpu_raise(uint32_t vector, door::exception_frame& frame);

// The bus has changed: which device answers where is looked up anew.
void cpu_forget_windows();

// A host access to an address that nothing stands behind, as the storage exception it is on the card.
void card_catch_wild_accesses();
[[noreturn]] void cpu_wild_access(uint64_t address, uint64_t instruction, uint64_t frame);

}  // namespace board
