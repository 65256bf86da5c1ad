// Locks as objects, for code that is given its lock. Each is held by one thread at a time; only the recursive
// one may be taken again by its holder.
#pragma once
#include "lib/util/lock_scope.h"
#include "zyk/kmutex.h"
#include "zyk/procure.h"

namespace mv {

class MutexBase {
  public:
    virtual int acquire() = 0;  // returns 0
    // 1: acquired, 0: time is up. Only SemaphoreMutex has a limit, the others wait as long as it takes.
    virtual int acquireTimed(u32 seconds);
    virtual void release() = 0;

  protected:
    ~MutexBase() = default;
};

using MutexBaseGuard = LockScope<&MutexBase::acquire, &MutexBase::release, MutexBase*>;

class KernelMutex final : public MutexBase {
  public:
    int acquire() override;
    void release() override;

  private:
    ready_mutex _mutex;
};

class SemaphoreMutex final : public MutexBase {
  public:
    SemaphoreMutex() { procure_object_init(&_object, 1); }
    int acquire() override;
    int acquireTimed(u32 seconds) override;
    void release() override;  // by any thread

  private:
    procure_object _object;
};

class ZYKRecursiveMutex final : public MutexBase {
  public:
    ZYKRecursiveMutex() { reset(); }
    void reset();
    int acquire() override;
    void release() override;

  private:
    kmutex_t _mutex;
    u32 _depth;
};

// The same as plain functions.
inline void os_mutex_init(kmutex_t* m) { mutex_init(m); }
inline void os_mutex_lock(kmutex_t* m) { mutex_lock(m); }
inline void os_mutex_unlock(kmutex_t* m) { mutex_unlock(m); }

}  // namespace mv
