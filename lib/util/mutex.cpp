#include "lib/util/mutex.h"

#include <assert.h>

#include "zyk/clock.h"
#include "zyk/kthread.h"

namespace mv {

int MutexBase::acquireTimed(u32) {
    acquire();
    return 1;
}

int KernelMutex::acquire() {
    mutex_lock(&_mutex);
    return 0;
}

void KernelMutex::release() { mutex_unlock(&_mutex); }

int SemaphoreMutex::acquire() {
    procure_one(&_object, "procure");
    return 0;
}

int SemaphoreMutex::acquireTimed(u32 seconds) {
    timeout_t limit;
    timeout_in_s(&limit, seconds);
    return procure_until(&_object, &limit, "p1: zyk timeout mutex");
}

void SemaphoreMutex::release() { procure_signal_one(&_object); }

void ZYKRecursiveMutex::reset() {
    mutex_init(&_mutex);
    _depth = 0;
}

int ZYKRecursiveMutex::acquire() {
    if (!_mutex.owner || _mutex.owner != kthread_self()) mutex_lock(&_mutex);
    ++_depth;
    return 0;
}

void ZYKRecursiveMutex::release() {
    assert_in("virtual void ZYKRecursiveMutex::release()", kthread_self() == _mutex.owner);
    if (--_depth == 0) mutex_unlock(&_mutex);
}

}  // namespace mv
