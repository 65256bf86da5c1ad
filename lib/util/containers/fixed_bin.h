// An allocator of equal elements out of the caller's buffer, which also keeps those in use in order. Each
// element begins with its links; the caller's data follows them.
#pragma once
#include "lib/util/types.h"

namespace mv {

struct fbin_elem_t {
    fbin_elem_t* prev;
    fbin_elem_t* next;
};

class FixedBin {
  public:
    FixedBin(void* bin, u32 binElemSize, u32 numBinElems);
    void init(void* bin, u32 binElemSize, u32 numBinElems);

    fbin_elem_t* alloc();  // null when none is free; in use once it is inserted
    void insert(fbin_elem_t* elem, u32 index);
    void addHead(fbin_elem_t* elem) { insert(elem, 0); }
    void addTail(fbin_elem_t* elem) { insert(elem, _numBinElems); }
    void free(fbin_elem_t* elem);

    bool full() const { return !_freeHead; }
    bool empty() const { return !_usedHead; }
    fbin_elem_t* at(u32 index) const;  // of those in use; null past the end
    fbin_elem_t* last() const { return _usedTail; }
    static fbin_elem_t* next(const fbin_elem_t* elem) { return elem->next; }
    static fbin_elem_t* prev(const fbin_elem_t* elem) { return elem->prev; }

  private:
    void link_all(const char* caller, void* bin, u32 binElemSize, u32 numBinElems);
    void push_free(fbin_elem_t* elem);

    u32 _numBinElems;
    fbin_elem_t* _freeHead;
    fbin_elem_t* _usedHead;
    fbin_elem_t* _usedTail;
    u32 _usedCount;
};

}  // namespace mv
