#include "layout/layout_theme.h"

#include <utility>

#include "layout/layout_mgr.h"

namespace mv {

static struct {
    LayoutTheme current;
    bool pending;  // set since the running pass began
    bool changed;  // for the running pass
} themes[MAX_DISPLAYS];

void LayoutTheme::setDefaults() { background = {BACKGROUND_COLOUR, Colour::BLACK, {}}; }

void LayoutTheme::initAll() {
    for (auto& theme : themes) {
        theme.current.setDefaults();
        theme.pending = theme.changed = false;
    }
}

const LayoutTheme* getLayoutTheme(u32 display) { return &themes[display].current; }

void LayoutTheme::set(u32 display, const LayoutTheme& theme) {
    const DisplayGuard guard(display);
    if (!guard.root) return;
    themes[display].current = theme;
    themes[display].pending = true;
}

bool LayoutTheme::isChanged(u32 display) { return display < MAX_DISPLAYS && themes[display].changed; }

// The display is invalidated here and not in `set`: it has to be drawn in the pass that sees the change.
void LayoutTheme::takeChanged() {
    for (u32 n = 0; n < MAX_DISPLAYS; ++n) {
        const DisplayGuard guard(n);
        themes[n].changed = std::exchange(themes[n].pending, false);
        if (themes[n].changed) guard.root->invalidate();
    }
}

void LayoutTheme::clearChanged() {
    for (auto& theme : themes) theme.changed = false;
}

}  // namespace mv
