// Hands out the objects of the pools, and knows which display has which. It is LayoutMgr's, and others go
// through that. Changes take the registry's lock, which is the innermost; who looks holds the display's.
#pragma once
#include <span>

#include "libvisout/scene/background.h"
#include "libvisout/scene/cursor.h"

namespace mv {

struct ObjectRegistry {
    enum : int { NO_ROOM = -2, DUPLICATE_ID = -4 };

    static void init(u32 maxVideoWindows);  // of one display

    // With its type's defaults. `error` may be null, and is set only without an object.
    static GraphicsNode* create(u32 type, u32 id, u32 display, int* error);
    // These two leave the data drivers to the caller, and `destroy` the object's children too.
    static void destroy(GraphicsNode* object);
    static void clear(u32 display);

    static std::span<GraphicsNode* const> objects(u32 display);  // the last takes a destroyed one's place
    static GraphicsNode* find(u32 display, u32 id);
    static u32 listIds(u32 display, u32 maximum, u32* ids);
    static u32 typeCapacity(u32 type);  // 0: it has no pool
    static u32 typeInUse(u32 type);

    // One for each display, then null.
    static Background* allocBackground();
    static Cursor* allocCursor();
    static Background* getBackground(u32 display);

    static void lock();
    static void unlock();
    static GraphicsNode* allocFromPool(u32 type);  // on no display; the caller locks
    static void maintain() {}
    static s32 nameChecksum(const char* name);
};

}  // namespace mv
