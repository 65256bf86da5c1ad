// Records that are handed out in turn, zeroed. Its owner guards it.
#pragma once
#include "net/netutil.h"

namespace mv {

template <class T, u32 N>
class slot_pool {
  public:
    T* take() {  // null: none is free
        const int slot = slot_alloc(N, _used, &_count, &_cursor);
        return slot < 0 ? nullptr : &(_records[slot] = {});
    }
    void free(const T* record) { slot_free(u32(record - _records), _used, &_count); }

  private:
    T _records[N];
    u32 _used[N];
    u32 _count, _cursor;
};

}  // namespace mv
