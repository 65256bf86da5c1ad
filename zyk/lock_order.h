// Which mutexes are taken while others are held. Builds for tests note each such order, and panic when a
// thread waits for two of them in the reverse one: whether it deadlocks is then only a matter of time. Those
// in page memory are left out, since its addresses are used again and again.
#pragma once

namespace mv {

struct kmutex_t;

#ifdef LOCK_CHECKS
void lock_order_check(const kmutex_t* wanted);  // before a thread waits; a mere try can't deadlock
void lock_order_taken(const kmutex_t* m);
void lock_order_released(const kmutex_t* m);
#else
inline void lock_order_check(const kmutex_t*) {}
inline void lock_order_taken(const kmutex_t*) {}
inline void lock_order_released(const kmutex_t*) {}
#endif

}  // namespace mv
