// Counting semaphores. A thread waits on up to 32 of them at once and learns which one woke it; a wait with a
// time limit is procure_until (zyk/clock.h). Never wait in exception context.
#pragma once
#include "zyk/dllist.h"

namespace mv {

struct procure_object {
    s32 count;  // > 0: signals not yet taken; else minus the number of waiters
    DLLIST waiters;
};

void procure_object_init(procure_object* o, int count);  // 0 for an event, 1 for a lock
// Takes one signal of the first object that has one, or waits; returns its index. Null objects are passed
// over. `reason` must outlive the wait: it shows in the thread table of a panic.
int procure(int n, procure_object** objects, const char* reason);
// Gives each object one signal; with `resched` a more urgent thread that woke runs at once.
int procure_signal(int n, procure_object** objects, int resched);

inline void procure_one(procure_object* o, const char* reason = "procure_one") { procure(1, &o, reason); }
inline void procure_signal_one(procure_object* o, int resched = 1) { procure_signal(1, &o, resched); }

// Takes back the wait of a thread that is about to be killed.
struct kthread_t;
void procure_withdraw(kthread_t* t);

}  // namespace mv
