// All objects of one type, built at the program's start. They are handed out lowest first, as their last user
// left them. The owner locks.
#pragma once
#include <algorithm>
#include <utility>

#include "libvisout/scene/graphics_node.h"

namespace mv {

class ObjectFactory {
  public:
    virtual void initAll(s32* zOrder) = 0;  // which counts up with each
    virtual u32 capacity() const = 0;
    virtual u32 inUse() const = 0;
    virtual GraphicsNode* alloc() = 0;            // null: all are in use
    virtual bool free(GraphicsNode* object) = 0;  // false: it is not of this pool

  protected:
    ~ObjectFactory() = default;
};

template <class T, u32 N>
class ObjectPool final : public ObjectFactory {
  public:
    void initAll(s32* zOrder) override {
        for (T& object : _objects) {
            object.init();
            object.setZOrder((*zOrder)++);
        }
    }
    u32 capacity() const override { return N; }
    u32 inUse() const override { return u32(std::ranges::count(_used, true)); }

    T* alloc() override {
        for (u32 i = 0; i < N; ++i)
            if (!std::exchange(_used[i], true)) return &_objects[i];
        return nullptr;
    }

    bool free(GraphicsNode* object) override {
        for (u32 i = 0; i < N; ++i) {
            if (&_objects[i] != object) continue;
            _used[i] = false;
            return true;
        }
        return false;
    }

    T* at(u32 index) { return index < N ? &_objects[index] : nullptr; }

  private:
    T _objects[N];
    bool _used[N] = {};
};

}  // namespace mv
