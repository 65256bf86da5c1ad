// Carves pictures out of one block of pixels. They are given back all at once, by `reset`, and nothing is
// cleared in between.
#pragma once
#include "libvisout/src/oxu/colour.h"
#include "zyk/kprintf.h"

namespace mv {

class PixBufAllocator {
  public:
    static constexpr u32 CAPACITY = 4 * 3840 * 2160;  // pixels

    constexpr explicit PixBufAllocator(Colour* pool = nullptr) : _pool(pool) {}

    Colour* allocate(u32 size) {  // null: there is no room
        kprintf("PixBufAllocator::%s: size = %u, cur_offset = %u\n", __func__, size, _offset);
        if (size > CAPACITY - _offset) {
            kprintf("PixBufAllocator::%s: failed %u + %u >= %u\n", __func__, _offset, size, CAPACITY);
            return nullptr;
        }
        _offset += size;
        return _pool + _offset - size;
    }
    void reset() { _offset = 0; }

  private:
    Colour* _pool;
    u32 _offset = 0;
};

}  // namespace mv
