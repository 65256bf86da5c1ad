#include "zyk/panic.h"

#include "board/door.h"
#include "bsp/board_support.h"
#include "bsp/serial/console.h"
#include "zyk/critical.h"
#include "zyk/kprintf.h"
#include "zyk/kthread.h"
#include "zyk/program.h"
#include "zyk/timebase.h"

namespace mv {

constexpr u32 DRAIN_ROUNDS = 10'000'000;  // for the console to send what it holds

void kputs_raw(const char* s) {
    while (*s) console_putc(*s++);
}

static char state_letter(u32 state) { return state <= KTHREAD_ALLOCATED ? "RBXDA"[state] : '?'; }

static const char* wait_reason(const kthread_t* t) {
    if (t->state != KTHREAD_BLOCKED) return "";
    return t->reason ? t->reason : "-";
}

static void thread_table() {
    kprintf("ID NAME             S REASON               PR STACK    STSIZE\n");
    for (const kthread_t* t = all_threads_head; t; t = t->next)
        kprintf("%2u %-16.16s %c %-20.20s %2u %08x %08x\n", t->id, t->name, state_letter(t->state),
                wait_reason(t), t->prio, t->stack, t->stack_size);
}

void stack_traceback(u32 frame) {
    critical_section guard;
    kprintf("STACK TRACEBACK:\n");
    for (stack_frame f{0, frame, 0}; frame_next(&f);)
        kprintf("fp@%08x bc=%08x lrsave=%08x\n", f.address, f.back_chain, f.return_address);
}

void vpanic(const char* f, format_args args) {
    kernel_critical_enter();  // for good: no thread runs after this
    console_end_waiting();
    const kthread_t* self = kthread_self();
    kputs_raw("panic");
    if (self) kprintf("[%.16s]", self->name);
    kputs_raw(": ");
    vkprintf(f, args);
    kputs_raw("\n");
    delay_iterations(DRAIN_ROUNDS);
    static bool table_begun;  // damaged threads lead back here: they are not shown again
    if (self && !table_begun) {
        table_begun = true;
        thread_table();
    }
    call_with_frame(stack_traceback);
    kprintf("END OF LINE\n");
    delay_iterations(DRAIN_ROUNDS);
    if (this_program.after_panic) this_program.after_panic();
    board_reset();
    for (;;) {  // an upgrade needs the card alive
        bsp_watchdog_strobe();
        cpu_relax();
    }
}

void abort() {
    if (this_program.after_assertion) this_program.after_assertion();
    panic("abort");
}

void __assert_func(const char* file, int line, const char* function, const char* expression) {
    console_hook_nop();
    kprintf("assertion \"%s\" failed: file \"%s\" line %d function \"%s\"\n", expression, file, line,
            function);
    abort();
}

void __assert(const char* file, int line, const char* expression) {
    console_hook_nop();
    kprintf("assertion \"%s\" failed: file \"%s\" line %d\n", expression, file, line);
    abort();
}

}  // namespace mv
