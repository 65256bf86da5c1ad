// The base of a family of classes whose objects come from one allocate-only arena. `new` gives null while no
// arena is installed and when it is full; `delete` stops the machine.
#pragma once
#include "sw/safe_arena.h"

namespace mv {

template <class Family>
class ArenaObject {
  public:
    static void setAllocator(AllocOnlyArena* arena) { _arena = arena; }

    static void* operator new(std::size_t size) noexcept {
        return _arena ? _arena->allocate(u32(size)) : nullptr;
    }
    static void operator delete(void*) {
        __assert_func(__FILE__, __LINE__, __func__, "delete not supported");
    }

  private:
    static inline AllocOnlyArena* _arena = nullptr;
};

}  // namespace mv
