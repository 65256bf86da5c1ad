#include "bsp/space.h"

#include "lib/util/number.h"
#include "zyk/kprintf.h"

namespace mv {

static space_t* root;

void space_init(space_t* node) {
    node->self = node;
    node->children = nullptr;
}

void space_set_root(space_t* node) {
    space_init(node);
    root = node;
}

space_t* space_root() { return root; }

static u64 end_of(const space_t* node) { return node->base + node->size; }
static bool fits(u64 base, u64 size, u64 limit) { return base <= limit && size <= limit - base; }

// `place` is the link that the node goes into: its parent's first one or its left neighbour's.
static int link_in(space_t** place, space_t* node, const char* name, u64 base, u64 size, space_t* parent) {
    *node = {name, base, size, *place, parent, nullptr, nullptr};
    *place = node;
    return 0;
}

static int first_fit(space_t* node, const char* name, u64 size, u64 alignment, u64 minimum, u64 limit,
                     space_t* parent, bool verbose) {
    u64 candidate = round_up(parent->base, alignment);
    for (space_t** place = &parent->children;; place = &(*place)->next) {
        if (verbose) kprintf("base %010qx size %010qx limit %010qx\n", candidate, size, limit);
        candidate = max(candidate, round_up(minimum, alignment));
        if (!fits(candidate, size, limit)) return -1;
        const space_t* next = *place;
        // A gap that the node would fill up to its neighbour is passed over.
        if (!next || next->base > candidate + size)
            return link_in(place, node, name, candidate, size, parent);
        candidate = round_up(end_of(next), alignment);
    }
}

int space_alloc(space_t* node, const char* name, u64 size, u64 alignment, space_t* parent) {
    return first_fit(node, name, size, alignment, 0, end_of(parent), parent, false);
}

int space_alloc_in_range(space_t* node, const char* name, u64 size, u64 alignment, u64 minimum, u64 maximum,
                         space_t* parent) {
    kprintf("allocate %010qx from %010qx+%010qx [ %010qx+%010qx ]\n", size, parent->base, parent->size,
            minimum, maximum - minimum);
    const u64 limit = min(end_of(parent), maximum);
    const int result = first_fit(node, name, size, alignment, minimum, limit, parent, true);
    if (result != 0) kprintf("could not allocate %010qx bytes with %010qx alignment\n", size, alignment);
    return result;
}

int space_reserve(space_t* node, const char* name, u64 base, u64 size, space_t* parent) {
    if (base < parent->base || !fits(base, size, end_of(parent))) return -1;
    space_t** place = &parent->children;
    while (*place && end_of(*place) <= base) place = &(*place)->next;
    if (*place && (*place)->base < base + size) return -1;
    return link_in(place, node, name, base, size, parent);
}

int space_reserve_rel(space_t* node, const char* name, u64 offset, u64 size, space_t* parent) {
    return space_reserve(node, name, parent->base + offset, size, parent);
}

void space_dump(u32 indent, const space_t* node) {
    kprintf("%*.*sspace %010qx size %010qx \"%s\"\n", indent, indent, "", node->base, node->size, node->name);
    for (const space_t* child = node->children; child; child = child->next) {
        if (child->self)
            space_dump(indent + 2, child);
        else
            kprintf("%*.*s  segment %010qx size %010qx \"%s\"\n", indent, indent, "", child->base,
                    child->size, child->name);
    }
}

void space_dump_node(const space_t* node) { space_dump(0, node); }
void space_dump_all() { space_dump_node(root); }

}  // namespace mv
