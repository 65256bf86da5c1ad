#include "zyk/kthread.h"

#include <cstring>

#include "bsp/board_support.h"
#include "zyk/clock.h"
#include "zyk/critical.h"
#include "zyk/interrupts/extintr_pic.h"
#include "zyk/kmutex.h"
#include "zyk/kprintf.h"
#include "zyk/memory/pmem.h"
#include "zyk/panic.h"
#include "zyk/procure.h"
#include "zyk/timebase.h"

namespace mv {

enum { PRIORITIES = 32, LEAST_URGENT = PRIORITIES - 1 };
constexpr u32 DEFAULT_STACK = 0x20000;
constexpr u32 START_MSR = MSR_EE | MSR_ME | MSR_IR | MSR_DR | MSR_RI;  // 0x9032

kthread_t* all_threads_head;
kthread_t* all_threads_tail;

static kthread_t* current;
static u32 last_id;
static DLLIST run_queues[PRIORITIES];
static DLLIST join_queue;
alignas(16) static u8 idle_stack[0x10000];

// What a fresh thread finds at the top of its stack.
struct start_frame {
    void* arg;
    u32 msr;
    kthread_entry entry;
};

static kthread_t* thread_of(DLLIST_node* n) { return reinterpret_cast<kthread_t*>(n); }
static_assert(offsetof(kthread_t, node) == 0);

void runq_init() {
    for (DLLIST& queue : run_queues) DLLIST_init(&queue);
    DLLIST_init(&join_queue);
}

kthread_t* kthread_self() { return current; }

// ---- Setting up

static void active_list_append(kthread_t* t) {
    critical_section guard;
    t->prev = all_threads_tail;
    t->next = nullptr;
    (all_threads_tail ? all_threads_tail->next : all_threads_head) = t;
    all_threads_tail = t;
}

static void active_list_remove(kthread_t* t) {
    critical_section_check("active_list_remove");
    (t->prev ? t->prev->next : all_threads_head) = t->next;
    (t->next ? t->next->prev : all_threads_tail) = t->prev;
    t->prev = t->next = nullptr;
}

void kthread_rename(kthread_t* t, const char* name) { std::strncpy(t->name, name, sizeof t->name); }

void kthread_allocate(kthread_t* t, const char* name, u32 stack_size) {
    t->id = ++last_id;
    kthread_rename(t, name);
    t->stack_size = stack_size;
    t->stack = pmem_alloc(stack_bytes(stack_size), 4096);
    stack_guard(t->stack);
    t->reason = nullptr;
    t->joining = nullptr;
    t->procure = nullptr;
    t->mutex = nullptr;
    t->awaited = nullptr;
    t->run_ticks = 0;
    t->exit_value = 0;
    t->state = KTHREAD_ALLOCATED;
    active_list_append(t);
}

static void start_thread(void* top) {
    const start_frame* start = static_cast<start_frame*>(top);
    msr_write(start->msr);
    kthread_exit(start->entry(start->arg));
}

static void make_runnable(kthread_t* t, int prio, kthread_entry entry, void* arg) {
    const u32 size = stack_bytes(t->stack_size);
    const u32 top = t->stack + size - sizeof(start_frame);
    context_make(&t->saved, t->stack, size, top, start_thread, to_pointer(top));
    *to_pointer<start_frame>(top) = {arg, START_MSR, entry};
    t->exit_value = 0;
    t->prio = t->own_prio = prio;
    kthread_make_ready(t);
}

int kthread_restart(kthread_t* t, int prio, kthread_entry entry, void* arg) {
    critical_section guard;
    make_runnable(t, prio, entry, arg);
    kthread_switch(SWITCH_WAKE);
    return 0;
}

int kthread_create_stack(kthread_t* t, const char* name, int prio, kthread_entry entry, void* arg,
                         u32 stack_size) {
    kthread_allocate(t, name, stack_size);
    return kthread_restart(t, prio, entry, arg);
}

int kthread_create(kthread_t* t, const char* name, int prio, kthread_entry entry, void* arg) {
    return kthread_create_stack(t, name, prio, entry, arg, DEFAULT_STACK);
}

int kthread_create_init(kthread_t* t, const char* name, int prio, kthread_entry entry, void* arg,
                        u32 stack_size) {
    kthread_allocate(t, name, stack_size);
    critical_section guard;
    make_runnable(t, prio, entry, arg);
    return 0;
}

int kthread_create_early(kthread_t* t, const char* name, int prio, kthread_entry entry, void* arg) {
    return kthread_create_init(t, name, prio, entry, arg, DEFAULT_STACK);
}

// ---- The scheduler

void kthread_stack_check() {
    const u32 sp = stack_pointer();
    if (current && sp < current->stack) panic("stack underflow, %p < %p", sp, current->stack);
}

static void account_run_time(u64 now) {
    if (current && current->switched_in < now) current->run_ticks += now - current->switched_in;
}

static kthread_t* take_ready(int limit) {
    for (int prio = 0; prio < limit; ++prio)
        if (!DLLIST_empty(&run_queues[prio])) return thread_of(DLLIST_REMHEAD(&run_queues[prio]));
    return nullptr;
}

static kthread_t* kthread_pick_next(int reason) {
    kthread_stack_check();
    bsp_watchdog_strobe();
    int limit = PRIORITIES;
    if (current && reason == SWITCH_TICK) limit = current->prio + 1;
    if (current && reason == SWITCH_WAKE) limit = current->prio;

    kthread_t* next = take_ready(limit);
    const bool runs_on = current && current->state == KTHREAD_READY;
    if (!next && runs_on && reason != SWITCH_BLOCKED) return current;

    const u64 now = tb_now();
    account_run_time(now);
    if (!next) {
        set_task_priority(LEAST_URGENT);
        return nullptr;
    }
    if (runs_on) DLLIST_append(&run_queues[current->prio], &current->node);
    next->switched_in = now;
    set_task_priority(next->prio);
    return next;
}

static void idle(void*) {
    spr_write(SPR_HID0, spr_read(SPR_HID0) | HID0_NAP);
    msr_write(msr_read() | MSR_EE | MSR_POW);
    for (;;) cpu_nap();
}

void kthread_switch(int reason) {
    kthread_t* next = kthread_pick_next(reason);
    if (next == current) return;
    reservation_cancel();
    msr_write(msr_read() & ~(MSR_FP | MSR_VEC));  // the next use of a unit traps, see lazy_units.cpp
    current = next;
    if (next) {
        context_switch(&next->saved);
        return;
    }
    static context idle_context;
    const u32 low = to_address(idle_stack);
    context_make(&idle_context, low, sizeof idle_stack, low + sizeof idle_stack, idle, nullptr);
    context_switch(&idle_context);
}

void kthread_block(kthread_t* t, const char* reason) {
    t->reason = reason;
    t->state = KTHREAD_BLOCKED;
}

void kthread_block_silent(kthread_t* t) { t->state = KTHREAD_BLOCKED; }

void kthread_make_ready(kthread_t* t) {
    t->state = KTHREAD_READY;
    DLLIST_append(&run_queues[t->prio], &t->node);
}

void kthread_yield() {
    critical_section guard;
    kthread_switch(SWITCH_TICK);
}

void kthread_run_at(kthread_t* t, int prio) {
    const bool queued = t->state == KTHREAD_READY && t != current;
    if (queued) DLLIST_remove(&run_queues[t->prio], &t->node);
    t->prio = prio;
    if (queued) DLLIST_append(&run_queues[prio], &t->node);
    if (t == current) set_task_priority(prio);
}

static int change_priority(int p) {
    critical_section guard;
    const int old = current->own_prio;
    current->own_prio = p;
    mutex_settle_priority(current);
    return old;
}
int kthread_lower_priority(int p) { return p > current->own_prio ? change_priority(p) : current->own_prio; }
int kthread_raise_priority(int p) { return p < current->own_prio ? change_priority(p) : current->own_prio; }

// ---- The end of a thread

static void wake_joiners(const kthread_t* t) {
    for (DLLIST_node* n = join_queue.head.next; n != &join_queue.tail;) {
        kthread_t* waiter = thread_of(n);
        n = n->next;
        if (waiter->joining != t) continue;
        DLLIST_remove(&join_queue, &waiter->node);
        waiter->joining = nullptr;
        kthread_make_ready(waiter);
    }
}

void kthread_exit(u32 value) {
    kernel_critical_enter();
    current->state = KTHREAD_EXITED;
    current->exit_value = value;
    wake_joiners(current);
    kthread_switch(SWITCH_BLOCKED);
    panic("kthread_exit");
}

int kthread_join(kthread_t* t) {
    critical_section guard;
    if (t->state == KTHREAD_EXITED || t->state == KTHREAD_KILLED) return 0;
    DLLIST_append(&join_queue, &current->node);
    current->joining = t;
    kthread_block_silent(current);
    kthread_switch(SWITCH_BLOCKED);
    return 0;
}

// A thread that can't run any more leaves every queue it stands in, and what it was woken with to others.
static void leave_queues(kthread_t* t, u32 state) {
    if (state == KTHREAD_READY) DLLIST_remove(&run_queues[t->prio], &t->node);
    if (t->joining) DLLIST_remove(&join_queue, &t->node);
    if (t->procure) procure_withdraw(t);
    if (t->mutex) mutex_withdraw(t);
}

int kthread_kill(kthread_t* t) {
    critical_section guard;
    if (!t->stack) return 0;  // killed before
    const u32 state = t->state;
    t->state = KTHREAD_KILLED;
    t->exit_value = to_address(current);
    if (t == current) {
        wake_joiners(t);
        kthread_switch(SWITCH_BLOCKED);
    }
    leave_queues(t, state);
    wake_joiners(t);
    const u32 size = stack_bytes(t->stack_size);
    timeouts_withdraw(t->stack, size);
    stack_release(t->stack, size);
    pmem_free(t->stack, size);
    t->stack = t->stack_size = 0;
    active_list_remove(t);
    kthread_switch(SWITCH_WAKE);
    return 0;
}

void kthread_dump_runq() {
    for (int prio = 0; prio < PRIORITIES; ++prio)
        if (!DLLIST_empty(&run_queues[prio])) kprintf("runq[%d]:\n", prio);
    kprintf("joinq:\n");
}

}  // namespace mv
