// A sorted map whose pairs come from a pool: operator[] on a new key panics when the pool is exhausted, so
// compare `list->count` with the pool's capacity first. The owner locks.
#pragma once
#include <assert.h>

#include <cstring>

#include "lib/util/containers/pool.h"
#include "lib/util/text.h"

namespace mv {

// A text of up to N - 1 characters, cut to fit.
template <u32 N>
struct String {
    char str[N];

    String(const char* text = "") { strrcpy(str, text, N); }
    friend bool operator==(const String& a, const String& b) { return strcmp(a.str, b.str) == 0; }
    friend bool operator<(const String& a, const String& b) { return strcmp(a.str, b.str) < 0; }
};

template <class Key, class T>
struct Pair {
    Key first;
    T second;
};

template <class Key, class T, class A = PoolBase<Pair<Key, T>>>
class MapBase {
  public:
    using pair = Pair<Key, T>;

    A* const alloc;
    plist* const list;  // of pairs, their keys ascending; as long as the pool is large
    const T defaultValue;

    MapBase(A* pairs, plist* order, T value = T()) : alloc(pairs), list(order), defaultValue(value) {}

    plist_elem* findNode(const Key& key) const {
        const pair probe = {key, defaultValue};
        return plistFindWith(list, &probe, compare);
    }
    T& operator[](const Key& key) {
        if (plist_elem* const node = findNode(key)) return static_cast<pair*>(plistElemData(node))->second;
        pair* const newp = alloc->allocate();
        assert(newp != 0);
        *newp = {key, defaultValue};
        plistInsertSorted(list, newp, compare);
        return newp->second;
    }
    void erase(const Key& key) {
        plist_elem* const node = findNode(key);
        if (!node) return;
        alloc->free(static_cast<pair*>(plistElemData(node)));
        plistRemove(list, node);
    }

    static int compare(const void* a, const void* b) {
        const Key &x = static_cast<const pair*>(a)->first, &y = static_cast<const pair*>(b)->first;
        return x == y ? 0 : y < x ? 1 : -1;
    }
};

}  // namespace mv
