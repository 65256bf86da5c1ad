// The base of objects that reach a part of the hardware through registers of its own. One whose callers don't
// take turns overrides lock and unlock, which its register sequences call.
#pragma once
#include "board/door.h"
#include "lib/util/lock_scope.h"
#include "lib/util/types.h"

namespace mv {

class HWAccessControl {
  public:
    virtual void lock() {}
    virtual void unlock() {}
    virtual void busyWait() { cpu_relax(); }
    [[noreturn]] virtual void fatal(const char* file, u32 line);
    virtual void spare() {}

  protected:
    ~HWAccessControl() = default;
};
using HWAccessGuard = LockScope<&HWAccessControl::lock, &HWAccessControl::unlock, HWAccessControl*>;

}  // namespace mv
