/*
 * Draws a box whose look `update` works out from the theme, its own styles and an alarm level, and
 * keeps for `draw` and `isOpaque`.
 */
#include "layout/objects/rect_obj.h"

#include <utility>

#include "layout/objects/drawing.h"

namespace mv {

void RectObj::reset() {
    clearThemeOverrides();
    _level = _requestedLevel = LEVEL_NORMAL;
}

void RectObj::update(u32, float) {
    // Taking the level sets it back to normal, so an alarm that is not requested again before the
    // next pass is gone from the look.
    const u32 level = std::exchange(_requestedLevel, LEVEL_NORMAL);
    // The theme is asked first, so that its mark is used up even when the level has changed as
    // well.
    if (!takeThemeChange(output) && level == _level) return;
    _level = level;
    _look = composeStyle(getLayoutTheme(output)->rect, level);
    invalidate();
}

bool RectObj::isOpaque(const Rect& area) const {
    return _look.bgColour.isOpaque() && boxCovers(rect, _look.radius, area);
}

void RectObj::draw(const Rect&) {
    const DrawScope scope(rect);
    Graphics::setAlphaBlendMode(BLEND_COMPOSITE);  // video shows through a translucent box
    fillBox(rect, _look.radius, _look.bgColour);
    frameBox(rect, _look.radius, _look.bevel(), _look.bdrWidth, _look.bdrColour);
}

NodeInfo* RectObj::getProperties() {
    fillInfo(&_info);
    _info.styles = ownStyles();
    return &_info;
}

}  // namespace mv
