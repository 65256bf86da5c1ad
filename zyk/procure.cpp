#include "zyk/procure.h"

#include <assert.h>

#include "zyk/critical.h"
#include "zyk/kthread.h"

namespace mv {

enum { MAX_OBJECTS = 32 };

// One waiting thread in the queue of one object.
struct procure_entry : DLLIST_node {
    procure_wait* wait;  // null: this object is not waited for
};

// A wait, on the stack of the waiting thread for as long as it lasts.
struct procure_wait {
    kthread_t* thread;
    int n;  // objects; in the end the index of the one that woke the thread
    procure_object** objects;
    procure_object* taken;  // the one that woke the thread; null while it waits
    procure_entry entries[MAX_OBJECTS];
};

static void enqueue(procure_wait* wait) {
    for (int i = 0; i < wait->n; ++i) {
        procure_object* o = wait->objects[i];
        wait->entries[i].wait = o ? wait : nullptr;
        if (!o) continue;
        --o->count;
        DLLIST_append(&o->waiters, &wait->entries[i]);
    }
}

// Ends a wait for all its objects; `taken` has left its queue already.
static void withdraw(procure_wait* wait, const procure_entry* taken) {
    for (int i = 0; i < wait->n; ++i) {
        procure_entry* e = &wait->entries[i];
        if (!e->wait) continue;
        if (e != taken) DLLIST_remove(&wait->objects[i]->waiters, e);
        ++wait->objects[i]->count;
    }
}

void procure_object_init(procure_object* o, int count) {
    o->count = count;
    DLLIST_init(&o->waiters);
}

// Apart from procure, so that a signal that is there is taken without a large frame.
[[gnu::noinline]] static int wait_for_signal(int n, procure_object** objects, const char* reason) {
    procure_wait wait;
    wait.thread = kthread_self();
    wait.n = n;
    wait.objects = objects;
    wait.taken = nullptr;
    enqueue(&wait);
    wait.thread->procure = &wait;
    kthread_block(wait.thread, reason);
    kthread_switch(SWITCH_BLOCKED);
    wait.thread->procure = nullptr;
    return wait.n;
}

int procure(int n, procure_object** objects, const char* reason) {
    assert(n >= 1 && n <= MAX_OBJECTS);
    critical_section guard;
    for (int i = 0; i < n; ++i) {
        if (!objects[i] || objects[i]->count <= 0) continue;
        --objects[i]->count;
        return i;
    }
    return wait_for_signal(n, objects, reason);
}

static void signal(procure_object* o) {
    if (o->count > 0 || DLLIST_empty(&o->waiters)) {
        ++o->count;
        return;
    }
    auto* oldest = static_cast<procure_entry*>(DLLIST_REMHEAD(&o->waiters));
    procure_wait* wait = oldest->wait;
    withdraw(wait, oldest);
    wait->n = int(oldest - wait->entries);
    wait->taken = o;
    kthread_make_ready(wait->thread);
}

int procure_signal(int n, procure_object** objects, int resched) {
    critical_section guard;
    for (int i = 0; i < n; ++i)
        if (objects[i]) signal(objects[i]);
    if (resched) kthread_switch(SWITCH_WAKE);
    return 0;
}

void procure_withdraw(kthread_t* t) {
    if (t->procure->taken)
        signal(t->procure->taken);  // woken, but it has not run since: the signal is the next waiter's
    else
        withdraw(t->procure, nullptr);
    t->procure = nullptr;
}

}  // namespace mv
