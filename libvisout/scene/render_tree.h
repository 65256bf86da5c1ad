// One pass over a display's scene graph. It draws only what is dirty, each area from the lowest node that
// shows there, and adds the areas to the canvas's dirty list. The caller holds the display's lock, and plays
// the recording back afterwards.
#pragma once
#include "libvisout/scene/cursor.h"
#include "libvisout/scene/graphics_node.h"

namespace mv {

void renderTree(GraphicsNode* root, Cursor* cursor, GfxCanvas* canvas, u32 ms, float seconds);

bool isRenderStarted();
void setShowDirtyRects(bool on);  // outlines what each pass draws

// ---- Who covers whom
void sortVisibleChildren(GraphicsNode* node);
bool hasCoveringChild(const GraphicsNode* node);
bool isCoveredBySibling(const GraphicsNode* node);
void computeVisibleRegion(const GraphicsNode* node, RectList* list);  // what no opaque node hides of it
void drawUncovered(GraphicsNode* node, const Rect& area);             // all that lies above it

}  // namespace mv
