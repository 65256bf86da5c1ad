// The kinds of objects that a layout is made of. The class of each has its number as `TYPE`.
#pragma once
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
};

// In documents. Neither the first nor the last can be created.
constexpr const char* OBJECT_TYPE_NAMES[GraphicsNode::TYPE_UNKNOWN + 1] = {
    "root",    "video",     "rect",  "label", "analog_clock", "image",
    "lvl_bar", "sur_sound", "table", "gpo",   "unknown"};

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
