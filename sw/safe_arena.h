// Objects that live as long as the system. An arena hands out one slot after the other and takes none back.
#pragma once
#include "lib/util/types.h"
#include "zyk/panic.h"

namespace mv {

class AllocOnlyArena {
  public:
    virtual void* allocate(u32 nbytes) {  // null when no slot is left
        const u64 start = u64(_used) * _slotSize;
        if (start + nbytes > u64(_count) * _slotSize) return nullptr;
        ++_used;
        return _slots + start;
    }

  protected:
    AllocOnlyArena(u8* slots, u32 slotSize, u32 count) : _slots(slots), _slotSize(slotSize), _count(count) {}
    ~AllocOnlyArena() = default;

  private:
    u8* const _slots;
    const u32 _slotSize, _count;
    u32 _used = 0;
};

// T is the largest class that the arena serves.
template <class T, u32 NOBJS>
class SafeAllocOnlyArena final : public AllocOnlyArena {
  public:
    SafeAllocOnlyArena() : AllocOnlyArena(_storage, sizeof(T), NOBJS) {}

    void* allocate(u32 nbytes) override {
        if (nbytes > sizeof(T))
            __assert_func(__FILE__, __LINE__, __func__,
                          "Attempting to allocate an object larger than intended.");
        return AllocOnlyArena::allocate(nbytes);
    }

  private:
    alignas(T) u8 _storage[NOBJS * sizeof(T)];
};

}  // namespace mv
