// What the host's processor refuses becomes the exception that it is on the card, so that it too ends in a
// panic with the thread table.
#include <csignal>

#include "board/processor/context.h"
#include "board/processor/cpu.h"
#include "board/processor/cpu_state.h"

namespace board {

using namespace door;

static exception_frame frame_of(uint64_t instruction, uint64_t frame_pointer) {
    exception_frame frame{};
    frame.back_chain = uint32_t(frame_pointer);
    frame.srr0 = uint32_t(instruction);
    return frame;
}

void cpu_wild_access(uint64_t address, uint64_t instruction, uint64_t frame_pointer) {
    exception_frame frame = frame_of(instruction, frame_pointer);
    const bool windows = address >= 0x80000000 && address >> 32 == 0;
    for (uint32_t cause = windows ? DSISR_NO_TRANSLATION : DSISR_PROTECTION;; cause = DSISR_PROTECTION) {
        if (address != instruction) {
            cpu_storage_exception(uint32_t(address), cause, frame);
        } else {  // a jump to nowhere
            frame.srr1 = cause;
            cpu_raise(0x400, frame);
        }
    }
}

// A division by zero, or what the compiler puts where it sees a null pointer used.
[[noreturn]] static void refused_instruction(uint64_t, uint64_t instruction, uint64_t frame_pointer) {
    exception_frame frame = frame_of(instruction, frame_pointer);
    for (;;) cpu_raise(0x700, frame);
}

// Takes over where the program failed: on the firmware's stack, or on a spare one when that has run out.
static void on_fault(int signal, siginfo_t* info, void* context) {
    auto& registers = static_cast<ucontext_t*>(context)->uc_mcontext.gregs;
    const auto address = uint64_t(info->si_addr);
    auto stack = uint64_t(registers[REG_RSP]);
    if (stack >= 0x80000000) {  // the virtual card's own fault
        std::signal(signal, SIG_DFL);
        return;
    }
    const bool room = stack_has_room(stack);
    if (room && signal == SIGSEGV && address == uint64_t(registers[REG_RIP])) {
        // A call to nowhere: only the frame that a function there would begin with leads to the caller.
        stack -= sizeof(greg_t);
        *reinterpret_cast<greg_t*>(stack) = registers[REG_RBP];
        registers[REG_RBP] = greg_t(stack);
    }
    const uint64_t top = room ? stack - 128 : uint64_t(spare_stack + sizeof spare_stack);
    auto* return_address = reinterpret_cast<greg_t*>(top & ~uint64_t(15)) - 1;
    *return_address = registers[REG_RIP];  // a traceback shows the failure as the call that led here
    registers[REG_RDI] = greg_t(address);
    registers[REG_RSI] = registers[REG_RIP];
    registers[REG_RDX] = registers[REG_RBP];
    registers[REG_RSP] = greg_t(return_address);
    registers[REG_RIP] = greg_t(uintptr_t(signal == SIGSEGV ? cpu_wild_access : refused_instruction));
}

void card_catch_wild_accesses() {
    struct sigaction action {};
    sigaction(SIGSEGV, nullptr, &action);
    if (action.sa_handler != SIG_DFL) return;  // a sanitizer has a report of its own

    static uint8_t signal_stack[0x10000];
    stack_t stack{};
    stack.ss_sp = signal_stack;
    stack.ss_size = sizeof signal_stack;
    sigaltstack(&stack, nullptr);
    action = {};
    action.sa_sigaction = on_fault;
    action.sa_flags = SA_SIGINFO | SA_ONSTACK | SA_NODEFER;
    for (const int refused : {SIGSEGV, SIGILL, SIGFPE}) sigaction(refused, &action, nullptr);
}

}  // namespace board
