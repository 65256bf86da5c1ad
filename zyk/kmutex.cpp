#include "zyk/kmutex.h"

#include <utility>

#include "lib/util/number.h"
#include "zyk/critical.h"
#include "zyk/kprintf.h"
#include "zyk/kthread.h"
#include "zyk/lock_order.h"
#include "zyk/panic.h"

namespace mv {

// A waiting thread in a mutex's queue, on its own stack for as long as it waits.
struct mutex_wait : DLLIST_node {
    kthread_t* thread;
    kmutex_t* mutex;
    char reason[64];
};

// ---- The trace

enum { TRACE_LINES = 10, TRACE_WIDTH = 50 };

static struct {
    int mode;
    int next;  // the line to write next, so the oldest
    char lines[TRACE_LINES][TRACE_WIDTH];
} trace;

void mutex_trace_mode(int mode) { trace.mode = mode; }

void mutex_vtrace(const char* f, format_args args) {
    if (!trace.mode) return;
    critical_section guard;
    char* line = trace.lines[trace.next];
    const int used = ksnprintf(line, TRACE_WIDTH, "[%.16s]", kthread_name(kthread_self()));
    kvsnprintf(line + used, TRACE_WIDTH - used, f, args);
    if (trace.mode == 1)
        trace.next = (trace.next + 1) % TRACE_LINES;
    else
        kprintf("%s\n", line);
}

void mutex_trace_dump() {
    for (int i = 0; i < TRACE_LINES; ++i) kprintf("%s\n", trace.lines[(trace.next + i) % TRACE_LINES]);
}

void mutex_describe_waiter(const DLLIST_node* n, char* text, u32 size) {
    const kthread_t* t = static_cast<const mutex_wait*>(n)->thread;
    ksnprintf(text, size, "%d [%.16s]", t->prio, kthread_name(t));
}

// ---- The mutex

void mutex_init(kmutex_t* m) {
    DLLIST_init(&m->waiters);
    m->owner = nullptr;
    m->next_awaited = nullptr;
}

static int more_urgent(const DLLIST_node* node, const DLLIST_node* element) {
    return static_cast<const mutex_wait*>(element)->thread->prio -
           static_cast<const mutex_wait*>(node)->thread->prio;
}

// ---- Lent priorities

static const mutex_wait* first_waiter(const kmutex_t* m) {
    return static_cast<const mutex_wait*>(m->waiters.head.next);
}

static int priority_of(const kthread_t* t) {
    int prio = t->own_prio;
    for (const kmutex_t* m = t->awaited; m; m = m->next_awaited)
        prio = min(prio, first_waiter(m)->thread->prio);
    return prio;
}

// Whoever a thread waits for hears of its new priority, and so on.
void mutex_settle_priority(kthread_t* t) {
    while (t && priority_of(t) != t->prio) {
        kthread_run_at(t, priority_of(t));
        kmutex_t* m = t->mutex ? t->mutex->mutex : nullptr;
        if (!m || m->owner == t) return;  // it was given the mutex, but has not run since
        DLLIST_remove(&m->waiters, t->mutex);
        DLLIST_insert(&m->waiters, t->mutex, more_urgent);
        t = m->owner;
    }
}

static void await(kmutex_t* m) {
    m->next_awaited = m->owner->awaited;
    m->owner->awaited = m;
}

static void no_longer_await(kmutex_t* m) {
    kmutex_t** link = &m->owner->awaited;
    while (*link != m) link = &(*link)->next_awaited;
    *link = m->next_awaited;
}

// ---- Waiting

[[gnu::noinline]] static void wait_for_mutex(kmutex_t* m, kthread_t* self, int verbose) {
    mutex_wait wait;
    wait.thread = self;
    wait.mutex = m;
    if (DLLIST_empty(&m->waiters)) await(m);
    DLLIST_insert(&m->waiters, &wait, more_urgent);
    mutex_settle_priority(m->owner);
    if (verbose)
        kprintf("%s: %p: about to block %.16s for %.16s\n", "kthread_obtain_internal", m, kthread_name(self),
                kthread_name(m->owner));
    ksnprintf(wait.reason, sizeof wait.reason, "on %p for %.16s", m, kthread_name(m->owner));
    self->mutex = &wait;
    kthread_block(self, wait.reason);
    kthread_switch(SWITCH_BLOCKED);
    self->mutex = nullptr;
    self->reason = nullptr;  // the text ends with this frame
}

void kthread_obtain_internal(kmutex_t* m, int verbose) {
    critical_section guard;
    kthread_t* self = kthread_self();
    if (m->owner != self) lock_order_check(m);
    if (!m->owner) {
        m->owner = self;
    } else if (m->owner == self) {
        if (trace.mode) mutex_trace_dump();
        panic("%s: already owns mutex %p", "kthread_obtain_internal", m);
    } else {
        wait_for_mutex(m, self, verbose);
    }
    lock_order_taken(m);
}

bool mutex_try_lock(kmutex_t* m) {
    critical_section guard;
    if (m->owner) return false;
    m->owner = kthread_self();
    lock_order_taken(m);
    return true;
}

// The most urgent waiter owns the mutex now; without one it is free.
static void hand_over(kmutex_t* m) {
    const auto* heir = static_cast<mutex_wait*>(DLLIST_REMHEAD(&m->waiters));
    kthread_t* const giver = m->owner;
    if (heir) no_longer_await(m);
    m->owner = heir ? heir->thread : nullptr;
    if (!heir) return;
    if (!DLLIST_empty(&m->waiters)) await(m);
    kthread_make_ready(heir->thread);
    mutex_settle_priority(giver);
}

void kthread_release_internal(kmutex_t* m, int verbose) {
    critical_section guard;
    kthread_t* self = kthread_self();
    if (m->owner != self) {
        if (trace.mode) mutex_trace_dump();
        panic("%s: doesn't own mutex %p (%p does, not %p)", "kthread_release_internal", m, m->owner, self);
    }
    lock_order_released(m);
    hand_over(m);
    if (!m->owner) return;
    if (verbose)
        kprintf("%s: %p: switching ownership to %.16s from %.16s\n", "kthread_release_internal", m,
                kthread_name(m->owner), kthread_name(self));
    kthread_switch(SWITCH_WAKE);
}

void assert_held([[maybe_unused]] const kmutex_t* m) {
#ifdef LOCK_CHECKS
    if (m->owner != kthread_self()) panic("mutex %p is not held", m);
#endif
}

void mutex_withdraw(kthread_t* t) {
    mutex_wait* wait = std::exchange(t->mutex, nullptr);
    kmutex_t* m = wait->mutex;
    if (m->owner == t) {
        hand_over(m);  // it was given the mutex, but has not run since
    } else {
        DLLIST_remove(&m->waiters, wait);
        if (DLLIST_empty(&m->waiters)) no_longer_await(m);
        mutex_settle_priority(m->owner);
    }
}

}  // namespace mv
