// The second base of an object whose look comes from the display's theme, except where its layout gives one.
// It holds just what the layout gave. Setters draw nothing: the object's `update` asks `takeThemeChange`, and
// then composes its look anew.
#pragma once
#include "layout/layout_theme.h"

namespace mv {

class Styled {
  public:
    // All at once, in place of those before. What this kind of object does not take is left out.
    void setStyles(const Styles& styles);
    void clearThemeOverrides() { setStyles({}); }

    // A level's values count while it is enabled, and the normal one too. There are four levels.
    void setStyleEnabled(u32 level, bool enabled) { changeStyle(level).enabled = enabled; }
    void setStyleBg(u32 level, Colour colour) { changeStyle(level).set(KEY_BG_COLOUR, colour); }
    void setStyleBdr(u32 level, Colour colour) { changeStyle(level).set(KEY_BDR_COLOUR, colour); }
    void setStyleBdrWidth(u32 level, s32 width) { changeStyle(level).set(KEY_BDR_WIDTH, width); }
    void setStyleBdrShape(u32 level, s32 shape) { changeStyle(level).set(KEY_BDR_SHAPE, shape); }
    void setStyleBdrElevation(u32 level, s32 value) { changeStyle(level).set(KEY_BDR_ELEVATION, value); }
    void setStyleRadius(u32 level, s32 radius) { changeStyle(level).set(KEY_RADIUS, radius); }
    Style& changeStyle(u32 level = LEVEL_NORMAL) {  // for any key
        _themeDirty = true;
        return _own[level];
    }

    const Styles& ownStyles() const { return _own; }

  protected:
    // The keys that have a value at each alarm level, and those that have one for all.
    Styled(StyleKeys levelKeys, StyleKeys commonKeys) : _levelKeys(levelKeys), _commonKeys(commonKeys) {}
    ~Styled() = default;

    void markThemeDirty() { _themeDirty = true; }
    bool takeThemeChange(u32 display);  // true once after a setter, and after a new theme

    Style composeStyle(const Style& theme) const;  // of the normal level
    // As boxes and video windows do it: an alarm style of their own replaces the theme's.
    Style composeStyle(const Styles& theme, u32 level) const;

  private:
    const StyleKeys _levelKeys, _commonKeys;
    Styles _own;
    bool _themeDirty = true;
    u32 _themeChanges = 0;  // that it has seen
};

// The member "theme" of a window, if the normal level is enabled.
void writeOwnStyles(JsonWriter& writer, const Styles& styles);

}  // namespace mv
