/*
 * Turns a display's tree of objects into the JSON of a layout, in two phases. Under the display's
 * lock, collectWindowProperties gathers a record for each object and links the records by
 * firstChild and next into a tree of the same shape. After the lock is released, writeWindow and
 * writeWindowList walk those records alone, without going back to the objects. writeLayoutJson
 * keeps this order, and layoutToText runs it into a caller's buffer.
 */
#include "layout/documents/window_writer.h"

#include "layout/layout_mgr.h"
#include "layout/layout_theme.h"
#include "lib/util/text.h"
#include "libvisout/wall/display_wall_sys.h"
#include "libvisout/wall/gfx_canvas.h"

namespace mv {

// ---- Windows

static constexpr json_member_t defaults[] = {
    {"name", ""},
    {"x", "0"},
    {"y", "0"},
    {"z_order", "0"},
    {"src", "0"},
    {"class", "label"},
    {"font_size", "0"},
    {"horz_align", "center"},
    {"vert_align", "middle"},
    {"orientation", "horz"},
    {"bar_dir", "north"},
    {"show_captions", "false"},
    {"block_content", "false"},
    {"trig_mode", "and"},
    {"dynamic", "false"},
    {"prot_id", "0"},
    {"prot_id_idx", "1"},
    {"tally_index", "0"},
    {"name_mode", "input"},
    {"status_mode", "vid_std"},
    {"time_mode", "24hour"},
    {"time_offset", "00:00:00"},
    {"ahead", "false"},
};
const std::span<const json_member_t> LAYOUT_DEFAULTS = defaults;

static NodeInfo* collectChildren(const GraphicsNode* parent) {
    NodeInfo *first = nullptr, **link = &first;
    // The link moves on only past a child that has a record. If the second of three has none, the
    // third is stored in the same slot, and the first one's next leads straight to it.
    for (GraphicsNode* child : *parent->children)
        if ((*link = collectWindowProperties(child))) link = &(*link)->next;
    return first;
}

NodeInfo* collectWindowProperties(GraphicsNode* object) {
    NodeInfo* const info = object->getProperties();
    if (info) info->firstChild = collectChildren(object);
    return info;
}

void writeWindow(const NodeInfo* window, JsonWriter& writer, bool inlined) {
    if (!inlined) writer.beginObject(number_text(window->id));
    writer.writeString("type", OBJECT_TYPE_NAMES[window->typeId]);
    writer.writeString("name", window->name);
    writer.writeInt("x", window->rect.x);
    writer.writeInt("y", window->rect.y);
    writer.writeInt("width", window->rect.w);
    writer.writeInt("height", window->rect.h);
    writer.writeInt("z_order", window->zOrder);
    // A ratio with a zero on either side counts as not set and is left out.
    if (const auto [horizontal, vertical] = window->aspectRatio; horizontal && vertical) {
        writer.beginArray("aspect_ratio");
        writer.writeArrayUInt(horizontal);
        writer.writeArrayUInt(vertical);
        writer.endArray();
    }
    window->writeJson(writer);
    if (window->data) {
        writer.beginObject("data");
        window->data->writeJson(writer);
        writer.endObject();
    }
    if (window->firstChild) {
        writer.beginObject("children");
        // Children are written as members named by their ids even if this window is inlined, so
        // their members cannot clash with its own.
        writeWindowList(writer, window->firstChild);
        writer.endObject();
    }
    if (!inlined) writer.endObject();
}

void writeWindowList(JsonWriter& writer, const NodeInfo* first) {
    for (; first; first = first->next) writeWindow(first, writer, false);
}

void writeWindowInline(JsonWriter& writer, const NodeInfo* first) {
    for (; first; first = first->next) writeWindow(first, writer, true);
}

// ---- Displays

Size LayoutMgr::getSize(u32 n) {
    if (n >= MAX_DISPLAYS) return {};
    Rect area;
    GfxCanvas::canvases()[n].getRect(area);
    // A canvas without an area yields to the rectangle of the display's root.
    if (area.w <= 0 || area.h <= 0) area = getDisplayRoot(n)->rect;
    return {area.w, area.h};
}

// And collects the records of its windows.
static const NodeInfo* writeRoot(u32 n, JsonWriter& writer) {
    const DisplayGuard display(n);
    // The root is placed before the sizes are read, because getSize may fall back on its
    // rectangle.
    LayoutMgr::placeRoot(n);
    writer.writeInt("width", LayoutMgr::getSize(n).w);
    writer.writeInt("height", LayoutMgr::getSize(n).h);
    display.root->toJson(writer);
    return collectChildren(display.root);
}

void LayoutMgr::writeLayoutJson(u32 n, JsonWriter& writer) {
    if (n >= MAX_DISPLAYS) return;
    // The wait is over before writeRoot takes the display's lock, so the lock is not held during
    // it.
    DisplayWallSys::instance().waitUntilApplied();
    // Must stay alive until the last window is written, since the records are still read after
    // writeRoot has returned.
    const LayoutDumpGuard records;
    const NodeInfo* const windows = writeRoot(n, writer);
    writer.beginObject("windows");
    writeWindowList(writer, windows);
    writer.endObject();
}

void LayoutMgr::writeBackgroundJson(u32 n, JsonWriter& writer) {
    // Here the root is written while its lock is held, as no records are collected. Without a root
    // nothing is written.
    if (const DisplayGuard guard(n); guard.root) guard.root->toJson(writer);
}

u32 LayoutMgr::layoutToText(u32 n, char* buffer, u32 size) {
    if (n >= MAX_DISPLAYS) return 0;
    JsonBufferWriter writer(size, buffer);
    writer.beginDocument();
    writeLayoutJson(n, writer);
    writer.endDocument();
    // The length is how far the writer has advanced in the buffer.
    return u32(writer.mem.pptr - writer.mem.pbase);
}

}  // namespace mv
