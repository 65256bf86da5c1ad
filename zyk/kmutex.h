// Kernel mutexes: not recursive, handed over to the most urgent waiter. Locking one twice or releasing
// somebody else's panics. An owner runs at the priority of the most urgent thread that waits for it, or else
// whoever is between the two would keep both from going on.
#pragma once
#include "lib/util/format.h"
#include "zyk/dllist.h"

namespace mv {

struct kthread_t;

struct kmutex_t {
    DLLIST waiters;
    kthread_t* owner;
    kmutex_t* next_awaited;  // of the same owner
};

void mutex_init(kmutex_t* m);
struct ready_mutex : kmutex_t {  // needs no mutex_init
    ready_mutex() { mutex_init(this); }
};
void kthread_obtain_internal(kmutex_t* m, int verbose);
void kthread_release_internal(kmutex_t* m, int verbose);
inline void mutex_lock(kmutex_t* m) { kthread_obtain_internal(m, 0); }
bool mutex_try_lock(kmutex_t* m);  // false: somebody has it
inline void mutex_unlock(kmutex_t* m) { kthread_release_internal(m, 0); }
// The first line of a function whose caller has to hold the mutex. Only the firmware of tests and soaks
// looks.
void assert_held(const kmutex_t* m);

class mutex_guard {
  public:
    explicit mutex_guard(kmutex_t* m) : _mutex(m) { mutex_lock(m); }
    ~mutex_guard() { mutex_unlock(_mutex); }
    mutex_guard(const mutex_guard&) = delete;
    mutex_guard& operator=(const mutex_guard&) = delete;

  private:
    kmutex_t* _mutex;
};

// The same with a line on the console for every wait and hand-over.
inline void mutex_lock_verbose(kmutex_t* m) { kthread_obtain_internal(m, 1); }
inline void mutex_unlock_verbose(kmutex_t* m) { kthread_release_internal(m, 1); }

// A trace of ten lines, off by default: mode 1 records, higher modes print at once.
void mutex_trace_mode(int mode);
void mutex_vtrace(const char* f, format_args args);
template <class... A>
void mutex_trace(format_text<A...> f, A... a) {
    FORMAT_FORWARD(mutex_vtrace);
}
void mutex_trace_dump();
void mutex_describe_waiter(const DLLIST_node* n, char* text, u32 size);  // for DLLIST_dump

// Takes back the wait of a thread that is about to be killed.
void mutex_withdraw(kthread_t* t);

// After a change of a thread's own priority, or of those that wait for it; in a critical section.
void mutex_settle_priority(kthread_t* t);

}  // namespace mv
