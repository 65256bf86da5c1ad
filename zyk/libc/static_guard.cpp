// Function-local statics, built on first use: a thread that comes to one which another thread is building
// waits. The host's C++ library would take this for a recursion and end the program.
// No critical section here: the virtual card's devices have statics too, and must not call the door.
#include <assert.h>

#include "zyk/clock.h"
#include "zyk/kthread.h"

namespace mv {

struct static_guard {
    u8 built;  // compiled code looks here first
    u8 taken;  // by the one thread that builds the object; it stays so
    u32 builder;
};
static_assert(sizeof(static_guard) == 8);

extern "C" int __cxa_guard_acquire(static_guard* g) {
    const u32 self = to_address(kthread_self());
    while (__atomic_exchange_n(&g->taken, 1, __ATOMIC_ACQUIRE)) {
        if (g->built) return 0;
        assert(g->builder != self);
        sleep_ms(1);
    }
    g->builder = self;
    return 1;
}

extern "C" void __cxa_guard_release(static_guard* g) { __atomic_store_n(&g->built, 1, __ATOMIC_RELEASE); }
extern "C" void __cxa_guard_abort(static_guard* g) { g->taken = 0; }

}  // namespace mv
