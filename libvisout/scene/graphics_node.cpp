/*
 * Keeps the tree of nodes on a display and notes what the next pass has to draw and work out
 * again, without drawing anything itself. A change of place, order or visibility is recorded
 * twice: as a dirty area, in the parent or the node itself, and as flags from which the pass
 * settles who covers whom. Since rectangles are in wall coordinates, moving a node means moving
 * its whole subtree. `children` keeps the order of adding; `visibleChildren` is refilled from it
 * and stays unsorted until the pass.
 */
#include "libvisout/scene/graphics_node.h"

#include <algorithm>
#include <cstring>

#include "lib/util/unicode/utf8.h"
#include "libvisout/scene/layout_calls.h"
#include "zyk/kprintf.h"

namespace mv {

GraphicsNode** NodeList::find(const GraphicsNode* node) const { return std::find(begin(), end(), node); }

static Rect moved(const Rect& r, s64 dx, s64 dy) {
    const Point p = moved(Point{r.x, r.y}, dx, dy);
    return {p.x, p.y, r.w, r.h};
}
static bool holds(const Rect& r, Point p) { return rect_contains({p.x, p.y, 1, 1}, r); }

// Shared by all nodes without room for children. Its capacity is 0, equal to its count, so
// addAbsChild refuses before it writes through the null `nodes`.
static NodeList no_children;

GraphicsNode::GraphicsNode() : GraphicsNode(&no_children, &no_children) {}

// Clears only this node's side of its links: a parent's lists still hold it, so detach it first.
void GraphicsNode::initNode() {
    id = 0;
    setName("");
    parent = nullptr;
    rect = dirtyRect = {};
    zOrder = 0;
    aspectRatio = {};
    binding = nullptr;
    visible = geometryChanged = true;
    dirty = underVideo = childrenChanged = siblingsChanged = coveredByChild = coveredBySibling = false;
    children->count = visibleChildren->count = 0;
}

void GraphicsNode::setName(const char* text) {
    // Cuts a longer text at 32 bytes, which leaves the last of the 33 for the terminator. The text
    // may lie inside `name` itself, hence memmove; "clock" takes 5 bytes and the other 28 are
    // zeroed.
    const std::size_t length = strnlen(text, NODE_NAME_SIZE);
    std::memmove(name, text, length);
    std::memset(name + length, 0, sizeof name - length);
}

Rect GraphicsNode::getRelRect() const {
    // Widened before the negation, since the lowest s32 has no positive counterpart. A node at x
    // 1930 in a parent at x 1920 gives 10.
    return moved(rect, -s64(parentPosition().x), -s64(parentPosition().y));
}

Rect GraphicsNode::getClippedRect() const {
    Rect r = rect;
    for (const GraphicsNode* above = parent; above; above = above->parent) rect_intersect(r, above->rect);
    return r;
}

// ---- What is to be drawn again

bool GraphicsNode::invalidateRect(const Rect& area) {
    layout_assert_locked(this);
    Rect r = area;
    // A hidden node can skip the note, because setVisible invalidates all of it when it is shown.
    if (!visible || !rect_intersect(r, rect)) return false;
    // The older area may date from before a move, so it is clipped to the present rectangle first,
    // and dropped if nothing is left. The union is one bounding box: {0, 0, 10, 10} and {50, 50,
    // 10, 10} become {0, 0, 60, 60}.
    if (dirty && rect_intersect(dirtyRect, rect)) rect_union(r, dirtyRect);
    dirty = true;
    dirtyRect = r;
    return true;
}

bool GraphicsNode::invalidateRelRect(const Rect& area) { return invalidateRect(moved(area, rect.x, rect.y)); }

// The area shows something else now: that is for the parent to draw.
void GraphicsNode::damage(const Rect& area) {
    if (parent) parent->invalidateRect(area);
}

void GraphicsNode::markChildrenChanged(bool order) {
    layout_assert_locked(this);
    childrenChanged = true;
    // Or-ed, so that a later change without a new order can't cancel a sort that is still due.
    orderChanged |= order;
    for (GraphicsNode* child : *visibleChildren) child->siblingsChanged = true;
}

void GraphicsNode::markGeometryChanged(bool order) {
    geometryChanged = true;
    if (parent) parent->markChildrenChanged(order);
}

// ---- Geometry

void GraphicsNode::moveBy(s64 dx, s64 dy) {
    // Goes through `children`, so hidden descendants are in the right place when they are shown
    // later. Each node gets its own onMoved.
    rect = moved(rect, dx, dy);
    onMoved();
    for (GraphicsNode* child : *children) child->moveBy(dx, dy);
}

// The common part of the setters, which compare first and call onMoved and onResized afterwards.
// Descendants shift by the same difference: from x 100 to 130, a child at 110 goes to 140.
void GraphicsNode::place(const Rect& r) {
    layout_assert_locked(this);
    const s64 dx = s64(r.x) - rect.x, dy = s64(r.y) - rect.y;
    // Before `rect` changes, because the parent has to draw what the old place uncovers.
    damage(rect);
    rect = r;
    // A root has no parent to draw its new area, so it marks itself.
    parent ? damage(rect) : invalidate();
    if (dx || dy)
        for (GraphicsNode* child : *children) child->moveBy(dx, dy);
    markGeometryChanged(false);
}

void GraphicsNode::setRect(const Rect& r) {
    if (r == rect) return;
    place(r);
    onMoved();
    onResized();
}

void GraphicsNode::setPosition(Point p) {
    if (p == getPosition()) return;
    place({p.x, p.y, rect.w, rect.h});
    onMoved();
}

void GraphicsNode::setSize(s32 width, s32 height) {
    // Clamped before the comparison: a width of -5 counts as 0, and does nothing on a node that is
    // already 0 wide.
    const Rect r = {rect.x, rect.y, max(width, 0), max(height, 0)};
    if (r == rect) return;
    place(r);
    onResized();
}

void GraphicsNode::setRelRect(const Rect& r) { setRect(moved(r, parentPosition().x, parentPosition().y)); }
void GraphicsNode::setRelPosition(Point p) { setPosition(moved(p, parentPosition().x, parentPosition().y)); }

void GraphicsNode::setZOrder(s32 z) {
    layout_assert_locked(this);
    if (z == zOrder) return;
    zOrder = z;
    damage(rect);
    // With A, B, C at 0, 1, 0 the sorted list is A, C, B. When B drops to 0, the refilled list is
    // A, B, C, and the stable sort keeps it so.
    if (parent) parent->rebuildVisibleList();  // equals are to lie as they were added, not as last sorted
    markGeometryChanged(true);
    onZOrderChanged();
}

void GraphicsNode::setVisible(bool value) {
    layout_assert_locked(this);
    if (value == visible) return;
    visible = value;
    // A shown node draws itself. A hidden one is no longer visited by the pass, so the parent has
    // to draw what lay behind it.
    visible ? invalidate() : damage(rect);
    markGeometryChanged(true);
    if (parent) parent->rebuildVisibleList();
    onVisibilityChanged(visible);
}

// ---- The tree

void GraphicsNode::rebuildVisibleList() {
    // The result is in order of adding, not of z. Callers also mark the children as changed with
    // `order` true, or else the next pass might not sort them.
    layout_assert_locked(this);
    NodeList& shown = *visibleChildren;
    shown.count = 0;
    for (GraphicsNode* child : *children)
        if (child->visible && shown.count < shown.capacity) shown.nodes[shown.count++] = child;
}

// Overwrites the child's parent without telling an earlier one, so the child has to be detached
// before.
bool GraphicsNode::addAbsChild(GraphicsNode* child) {
    layout_assert_locked(this);
    if (children->count == children->capacity) {
        kprintf("\n\nGraphicsNode[%s]: not enough memory to add child[%s]\n\n", getTypeName(),
                child->getTypeName());
        return false;
    }
    children->nodes[children->count++] = child;
    child->parent = this;
    child->invalidate();
    rebuildVisibleList();
    markChildrenChanged(true);
    return true;
}

bool GraphicsNode::addRelChild(GraphicsNode* child) {
    if (!addAbsChild(child)) return false;
    child->moveBy(rect.x, rect.y);
    // Again, because addAbsChild noted the rectangle before the move: a child at (10, 10) in a
    // parent at (100, 200) is dirty at (110, 210).
    child->invalidate();
    return true;
}

void GraphicsNode::removeChild(GraphicsNode* child) {
    layout_assert_locked(this);
    GraphicsNode** const at = children->find(child);
    if (at == children->end()) return;
    invalidateRect(child->rect);
    // Closes the gap and keeps the order of adding, on which the order of equal z depends.
    std::copy(at + 1, children->end(), at);
    --children->count;
    child->parent = nullptr;
    rebuildVisibleList();
    markChildrenChanged(true);
}

void GraphicsNode::removeAllChildren() {
    layout_assert_locked(this);
    children->count = visibleChildren->count = 0;
    invalidate();
    markChildrenChanged(true);
}

void GraphicsNode::detach() {
    if (parent) parent->removeChild(this);
    // Needed even after removeChild, which returns early if the parent no longer lists this node,
    // as after removeAllChildren.
    parent = nullptr;
}

// ---- Searching

GraphicsNode* GraphicsNode::findAncestorOfType(u32 typeId) {
    GraphicsNode* node = this;
    while (node && node->getTypeId() != typeId) node = node->parent;
    return node;
}

bool GraphicsNode::isDescendantOf(const GraphicsNode* node) const {
    // A node is not its own descendant, and a null `node` gives false.
    return parent && (parent == node || parent->isDescendantOf(node));
}

bool GraphicsNode::hasName(const char* text) const { return std::strcmp(name, text) == 0; }

GraphicsNode* GraphicsNode::findChildById(u32 childId) const {
    for (GraphicsNode* child : *children)
        if (child->id == childId) return child;
    return nullptr;
}

GraphicsNode* GraphicsNode::findChildByName(const char* text) const {
    for (GraphicsNode* child : *children)
        if (child->hasName(text)) return child;
    return nullptr;
}

GraphicsNode* GraphicsNode::deepestAt(Point p) {
    // In list order, so of two overlapping children the lower one wins, unlike in pickChildAt.
    // Once inside a child, the search doesn't return to its siblings.
    for (GraphicsNode* child : *visibleChildren)
        if (holds(child->rect, p)) return child->deepestAt(p);
    return this;
}

GraphicsNode* GraphicsNode::pickChildAt(Point p) const {
    for (s32 i = visibleChildren->count; i-- > 0;) {
        GraphicsNode* const child = visibleChildren->nodes[i];
        if (child->isPickable() && holds(child->rect, p)) return child;
    }
    return nullptr;
}

bool GraphicsNode::anyDirty() const {
    return dirty || std::ranges::any_of(*visibleChildren, &GraphicsNode::anyDirty);
}

// ---- Video below and above

bool GraphicsNode::containsVideo() const {
    return hasVideo || std::ranges::any_of(*visibleChildren, &GraphicsNode::containsVideo);
}

// Looks at each level up to the root for video in the parent itself or in a sibling further down.
// A sibling counts as soon as its rectangle overlaps, even if the video inside it lies elsewhere,
// so the answer leans towards true.
bool GraphicsNode::isOverVideo() const {
    if (!parent) return false;
    if (parent->hasVideo) return true;
    for (const GraphicsNode* below : *parent->visibleChildren) {
        if (below == this) break;
        if (rect_overlaps(below->rect, rect) && below->containsVideo()) return true;
    }
    return parent->isOverVideo();
}

static void set_under_video(GraphicsNode* node) {
    node->underVideo = true;
    for (GraphicsNode* child : *node->children) set_under_video(child);
}

// Starts from the videos among the direct visible children and climbs to the root from each. At
// every level it marks the lower siblings, with their whole subtrees, that overlap the video's own
// rectangle. It sets flags and clears none, and relies on sorted lists.
void GraphicsNode::markUnderVideo() {
    for (const GraphicsNode* video : *visibleChildren) {
        if (!video->hasVideo) continue;
        for (const GraphicsNode* node = video; node->parent; node = node->parent) {
            for (GraphicsNode* below : *node->parent->visibleChildren) {
                if (below == node) break;
                if (rect_overlaps(below->rect, video->rect)) set_under_video(below);
            }
        }
    }
}

// ---- Telling all

void GraphicsNode::broadcastEvent(const LayoutEvent& event) {
    layout_assert_locked(this);
    onEvent(event);
    // The end of the list is fixed when the loop starts, so a handler must not add or remove nodes
    // here.
    for (GraphicsNode* child : *children) child->broadcastEvent(event);
}

void GraphicsNode::notifyCanvasChanged() {
    layout_assert_locked(this);
    onCanvasChanged();
    for (GraphicsNode* child : *children) child->notifyCanvasChanged();
}

// ---- Reports

void GraphicsNode::fillInfo(NodeInfo* info) {
    // Linking the records into a tree is left to the caller.
    info->next = info->firstChild = nullptr;
    info->node = this;
    info->typeId = getTypeId();
    info->id = id;
    std::memcpy(info->name, name, sizeof name);
    // Under a root at x 1920, a child at x 2000 is reported as 2000, and a grandchild at 2010 as
    // 10.
    info->rect = parent && parent->parent ? getRelRect() : rect;
    info->zOrder = zOrder;
    info->aspectRatio = aspectRatio;
    // Points to the binding's own record, which is not copied.
    info->data = binding ? binding->getProps() : nullptr;
}

void GraphicsNode::dump() const {
    kprintf("type:     %s\n", getTypeName());
    kprintf("name:     ");
    utf8_print(name);
    putchar('\n');
    kprintf("output:   %d\n", output);
    kprintf("parent:   %d\n", parent ? parent->id : 0);
    kprintf("visible:  %s\n", visible ? "true" : "false");
    kprintf("rect:     [%d, %d, %d, %d]\n", rect.x, rect.y, rect.w, rect.h);
    kprintf("z order:  %d\n", zOrder);
    kprintf("children: %d\n", children->count);
}

void GraphicsNode::dumpChildren() const {
    kprintf("BEGIN CHILDREN %s\n", getTypeName());
    for (s32 i = 0; i < children->count; ++i)
        kprintf("CHILD[%d] = %s\n", i, children->nodes[i]->getTypeName());
    puts("END CHILDREN");
}

}  // namespace mv
