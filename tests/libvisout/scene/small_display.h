// A canvas of 200 x 100 at (1000, 500) on the wall, with a root and a cursor, and passes at the test's call.
#pragma once
#include <vector>

#include "libvisout/scene/render_tree.h"
#include "libvisout/src/oxu/graphics.h"
#include "tests/libvisout/scene/logged_node.h"

namespace mv {

struct SmallDisplay {
    static constexpr s32 X = 1000, Y = 500;
    static Rect at(s32 x, s32 y, s32 w, s32 h) { return {X + x, Y + y, w, h}; }

    SmallDisplay() {
        GfxCanvas::releaseAll();
        canvas.setup(X, Y, 0, 0, 200, 100);
        Graphics::init();
        root.invalidate();
    }
    std::string pass() {  // who was drawn
        LoggedNode::take_log();
        canvas.clearDirty();
        renderTree(&root, &cursor, &canvas, 20, 0.02f);
        Graphics::flush();
        return LoggedNode::take_log();
    }
    std::vector<Rect> dirty() const {
        return {&canvas.getDirtyRect(0), &canvas.getDirtyRect(0) + canvas.getDirtyCount()};
    }
    u32 pixel(s32 x, s32 y) const { return canvas.line(y)[x].word; }

    GfxCanvas& canvas = GfxCanvas::canvases()[0];
    LoggedNode root{"root", at(0, 0, 200, 100), nullptr, Colour::BLUE};
    Cursor cursor;
};

}  // namespace mv
