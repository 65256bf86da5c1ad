// Writes objects out in the language of layouts. Collect their records under the display's lock and write
// them after it is released, all under a LayoutDumpGuard.
#pragma once
#include "json/json_writer.h"
#include "libvisout/scene/graphics_node.h"

namespace mv {

// Members that the reader of a layout takes for granted. No theme has a key of such a name.
extern const std::span<const json_member_t> LAYOUT_DEFAULTS;

// With those of its descendants. An object without a record is left out, and so are its children.
NodeInfo* collectWindowProperties(GraphicsNode* object);

// Inline: as members of the open object, else as one member that is named by the id.
void writeWindow(const NodeInfo* window, JsonWriter& writer, bool inlined);
void writeWindowList(JsonWriter& writer, const NodeInfo* first);
void writeWindowInline(JsonWriter& writer, const NodeInfo* first);

}  // namespace mv
