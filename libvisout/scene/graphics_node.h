// The node of a display's scene graph, and the base of every object on it. A node notes what has to be drawn
// again, and renderTree draws it. Fields are for reading: change them through the operations, with the lock
// of the node's display held.
#pragma once
#include "libvisout/scene/layout_event.h"
#include "libvisout/scene/node_info.h"
#include "libvisout/src/oxu/surface.h"

namespace mv {

struct NodeList {
    s32 count, capacity;
    GraphicsNode** nodes;

    GraphicsNode** begin() const { return nodes; }
    GraphicsNode** end() const { return nodes + count; }
    GraphicsNode** find(const GraphicsNode* node) const;  // end() if it is not there
};

class GraphicsNode {
  public:
    static constexpr u32 TYPE_UNKNOWN = 10;  // of nodes that no layout creates

    u32 id = 0;                          // unique on its display; 0: no layout addresses it
    char name[NODE_NAME_SIZE + 1] = {};  // always terminated
    GraphicsNode* parent = nullptr;
    Rect rect = {};  // on the wall, not in the parent
    s32 zOrder = 0;  // the higher of two siblings lies on top
    u32 output = 0;  // its display
    AspectRatio aspectRatio = {};
    DataBinding* binding = nullptr;
    bool visible = true;
    bool hasVideo = false;
    bool underVideo = false;

    // For the next pass. It never clears orderChanged.
    bool geometryChanged = true, childrenChanged = false, siblingsChanged = false, orderChanged = false;
    // From the last pass: an opaque child has the same rectangle; an opaque sibling below contains it.
    bool coveredByChild = false, coveredBySibling = false;
    bool dirty = false;
    Rect dirtyRect = {};

    NodeList* const children;         // in the order in which they were added
    NodeList* const visibleChildren;  // a pass sorts them from the bottom to the top

    // ---- What an object supplies
    virtual void init() {}       // once, at start
    virtual void reset() = 0;    // to its defaults
    virtual void clearData() {}  // takes back what a data driver has written, and no setting
    virtual void detach();
    virtual u32 getTypeId() const { return TYPE_UNKNOWN; }
    virtual const char* getTypeName() const = 0;
    // Whether `draw` replaces every pixel of the area. When the answer changes, invalidate the node.
    virtual bool isOpaque(const Rect& area) const = 0;
    virtual bool isPickable() const { return true; }
    virtual void onEvent(const LayoutEvent& event) = 0;
    virtual void update(u32 ms, float seconds) = 0;  // each pass while visible, with the time since the last
    // Records through Graphics, inside `rect`, and leaves blend mode and clip as it found them.
    virtual void draw(const Rect& clip) = 0;
    virtual NodeInfo* getProperties() { return nullptr; }
    virtual void dump() const;
    virtual void onVisibilityChanged(bool /*visible*/) {}
    virtual void onMoved() {}
    virtual void onResized() {}
    virtual void onZOrderChanged() {}
    virtual void onCanvasChanged() {}

    // ---- These draw nothing again
    void initNode();  // for a new user: all but `output`, `hasVideo` and `orderChanged`
    void setId(u32 value) { id = value; }
    void setName(const char* text);
    void setOutput(u32 display) { output = display; }
    void setHasVideo(bool value) { hasVideo = value; }
    void setAspectRatio(AspectRatio value) { aspectRatio = value; }
    void setBinding(DataBinding* value) { binding = value; }
    Size getSize() const { return {rect.w, rect.h}; }
    Point getPosition() const { return {rect.x, rect.y}; }
    Rect getRelRect() const;
    Rect getClippedRect() const;  // what its ancestors leave of it

    // ---- To be drawn again. False: the node is hidden, or has nothing of the area.
    void invalidate() {
        dirty = true;
        dirtyRect = rect;
    }
    bool invalidateRect(const Rect& area);
    bool invalidateRelRect(const Rect& area);

    // ---- Geometry: descendants move along, and an unchanged value does nothing.
    void setRect(const Rect& r);
    void setRelRect(const Rect& r);
    void setPosition(Point p);
    void setRelPosition(Point p);
    void setSize(s32 width, s32 height);
    void setZOrder(s32 z);
    void setVisible(bool value);
    void moveBy(s64 dx, s64 dy);  // notes nothing for the next pass

    // ---- The tree. False: the list is full, which the console is told, and nothing has changed.
    bool addRelChild(GraphicsNode* child);  // its rectangle counts from this node's corner so far
    bool addAbsChild(GraphicsNode* child);
    void removeChild(GraphicsNode* child);
    void removeAllChildren();  // they are not told
    void rebuildVisibleList();
    void markChildrenChanged(bool order);
    void markGeometryChanged(bool order);

    GraphicsNode* findAncestorOfType(u32 typeId);  // beginning with this node
    bool isDescendantOf(const GraphicsNode* node) const;
    bool hasName(const char* text) const;
    GraphicsNode* findChildById(u32 childId) const;
    GraphicsNode* findChildByName(const char* text) const;
    GraphicsNode* deepestAt(Point p);
    GraphicsNode* pickChildAt(Point p) const;  // the topmost
    bool containsVideo() const;
    bool isOverVideo() const;  // then translucent pixels need BLEND_COMPOSITE
    void markUnderVideo();
    bool anyDirty() const;

    // Both reach this node and all its descendants, hidden ones too.
    void broadcastEvent(const LayoutEvent& event);
    void notifyCanvasChanged();

    void fillInfo(NodeInfo* info);
    void dumpChildren() const;

    GraphicsNode(const GraphicsNode&) = delete;
    GraphicsNode& operator=(const GraphicsNode&) = delete;

  protected:
    GraphicsNode();  // it can have no children: see ContainerNode
    GraphicsNode(NodeList* all, NodeList* shown) : children(all), visibleChildren(shown) {}
    ~GraphicsNode() = default;

  private:
    Point parentPosition() const { return parent ? parent->getPosition() : Point{}; }
    void place(const Rect& r);
    void damage(const Rect& area);
};

// A node with room for N children.
template <s32 N>
class ContainerNode : public GraphicsNode {
  protected:
    ContainerNode() : GraphicsNode(&_all, &_shown) {}
    ~ContainerNode() = default;

  private:
    GraphicsNode *_allNodes[N] = {}, *_shownNodes[N] = {};
    NodeList _all = {0, N, _allNodes}, _shown = {0, N, _shownNodes};
};

}  // namespace mv
