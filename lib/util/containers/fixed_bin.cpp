#include "lib/util/containers/fixed_bin.h"

#include <assert.h>

namespace mv {

FixedBin::FixedBin(void* bin, u32 binElemSize, u32 numBinElems) {
    link_all("FixedBin::FixedBin(void*, unsigned int, unsigned int)", bin, binElemSize, numBinElems);
}

void FixedBin::init(void* bin, u32 binElemSize, u32 numBinElems) {
    link_all("void FixedBin::init(void*, unsigned int, unsigned int)", bin, binElemSize, numBinElems);
}

void FixedBin::link_all(const char* caller, void* bin, u32 binElemSize, u32 numBinElems) {
    assert_in(caller, bin != NULL);
    assert_in(caller, binElemSize > sizeof(fbin_elem_t));
    assert_in(caller, numBinElems > 0);
    _numBinElems = numBinElems;
    _freeHead = _usedHead = _usedTail = nullptr;
    _usedCount = 0;
    for (u32 i = numBinElems; i-- > 0;) {
        push_free(reinterpret_cast<fbin_elem_t*>(static_cast<u8*>(bin) + i * binElemSize));
    }
}

void FixedBin::push_free(fbin_elem_t* elem) {
    *elem = {nullptr, _freeHead};
    _freeHead = elem;
}

fbin_elem_t* FixedBin::alloc() {
    fbin_elem_t* const elem = _freeHead;
    if (!elem) return nullptr;
    _freeHead = elem->next;
    *elem = {};
    return elem;
}

void FixedBin::insert(fbin_elem_t* elem, u32 index) {
    fbin_elem_t* const next = at(index);
    *elem = {next ? next->prev : _usedTail, next};
    (elem->prev ? elem->prev->next : _usedHead) = elem;
    (next ? next->prev : _usedTail) = elem;
    ++_usedCount;
}

void FixedBin::free(fbin_elem_t* elem) {
    if (!elem) return;
    if (elem->prev || elem == _usedHead) {  // else it was never inserted
        (elem->prev ? elem->prev->next : _usedHead) = elem->next;
        (elem->next ? elem->next->prev : _usedTail) = elem->prev;
        --_usedCount;
    }
    push_free(elem);
}

fbin_elem_t* FixedBin::at(u32 index) const {
    if (index >= _usedCount) return nullptr;
    fbin_elem_t* elem = _usedHead;
    while (index--) elem = elem->next;
    return elem;
}

}  // namespace mv
