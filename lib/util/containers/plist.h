// Lists of pointers. The elements come from a pool over the caller's array, which several lists may share. A
// list never holds a null pointer and doesn't own what it points to; the owner of the list locks.
#pragma once
#include "lib/util/types.h"

namespace mv {

struct plist_elem {
    plist_elem* prev;
    plist_elem* next;
    void* data;  // null: free
};

struct plist_pool {
    u32 capacity;
    u32 lastIndex;  // of the element handed out last; 0: no hint
    plist_elem* storage;
    plist_elem* (*alloc)(plist_pool* pool, void* data);  // the element is taken once `data` is stored in it
    void (*free)(plist_pool* pool, plist_elem* elm);
};

struct plist {
    plist_elem* head;
    plist_elem* tail;
    u32 count;
    plist_pool* pool;
};

// Less than, equal to or greater than 0, like strcmp.
using plist_compare = int (*)(const void* a, const void* b);

// Sets up a pool and its first list; the list may be null.
plist* plistInit(plist* list, plist_pool* pool, plist_elem* storage, u32 n);
plist* plistInitList(plist* list, plist_pool* pool);  // one more list on the pool

// These return 0, or -1 when the pool is exhausted.
int plistAddHead(plist* list, void* data);
int plistAddTail(plist* list, void* data);
int plistAddAfter(plist* list, plist_elem* elm, void* data);
int plistAddBefore(plist* list, plist_elem* elm, void* data);
int plistInsertSorted(plist* list, void* data, plist_compare compare);  // before its equals

void plistRemove(plist* list, plist_elem* elm);
int plistRemoveData(plist* list, const void* data);               // the first with this pointer; -1: none
void plistSwapElms(plist* list, plist_elem* e1, plist_elem* e2);  // e2 follows e1
void plistSort(plist* list, plist_compare compare);               // equals end in reverse order

plist_elem* plistHead(const plist* list);
plist_elem* plistTail(const plist* list);
plist_elem* plistElemNext(const plist_elem* elm);
plist_elem* plistElemPrev(const plist_elem* elm);
void* plistElemData(const plist_elem* elm);  // null for a null element
u32 plistCount(const plist* list);
bool plistIsEmpty(const plist* list);
plist_elem* plistFind(const plist* list, const void* data);
plist_elem* plistFindWith(const plist* list, const void* key, plist_compare compare);  // compare(data, key)

// The callbacks of every pool that plistInit sets up.
plist_elem* plistPoolAlloc(plist_pool* pool, void* data);
void plistPoolFree(plist_pool* pool, plist_elem* elm);

// A list with a pool of its own for N pointers.
template <u32 N>
class FixedPList : public plist {
  public:
    constexpr FixedPList()
        : plist{nullptr, nullptr, 0, &_pool}, _pool{N, 0, _storage, plistPoolAlloc, plistPoolFree} {}
    FixedPList(const FixedPList&) = delete;
    FixedPList& operator=(const FixedPList&) = delete;

    void init() { plistInit(this, &_pool, _storage, N); }  // empties it
    static constexpr u32 capacity() { return N; }

  private:
    plist_pool _pool;
    plist_elem _storage[N] = {};
};

}  // namespace mv
