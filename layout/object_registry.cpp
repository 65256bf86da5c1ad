/*
 * Gives out layout objects from fixed pools, one for each type, and lists them in a flat table for
 * each display. An object goes from its pool through its defaults into the table; on its way back
 * it leaves the table and its tree before the pool gets it. The registry's lock covers the pools
 * and the changes to the tables. The searches take no lock, which is why create can call find
 * while it holds this one.
 */
#include "layout/object_registry.h"

#include <algorithm>

#include "layout/objects/analog_clock.h"
#include "layout/objects/gpo_obj.h"
#include "layout/objects/image_obj.h"
#include "layout/objects/label_obj.h"
#include "layout/objects/meters/level_bar.h"
#include "layout/objects/meters/sur_sound_obj.h"
#include "layout/objects/object_pool.h"
#include "layout/objects/rect_obj.h"
#include "layout/objects/table_obj.h"
#include "layout/objects/video/video_display.h"
#include "lib/util/text.h"
#include "libvisout/scene/layout_calls.h"
#include "zyk/kmutex.h"

namespace mv {

namespace {

// Each pair of type and size is a pool of its own. Naming a type elsewhere with another size would
// make a second, separate pool.
template <class T, u32 N>
ObjectPool<T, N> pool;

// By object_type_t.
ObjectFactory* const factories[] = {
    nullptr,
    &pool<VideoDisplay, 120>,
    &pool<RectObj, 256>,
    &pool<LabelObj, 800>,
    &pool<AnalogClock, 20>,
    &pool<ImageObj, 4>,
    &pool<LevelBar, 144>,
    &pool<SurSoundObj, 32>,
    &pool<TableObj, 32>,
    &pool<GPOObj, 32>,
};
// The array takes its length from the entries above, so a new type without an entry stops the
// build. The order of the entries is not checked.
static_assert(std::size(factories) == NUM_OBJECT_TYPES, "each type has a pool");

// Null for type 0, which has no pool, as well as for a number past the end; callers need only this
// one test.
ObjectFactory* factoryOf(u32 type) { return type < std::size(factories) ? factories[type] : nullptr; }

struct Table {
    // The pools above are sized for 1440 objects together, so they run out before a table does,
    // even if one display has them all.
    static constexpr u32 SIZE = 4096;

    // Only the first `count` entries of `objects` are valid. videoCount is the part of them that
    // are video windows, and has to change along with it.
    u32 count, videoCount;
    GraphicsNode* objects[SIZE];
};

Table tables[MAX_DISPLAYS];
u32 maxVideo;
ObjectPool<Background, MAX_DISPLAYS> backgrounds;
Cursor cursors[MAX_DISPLAYS];
u32 cursorCount;
kmutex_t registryLock;

// Leaves the tables alone, so the caller has to take the object out of its table. Detaching comes
// first, or a tree would still point to an object that its pool can give out again.
void release(GraphicsNode* object) {
    object->detach();
    if (ObjectFactory* const factory = factoryOf(object->getTypeId())) factory->free(object);
}

}  // namespace

void ObjectRegistry::init(u32 maxVideoWindows) {
    mutex_init(&registryLock);
    maxVideo = maxVideoWindows;
    // Roots count apart from the rest, while one counter is handed on through the pools of all
    // types.
    s32 rootOrder = 0, objectOrder = 0;
    backgrounds.initAll(&rootOrder);
    for (ObjectFactory* factory : factories)
        if (factory) factory->initAll(&objectOrder);
}

void ObjectRegistry::lock() { mutex_lock(&registryLock); }
void ObjectRegistry::unlock() { mutex_unlock(&registryLock); }

// ---- Coming and going

GraphicsNode* ObjectRegistry::allocFromPool(u32 type) {
    assert_held(&registryLock);
    return factoryOf(type) ? factoryOf(type)->alloc() : nullptr;
}

GraphicsNode* ObjectRegistry::create(u32 type, u32 id, u32 display, int* error) {
    const mutex_guard guard(&registryLock);
    Table& table = tables[display];
    // Video windows have a limit for each display besides the size of their pool.
    const bool full = table.count == Table::SIZE || (type == OBJECT_VIDEO && table.videoCount >= maxVideo);
    // On a full display the id is not looked up, so even a duplicate gets NO_ROOM there. An empty
    // pool gives NO_ROOM too.
    const bool duplicate = !full && find(display, id);
    GraphicsNode* const object = full || duplicate ? nullptr : allocFromPool(type);
    if (!object) {
        if (error) *error = duplicate ? DUPLICATE_ID : NO_ROOM;
        return nullptr;
    }
    // A pool's object may have been used before, so it is set up anew before the table shows it to
    // a search.
    object->initNode();
    object->setId(id);
    object->setOutput(display);
    object->reset();
    table.objects[table.count] = object;
    ++table.count;
    table.videoCount += type == OBJECT_VIDEO;
    return object;
}

void ObjectRegistry::destroy(GraphicsNode* object) {
    const mutex_guard guard(&registryLock);
    Table& table = tables[object->output];
    GraphicsNode** const end = table.objects + table.count;
    // The last entry fills the gap: A B C D without B becomes A D C. If the object is itself the
    // last, it is written onto itself and the count drops. One that is in no table is still
    // released below.
    if (GraphicsNode** const at = std::find(table.objects, end, object); at != end) {
        *at = table.objects[--table.count];
        table.videoCount -= object->getTypeId() == OBJECT_VIDEO;
    }
    // Last, since the object must not be read once its pool has it back.
    release(object);
}

void ObjectRegistry::clear(u32 display) {
    const mutex_guard guard(&registryLock);
    // This walks the table itself, which holds because release does not change it; the counts are
    // set to 0 only afterwards.
    std::ranges::for_each(objects(display), release);
    tables[display].count = tables[display].videoCount = 0;
}

// ---- Looking

std::span<GraphicsNode* const> ObjectRegistry::objects(u32 display) {
    if (display >= MAX_DISPLAYS) return {};
    return {tables[display].objects, tables[display].count};
}

GraphicsNode* ObjectRegistry::find(u32 display, u32 id) {
    for (GraphicsNode* object : objects(display))
        if (object->id == id) return object;
    return nullptr;
}

u32 ObjectRegistry::listIds(u32 display, u32 maximum, u32* ids) {
    const auto all = objects(display);
    const u32 count = min(maximum, u32(all.size()));
    for (u32 i = 0; i < count; ++i) ids[i] = all[i]->id;
    return count;
}

u32 ObjectRegistry::typeCapacity(u32 type) { return factoryOf(type) ? factoryOf(type)->capacity() : 0; }
u32 ObjectRegistry::typeInUse(u32 type) { return factoryOf(type) ? factoryOf(type)->inUse() : 0; }
s32 ObjectRegistry::nameChecksum(const char* name) { return 1 + str_sum(name); }

// ---- Roots and cursors

Background* ObjectRegistry::getBackground(u32 display) { return backgrounds.at(display); }

Background* ObjectRegistry::allocBackground() {
    const mutex_guard guard(&registryLock);
    return backgrounds.alloc();
}

Cursor* ObjectRegistry::allocCursor() {
    const mutex_guard guard(&registryLock);
    // Cursors are not given back, so the count only grows.
    if (cursorCount == MAX_DISPLAYS) return nullptr;
    cursors[cursorCount].init();
    return &cursors[cursorCount++];
}

}  // namespace mv
