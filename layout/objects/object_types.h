// The kinds of objects that a layout is made of. The class of each has its number as `TYPE`.
#pragma once
#include <iterator>

#include "libvisout/scene/graphics_node.h"

namespace mv {

enum object_type_t : u32 {
    OBJECT_VIDEO = 1,
    OBJECT_RECT,
    OBJECT_LABEL,
    OBJECT_ANALOG_CLOCK,
    OBJECT_IMAGE,
    OBJECT_LEVEL_BAR,
    OBJECT_SUR_SOUND,
    OBJECT_TABLE,
    OBJECT_GPO,
    NUM_OBJECT_TYPES  // with the root, which is type 0
};
static_assert(GraphicsNode::TYPE_UNKNOWN == NUM_OBJECT_TYPES, "it stands behind the last type");

// In documents. Neither the first nor the last can be created.
constexpr const char* OBJECT_TYPE_NAMES[] = {"root",         "video", "rect",    "label",
                                             "analog_clock", "image", "lvl_bar", "sur_sound",
                                             "table",        "gpo",   "unknown"};
static_assert(std::size(OBJECT_TYPE_NAMES) == NUM_OBJECT_TYPES + 1, "each type has a name");

// Where the bars of a meter grow. A label's direction has the same names.
enum : u32 { BAR_NORTH, BAR_SOUTH, BAR_EAST, BAR_WEST };
constexpr const char* BAR_DIR_NAMES[] = {"north", "south", "east", "west"};

constexpr s32 MAX_OBJECT_CHILDREN = 64;  // of video windows and rectangles; the others have none

// Null for null, and for an object of another type.
template <class T>
T* objectAs(GraphicsNode* node) {
    return node && node->getTypeId() == T::TYPE ? static_cast<T*>(node) : nullptr;
}

}  // namespace mv
