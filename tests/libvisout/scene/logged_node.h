// A node that writes into one log what is called on it: "a:moved a:draw ".
#pragma once
#include <utility>

#include "tests/support/video/printed_rect.h"
#include "tests/support/video/scene.h"

namespace mv {

// The log is one static string for all nodes, so it shows the order of calls across the tree. It
// lasts until take_log empties it.
class LoggedNode : public TestBox {
  public:
    // The place is absolute. The parent keeps a pointer to this node, so it has to be built first.
    LoggedNode(const char* text, const Rect& place, GraphicsNode* above = nullptr,
               Colour fill = Colour::WHITE)
        : TestBox(place, fill) {
        setName(text);
        if (above) above->addAbsChild(this);
    }
    static std::string take_log() { return std::exchange(log, ""); }

    u32 getTypeId() const override { return type; }
    bool isPickable() const override { return pickable; }
    void onEvent(const LayoutEvent&) override { note(":event"); }
    void draw(const Rect& clip) override {
        note("");
        TestBox::draw(clip);
    }
    // Counted and not logged, so that the log of a pass lists only the nodes drawn.
    void update(u32, float) override { ++updates; }
    void onVisibilityChanged(bool shown) override { note(shown ? ":shown" : ":hidden"); }
    void onMoved() override { note(":moved"); }
    void onResized() override { note(":resized"); }
    void onZOrderChanged() override { note(":z"); }
    void onCanvasChanged() override { note(":canvas"); }

    u32 type = 2, updates = 0;
    bool pickable = true;

  private:
    // A draw passes an empty text and so leaves just the node's name.
    void note(const char* what) const { log += name + std::string(what) + " "; }
    static inline std::string log;
};

}  // namespace mv
