// Execution contexts: the switch, and what AddressSanitizer must hear of it.
#include "board/processor/context.h"

#include <sys/mman.h>

#include <cstring>

#if defined(__SANITIZE_ADDRESS__)
#include <sanitizer/asan_interface.h>
#include <sanitizer/common_interface_defs.h>
constexpr bool SANITIZED = true;
#else
constexpr bool SANITIZED = false;
static void __sanitizer_start_switch_fiber(void**, const void*, size_t) {}
static void __sanitizer_finish_switch_fiber(void*, const void**, size_t*) {}
static void __asan_unpoison_memory_region(const void*, size_t) {}
#endif

extern "C" void context_swap(uintptr_t* save, uintptr_t resume);
extern "C" void context_enter();
extern "C" void context_begin(void (*start)(void*), void* argument);

// context_swap pushes the six callee-saved registers on the old stack and saves its stack pointer,
// then pops the same six from the new stack and returns to the address lying above them.
// context_enter is where a new context's first return leads: r12 holds the start function and r13
// its argument. The start function must not return, for ud2 traps if it does.
asm(R"(
    .text
    .type context_swap, @function
context_swap:
    push %rbp
    push %rbx
    push %r12
    push %r13
    push %r14
    push %r15
    mov %rsp, (%rdi)
    mov %rsi, %rsp
    pop %r15
    pop %r14
    pop %r13
    pop %r12
    pop %rbx
    pop %rbp
    ret
    .size context_swap, . - context_swap
    .type context_enter, @function
context_enter:
    mov %r12, %rdi
    mov %r13, %rsi
    call context_begin
    ud2
    .size context_enter, . - context_enter
)");

namespace board {

door::context host_context;
uint8_t spare_stack[0x10000];

}  // namespace board

namespace door {

constexpr uint32_t PAGE = 4096;

static context* running = &board::host_context;

// A context runs again: the sanitizer learns which stack
// it is on. The host's own stack is only known from here.
static void arrived(void* fake_stack) {
    const void* left_low = nullptr;
    size_t left_size = 0;
    __sanitizer_finish_switch_fiber(fake_stack, &left_low, &left_size);
    // Size 0 means not known yet. The first switch leaves the host's stack, so the first report
    // describes that one; without the sanitizer the size stays 0.
    if (!board::host_context.stack_size) {
        board::host_context.stack_low = reinterpret_cast<uintptr_t>(left_low);
        board::host_context.stack_size = uint32_t(left_size);
    }
}

extern "C" void context_begin(void (*start)(void*), void* argument) {
    arrived(nullptr);
    start(argument);
}

void context_switch(context* resume) {
    context* const left = running;
    void* fake_stack = nullptr;
    // Set before the swap, because what follows context_swap runs only when something switches
    // back to `left`.
    running = resume;
    __sanitizer_start_switch_fiber(&fake_stack, reinterpret_cast<void*>(resume->stack_low),
                                   resume->stack_size);
    context_swap(&left->stack_pointer, resume->stack_pointer);
    arrived(fake_stack);
}

void context_make(context* c, uint32_t stack_low, uint32_t stack_size, uint32_t top, void (*start)(void*),
                  void* argument) {
    // The frames that an earlier use of the stack ended in left their marks.
    const uintptr_t end = uintptr_t(stack_low) + stack_size;
    if (c->stack_pointer >= stack_low && c->stack_pointer < end)
        __asan_unpoison_memory_region(reinterpret_cast<void*>(c->stack_pointer), end - c->stack_pointer);
    struct {
        uintptr_t r15, r14, r13, r12, rbx, rbp, return_address, end_of_chain[2];
    } frame{0, 0, uintptr_t(argument), uintptr_t(start), 0, 0, uintptr_t(context_enter), {0, 0}};
    c->stack_low = stack_low;
    c->stack_size = stack_size;
    // context_enter must find the stack aligned to 16 once the return address is gone.
    c->stack_pointer = (top & ~15u) - sizeof frame;
    // With top 0x20001008 the frame starts at 0x20001000 - 72 = 0x20000FB8. Six pops and the
    // return take 56 bytes, which leaves 0x20000FF0, a multiple of 16.
    static_assert(sizeof frame == 72);
    std::memcpy(reinterpret_cast<void*>(c->stack_pointer), &frame, sizeof frame);
}

// For 4096 bytes asked this gives 12288, or 20480 with the sanitizer; the extra page is the one
// that stack_guard closes.
uint32_t stack_bytes(uint32_t asked) { return asked * (SANITIZED ? 4 : 2) + PAGE; }

void stack_guard(uint32_t stack_low) { mprotect(to_pointer(stack_low), PAGE, PROT_NONE); }

void stack_release(uint32_t stack_low, uint32_t size) {
    mprotect(to_pointer(stack_low), PAGE, PROT_READ | PROT_WRITE);
    __asan_unpoison_memory_region(to_pointer(stack_low), size);
}

uint32_t stack_pointer() { return uint32_t(uintptr_t(__builtin_frame_address(0))); }

// Needs a frame of its own, as the first word there is the caller's saved frame pointer; inlined,
// it would read one level too far.
[[gnu::noinline]] void call_with_frame(void (*function)(uint32_t frame)) {
    const auto own = static_cast<const uintptr_t*>(__builtin_frame_address(0));
    function(uint32_t(own[0]));  // where this frame's chain leads: the caller's
}

static bool on_stack(uintptr_t low, uintptr_t size, uintptr_t frame) {
    return frame >= low + PAGE && frame + 2 * sizeof frame <= low + size;  // the lowest page may be guarded
}

// The next frame must lie higher than this one, which ends the walk on a looping chain, and must
// be aligned and within a known stack before its two words are read. On false `*frame` is
// unchanged.
[[gnu::no_sanitize("address", "undefined")]] bool frame_next(stack_frame* frame) {
    const uintptr_t next = frame->back_chain;
    if (next <= frame->address || next % sizeof next) return false;
    if (!on_stack(running->stack_low, running->stack_size, next) &&
        !on_stack(uintptr_t(board::spare_stack), sizeof board::spare_stack, next))
        return false;
    const auto words = reinterpret_cast<const uintptr_t*>(next);
    *frame = {uint32_t(next), uint32_t(words[0]), uint32_t(words[1])};
    return true;
}

}  // namespace door

static door::context visitor;  // the firmware's own record of the running context stays as it is

// The switch saves the interrupted stack pointer in `visitor`, where context_leave finds it. There
// is one such record, so a visit must end before the next begins.
void board::context_visit(door::context* guest) {
    door::context* const interrupted = door::running;
    visitor = *interrupted;
    door::running = &visitor;
    door::context_switch(guest);
    door::running = interrupted;
}

void board::context_leave() { door::context_switch(&visitor); }

bool board::stack_has_room(uintptr_t pointer) {
    // on_stack adds a page, so the pointer must be at least 0x5000 bytes above the stack's low
    // end.
    constexpr uintptr_t REPORT = 0x4000;
    return door::on_stack(door::running->stack_low + REPORT, door::running->stack_size - REPORT, pointer);
}
