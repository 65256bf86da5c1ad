/*
 * Runs a pass over a display's tree: it updates the visible nodes, settles which are covered by
 * opaque ones, and draws the dirty areas again. The dirty flags drive it: they first cast doubt on
 * the occlusion flags, are then clipped and pruned, go into the canvas's list, and are cleared as
 * their nodes are drawn. To draw an area, the pass climbs to a level with something opaque behind
 * it and draws from there upwards. computeVisibleRegion stands apart and asks isOpaque afresh.
 */
#include "libvisout/scene/render_tree.h"

#include <algorithm>
#include <span>

#include "libvisout/scene/layout_calls.h"
#include "libvisout/src/oxu/graphics.h"

namespace mv {

static bool renderStarted, showDirtyRects;

bool isRenderStarted() { return renderStarted; }
void setShowDirtyRects(bool on) { showDirtyRects = on; }

using Nodes = std::span<GraphicsNode* const>;

static Nodes shownIn(const GraphicsNode* node) {
    return {node->visibleChildren->begin(), node->visibleChildren->end()};
}
// A root and a hidden node have no siblings.
static Nodes siblingsBelow(const GraphicsNode* node) {
    // A hidden node is not in the list: `find` would return the end, and all siblings would count
    // as below it.
    if (!node->parent || !node->visible) return {};
    const NodeList& all = *node->parent->visibleChildren;
    return {all.begin(), all.find(node)};
}
static Nodes siblingsAbove(const GraphicsNode* node) {
    if (!node->parent) return {};
    const NodeList& all = *node->parent->visibleChildren;
    GraphicsNode** const at = all.find(node);
    return at == all.end() ? Nodes{} : Nodes{at + 1, all.end()};
}

// Each node before its children. `visit` may show and hide nodes.
template <class Visit>
static void forVisible(GraphicsNode* node, Visit visit) {
    visit(node);
    const NodeList& shown = *node->visibleChildren;
    // By index, with the count read each round, because a visit can refill this very list.
    for (s32 i = 0; i < shown.count; ++i) forVisible(shown.nodes[i], visit);
}

// ---- Who covers whom

void sortVisibleChildren(GraphicsNode* node) {
    // An insertion sort, stable because it swaps only on a strictly greater z: 2, 0, 2, 1 becomes
    // 0, 1, 2, 2 with the two 2s in their old order.
    const NodeList& shown = *node->visibleChildren;
    for (s32 i = 1; i < shown.count; ++i)
        for (s32 k = i; k > 0 && shown.nodes[k - 1]->zOrder > shown.nodes[k]->zOrder; --k)
            std::swap(shown.nodes[k - 1], shown.nodes[k]);
}

bool hasCoveringChild(const GraphicsNode* node) {
    // One child has to cover the node alone; two opaque halves don't count.
    return std::ranges::any_of(shownIn(node), [&](const GraphicsNode* child) {
        return child->rect == node->rect && child->isOpaque(node->rect);
    });
}

bool isCoveredBySibling(const GraphicsNode* node) {
    return std::ranges::any_of(siblingsBelow(node), [&](const GraphicsNode* below) {
        return rect_contains(node->rect, below->rect) && below->isOpaque(node->rect);
    });
}

// A dirty node may have turned opaque or translucent, and so may all inside it, with a new theme.
static void doubtOcclusion(GraphicsNode* node) {
    if (!node->dirty) {
        for (GraphicsNode* child : shownIn(node)) doubtOcclusion(child);
        return;
    }
    // Hidden nodes are left out; they keep their own flags until they are shown.
    forVisible(node, [](GraphicsNode* inside) { inside->childrenChanged = inside->siblingsChanged = true; });
    if (!node->parent) return;
    node->parent->childrenChanged = true;
    // Only a sibling that lies wholly inside this node can be covered by it, so the others keep
    // their answer.
    for (GraphicsNode* sibling : shownIn(node->parent))
        if (rect_contains(sibling->rect, node->rect)) sibling->siblingsChanged = true;
}

static void settleOcclusion(GraphicsNode* node) {
    // Sorted first, since "below" means earlier in the list. The walk visits a parent before its
    // children, so their siblings are in order when they ask.
    if (node->childrenChanged && node->orderChanged) sortVisibleChildren(node);
    if (node->geometryChanged || node->childrenChanged) node->coveredByChild = hasCoveringChild(node);
    if (node->siblingsChanged) node->coveredBySibling = isCoveredBySibling(node);
    node->geometryChanged = node->childrenChanged = node->siblingsChanged = false;
}

static void subtractOpaque(Nodes nodes, RectList* list) {
    for (const GraphicsNode* node : nodes) {
        // An opaque node hides its whole clipped rectangle, so its children can add nothing. A
        // translucent one hides only what opaque descendants do.
        if (node->isOpaque(node->rect))
            RectList_subtract(list, node->getClippedRect());
        else
            subtractOpaque(shownIn(node), list);
    }
}

void computeVisibleRegion(const GraphicsNode* node, RectList* list) {
    list->size = 0;
    const Rect shown = node->getClippedRect();
    if (shown.w <= 0 || shown.h <= 0) return;
    RectList_insert(list, shown);
    subtractOpaque(shownIn(node), list);
    // What lies above an ancestor lies above this node too. An opaque sibling over the right half
    // of {0, 0, 100, 100} leaves {0, 0, 50, 100}.
    for (; node; node = node->parent) subtractOpaque(siblingsAbove(node), list);
}

// ---- Drawing

static void drawSubtree(GraphicsNode* node, const Rect& area);

static void drawOverlapping(Nodes nodes, const Rect& area) {
    for (GraphicsNode* node : nodes)
        if (rect_overlaps(node->rect, area)) drawSubtree(node, area);
}

static void drawSubtree(GraphicsNode* node, const Rect& area) {
    // The node's own pixels would all be replaced by the opaque child.
    if (!node->coveredByChild) {
        Graphics::makeRoom();
        node->draw(area);
    }
    if (shownIn(node).empty()) return;
    Rect inside = area;
    rect_intersect(inside, node->rect);
    Graphics::pushChildClipRect(inside);
    drawOverlapping(shownIn(node), inside);
    Graphics::popClipRect();
}

static void drawAbove(const GraphicsNode* node, const Rect& area) {
    // From the inside out, which is also from the bottom to the top.
    for (; node; node = node->parent) drawOverlapping(siblingsAbove(node), area);
}

void drawUncovered(GraphicsNode* node, const Rect& area) {
    drawOverlapping(shownIn(node), area);
    drawAbove(node, area);
}

// The area lies inside the node and all its ancestors.
static void drawDirty(GraphicsNode* node, const Rect& area) {
    const bool alone = !node->parent || node->isOpaque(area);
    // Translucent pixels need what is behind them drawn first, so the area passes to the parent. A
    // label on an opaque panel ends up as a drawing of the panel, limited to the label's area.
    if (!alone && !node->coveredBySibling) return drawDirty(node->parent, area);
    Graphics::pushChildClipRect(area);
    if (alone) {
        drawSubtree(node, area);
        drawAbove(node, area);
    } else {
        // An opaque sibling below fills the area, so the parent's own drawing can be left out.
        drawUncovered(node->parent, area);
    }
    Graphics::popClipRect();
}

// ---- The pass

// An area is drawn with all that shows there, so one that lies inside another is not drawn a second time.
static void prune(GraphicsNode* root) {
    static GraphicsNode* all[GfxCanvas::MAX_DIRTY];
    u32 count = 0;
    forVisible(root, [&](GraphicsNode* node) {
        // Clipping gives drawDirty the area it requires; a node with nothing left is no longer
        // dirty.
        if (node->dirty) node->dirty = rect_intersect(node->dirtyRect, node->getClippedRect());
        // Nodes beyond the array stay dirty and are drawn without pruning.
        if (node->dirty && count < std::size(all)) all[count++] = node;
    });
    const Nodes dirty(all, count);
    for (GraphicsNode* node : dirty) {
        node->dirty = std::ranges::none_of(dirty, [=](const GraphicsNode* other) {
            // Asking `other->dirty` keeps one of two equal areas: the first is dropped for the
            // second, which then finds the first no longer dirty.
            return other != node && other->dirty && rect_contains(node->dirtyRect, other->dirtyRect);
        });
    }
}

static void outlineDirtyRects(GfxCanvas* canvas) {
    if (canvas->getDirtyCount() == 0) return;
    Graphics::pushOffset({canvas->x, canvas->y});
    for (u32 i = 0; i < canvas->getDirtyCount(); ++i)
        Graphics::drawRect(canvas->getDirtyRect(i), 1, Colour::GREEN);
    Graphics::popOffset();
    canvas->clearDirty();
    canvas->markAllDirty();
}

void renderTree(GraphicsNode* root, Cursor* cursor, GfxCanvas* canvas, u32 ms, float seconds) {
    layout_assert_locked(root);
    renderStarted = true;
    forVisible(root, [=](GraphicsNode* node) { node->update(ms, seconds); });
    // Before prune, which clears flags that this step still needs.
    doubtOcclusion(root);
    prune(root);
    forVisible(root, [=](GraphicsNode* node) {
        if (node->dirty) canvas->addDirtyRect(node->dirtyRect);
    });
    canvas->sortDirty();
    // Before drawing, which reads the covered flags.
    forVisible(root, settleOcclusion);

    Graphics::setRenderTarget({canvas->x, canvas->y}, canvas->surface());
    // The saved pixels are those of the last pass; put back later, they would overwrite new ones.
    cursor->erase(canvas);
    forVisible(root, [](GraphicsNode* node) {
        // A copy, so that the area stays fixed if a node changes its dirtyRect while it draws.
        if (node->dirty) drawDirty(node, Rect(node->dirtyRect));
        node->dirty = false;
    });
    cursor->draw(canvas);
    if (showDirtyRects) outlineDirtyRects(canvas);
}

}  // namespace mv
