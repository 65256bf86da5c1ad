/*
 * Holds what a layout gave an object as its own look, filtered by the keys it takes, and lays it
 * over the theme's.
 */
#include "layout/objects/styled.h"

#include <utility>

namespace mv {

void Styled::setStyles(const Styles& styles) {
    for (u32 level = 0; level < NUM_ALARM_LEVELS; ++level) {
        // Common keys are accepted at the normal level alone; an alarm level keeps just those that
        // vary by level.
        const StyleKeys keys = level == LEVEL_NORMAL ? _levelKeys | _commonKeys : _levelKeys;
        Style& own = changeStyle(level) = styles[level];
        // A level without keys cannot be enabled, and one that is off keeps none of its given
        // keys.
        own.enabled &= keys != 0;
        own.given &= own.enabled ? keys : 0;
    }
}

// Counting, and not isChanged, also serves an object that was not drawn in the pass that brought the theme.
bool Styled::takeThemeChange(u32 display) {
    const u32 changes = LayoutTheme::getChangeCount(display);
    if (std::exchange(_themeChanges, changes) != changes) _themeDirty = true;
    return std::exchange(_themeDirty, false);
}

Style Styled::composeStyle(const Style& theme) const {
    Style style = theme;
    if (_own[LEVEL_NORMAL].enabled) style.overlay(_own[LEVEL_NORMAL]);
    return style;
}

// While the normal level has no style of its own, own alarm styles are ignored and the theme's
// alarm style gives just the level keys. Otherwise one alarm style goes on top: the object's if
// enabled, else the theme's.
Style Styled::composeStyle(const Styles& theme, u32 level) const {
    Style style = composeStyle(theme[LEVEL_NORMAL]);
    if (!_own[LEVEL_NORMAL].enabled)
        style.take(theme[level], _levelKeys);
    else if (_own[level].enabled)
        style.overlay(_own[level]);
    else if (theme[level].enabled)
        style.overlay(theme[level]);
    return style;
}

void writeOwnStyles(JsonWriter& writer, const Styles& styles) {
    if (!styles[LEVEL_NORMAL].enabled) return;
    writer.beginObject("theme");
    styles[LEVEL_NORMAL].writeGiven(writer);
    writeAlarmStyles(writer, styles);
    writer.endObject();
}

}  // namespace mv
