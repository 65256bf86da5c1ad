#include "lib/util/containers/plist.h"

#include <assert.h>

#include <cstring>

// The text of a failed check names the operation, too.
#define NOT_NULL(operation, argument)                          \
    ((argument) ? (void)0                                      \
                : __assert_func(__FILE__, __LINE__, operation, \
                                #argument " != NULL && \"" operation ": " #argument " is NULL\""))

namespace mv {

plist* plistInit(plist* list, plist_pool* pool, plist_elem* storage, u32 n) {
    memset(storage, 0, n * sizeof *storage);
    *pool = {n, 0, storage, plistPoolAlloc, plistPoolFree};
    return plistInitList(list, pool);
}

plist* plistInitList(plist* list, plist_pool* pool) {
    if (list) *list = {nullptr, nullptr, 0, pool};
    return list;
}

plist_elem* plistPoolAlloc(plist_pool* pool, void*) {
    const u32 next = pool->lastIndex + 1;
    if (pool->lastIndex && next < pool->capacity && !pool->storage[next].data) {
        pool->lastIndex = next;
        return &pool->storage[next];
    }
    for (u32 i = 0; i < pool->capacity; ++i) {
        if (pool->storage[i].data) continue;
        pool->lastIndex = i;
        return &pool->storage[i];
    }
    return nullptr;
}

void plistPoolFree(plist_pool*, plist_elem* elm) { elm->data = nullptr; }

// Between two neighbours, of which either may be missing.
static int insert(plist* list, plist_elem* prev, plist_elem* next, void* data) {
    plist_elem* const elm = list->pool->alloc(list->pool, data);
    if (!elm) return -1;
    *elm = {prev, next, data};
    (prev ? prev->next : list->head) = elm;
    (next ? next->prev : list->tail) = elm;
    ++list->count;
    return 0;
}

int plistAddHead(plist* plist, void* data) {
    NOT_NULL("plistAddHead", plist);
    NOT_NULL("plistAddHead", data);
    return insert(plist, nullptr, plist->head, data);
}

int plistAddTail(plist* plist, void* data) {
    NOT_NULL("plistAddTail", plist);
    NOT_NULL("plistAddTail", data);
    return insert(plist, plist->tail, nullptr, data);
}

int plistAddAfter(plist* plist, plist_elem* elm, void* data) {
    NOT_NULL("plistAddAfter", plist);
    NOT_NULL("plistAddAfter", elm);
    NOT_NULL("plistAddAfter", data);
    return insert(plist, elm, elm->next, data);
}

int plistAddBefore(plist* plist, plist_elem* elm, void* data) {
    NOT_NULL("plistAddBefore", plist);
    NOT_NULL("plistAddBefore", elm);
    NOT_NULL("plistAddBefore", data);
    return insert(plist, elm->prev, elm, data);
}

int plistInsertSorted(plist* plist, void* data, plist_compare compare) {
    NOT_NULL("plistInsertSorted", plist);
    NOT_NULL("plistInsertSorted", data);
    plist_elem* next = plist->head;
    while (next && compare(next->data, data) < 0) next = next->next;
    return insert(plist, next ? next->prev : plist->tail, next, data);
}

void plistRemove(plist* plist, plist_elem* elm) {
    NOT_NULL("plistRemove", plist);
    NOT_NULL("plistRemove", elm);
    (elm->prev ? elm->prev->next : plist->head) = elm->next;
    (elm->next ? elm->next->prev : plist->tail) = elm->prev;
    --plist->count;
    plist->pool->free(plist->pool, elm);
}

int plistRemoveData(plist* plist, const void* data) {
    NOT_NULL("plistRemoveData", plist);
    NOT_NULL("plistRemoveData", data);
    plist_elem* const elm = plistFind(plist, data);
    if (!elm) return -1;
    plistRemove(plist, elm);
    return 0;
}

void plistSwapElms(plist* plist, plist_elem* e1, plist_elem* e2) {
    NOT_NULL("plistSwapElms", plist);
    assert(e1 != NULL && e2 != NULL && "plistSwapElms: e1 or e2 is NULL");
    (e1->prev ? e1->prev->next : plist->head) = e2;
    (e2->next ? e2->next->prev : plist->tail) = e1;
    e2->prev = e1->prev;
    e1->next = e2->next;
    e2->next = e1;
    e1->prev = e2;
}

void plistSort(plist* plist, plist_compare compare) {
    NOT_NULL("plistSort", plist);
    struct plist sorted = {nullptr, nullptr, 0, plist->pool};
    while (plist->head) {
        void* const data = plist->head->data;
        plistRemove(plist, plist->head);
        plistInsertSorted(&sorted, data, compare);
    }
    *plist = sorted;
}

plist_elem* plistHead(const plist* plist) {
    NOT_NULL("plistHead", plist);
    return plist->head;
}

plist_elem* plistTail(const plist* plist) {
    NOT_NULL("plistTail", plist);
    return plist->tail;
}

plist_elem* plistElemNext(const plist_elem* elm) {
    NOT_NULL("plistElemNext", elm);
    return elm->next;
}

plist_elem* plistElemPrev(const plist_elem* elm) {
    NOT_NULL("plistElemPrev", elm);
    return elm->prev;
}

void* plistElemData(const plist_elem* elm) { return elm ? elm->data : nullptr; }

u32 plistCount(const plist* plist) {
    NOT_NULL("plistCount", plist);
    return plist->count;
}

bool plistIsEmpty(const plist* plist) {
    NOT_NULL("plistIsEmpty", plist);
    return !plist->head;
}

plist_elem* plistFind(const plist* plist, const void* data) {
    NOT_NULL("plistFind", plist);
    NOT_NULL("plistFind", data);
    plist_elem* elm = plist->head;
    while (elm && elm->data != data) elm = elm->next;
    return elm;
}

plist_elem* plistFindWith(const plist* plist, const void* key, plist_compare compare) {
    NOT_NULL("plistFindWith", plist);
    plist_elem* elm = plist->head;
    while (elm && compare(elm->data, key) != 0) elm = elm->next;
    return elm;
}

}  // namespace mv
