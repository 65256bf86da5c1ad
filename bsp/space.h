// Who owns which range of an address map: a tree of spaces that hold further ranges and segments that don't.
// The nodes belong to their users, live as long as the system and are placed once; nothing is given back.
#pragma once
#include "lib/util/types.h"

namespace mv {

struct space_t {
    const char* name;
    u64 base;
    u64 size;
    space_t* next = nullptr;  // by ascending base, without overlaps
    space_t* parent = nullptr;
    space_t* self = nullptr;      // null: a segment
    space_t* children = nullptr;  // of a space only
};

// Makes a space without children of a node: of one whose name, base and size its user has filled in, or of a
// segment that was placed.
void space_init(space_t* node);
void space_set_root(space_t* node);  // the same for the processor's whole address map
space_t* space_root();

// These place a segment inside a space. -1 when there is no room, and then nothing has changed.
int space_alloc(space_t* node, const char* name, u64 size, u64 alignment, space_t* parent);
int space_alloc_in_range(space_t* node, const char* name, u64 size, u64 alignment, u64 minimum, u64 maximum,
                         space_t* parent);
int space_reserve(space_t* node, const char* name, u64 base, u64 size, space_t* parent);
int space_reserve_rel(space_t* node, const char* name, u64 offset, u64 size, space_t* parent);

inline u64 space_base(const space_t* node) { return node->base; }
inline u64 space_size(const space_t* node) { return node->size; }
inline u64 space_end(const space_t* node) { return node->base + node->size - 1; }  // its last byte

void space_dump(u32 indent, const space_t* node);
void space_dump_node(const space_t* node);
void space_dump_all();

}  // namespace mv
