// Hands out the bytes of a caller's buffer one piece after the other, without alignment, and takes none back.
#pragma once
#include "lib/util/types.h"

namespace mv {

class Arena {
  public:
    void init(void* base, u32 size) {
        _base = static_cast<u8*>(base);
        _size = size;
        _used = 0;
    }

    // Returns n, or 0 when that much is not left: then `out` stays as it is.
    template <class T>
    u32 alloc(u32 n, T** out) {
        if (n > _size - _used) return 0;
        *out = static_cast<T*>(static_cast<void*>(_base + _used));
        _used += n;
        return n;
    }

  private:
    u8* _base = nullptr;
    u32 _size = 0, _used = 0;
};

}  // namespace mv
