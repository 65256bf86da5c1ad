// A fixed number of objects that are handed out and taken back; nothing is constructed or cleared in between.
#pragma once
#include "lib/util/containers/plist.h"

namespace mv {

template <class T>
class PoolBase {
  public:
    virtual T* allocate() = 0;  // null when all are handed out
    virtual void free(T* object) = 0;
    virtual void init() = 0;
    virtual u32 capacity() const = 0;

  protected:
    ~PoolBase() = default;
};

template <class T, u32 N>
class Pool final : public PoolBase<T> {
  public:
    Pool() { init(); }

    T* allocate() override {
        if (plistIsEmpty(&_free)) return nullptr;
        T* const object = static_cast<T*>(plistElemData(plistHead(&_free)));
        plistRemove(&_free, plistHead(&_free));
        plistAddHead(&_used, object);
        return object;
    }
    void free(T* object) override {
        if (object && plistRemoveData(&_used, object) == 0) plistAddHead(&_free, object);
    }
    void init() override {
        _free.init();
        for (T& object : _objects) plistAddHead(&_free, &object);
        _used.init();
    }
    u32 capacity() const override { return N; }

    void releaseAll() {
        for (plist_elem* e = plistHead(&_used); e; e = plistElemNext(e))
            plistAddHead(&_free, plistElemData(e));
        _used.init();
    }

  private:
    FixedPList<N> _free, _used;
    T _objects[N] = {};
};

}  // namespace mv
