// A host segmentation fault becomes the storage exception that the same access is on the card, so that it too
// ends in a panic with the thread table. Sanitizer builds keep the sanitizer's own report.
#include <csignal>

#include "board/context.h"
#include "board/cpu.h"

namespace board {

#if defined(__SANITIZE_ADDRESS__)

void card_catch_wild_accesses() {}

#else

// Takes over where the access failed: on the firmware's stack, or on a spare one when that has run out.
static void on_fault(int, siginfo_t* info, void* context) {
    auto& registers = static_cast<ucontext_t*>(context)->uc_mcontext.gregs;
    const auto address = uint64_t(info->si_addr);
    auto stack = uint64_t(registers[REG_RSP]);
    if (stack >= 0x80000000) {  // the virtual card's own fault
        std::signal(SIGSEGV, SIG_DFL);
        return;
    }
    const bool room = stack_has_room(stack);
    if (room && address == uint64_t(registers[REG_RIP])) {
        // A call to nowhere: only the frame that a function there would begin with leads to the caller.
        stack -= sizeof(greg_t);
        *reinterpret_cast<greg_t*>(stack) = registers[REG_RBP];
        registers[REG_RBP] = greg_t(stack);
    }
    const uint64_t top = room ? stack - 128 : uint64_t(spare_stack + sizeof spare_stack);
    registers[REG_RDI] = greg_t(address);
    registers[REG_RSI] = registers[REG_RIP];
    registers[REG_RDX] = registers[REG_RBP];
    registers[REG_RSP] = greg_t((top & ~uint64_t(15)) - 8);
    registers[REG_RIP] = greg_t(uintptr_t(cpu_wild_access));
}

void card_catch_wild_accesses() {
    static uint8_t signal_stack[0x10000];
    stack_t stack{};
    stack.ss_sp = signal_stack;
    stack.ss_size = sizeof signal_stack;
    sigaltstack(&stack, nullptr);
    struct sigaction action {};
    action.sa_sigaction = on_fault;
    action.sa_flags = SA_SIGINFO | SA_ONSTACK | SA_NODEFER;
    sigaction(SIGSEGV, &action, nullptr);
}

#endif

}  // namespace board
