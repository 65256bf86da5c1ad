/*
 * Keeps one theme for each display and carries a new one through a drawing pass. A set only marks
 * the theme as pending; takeChanged turns that mark into the one that isChanged reports, and
 * clearChanged drops it when the pass ends. The blink animations run beside this: advanceBlink
 * moves them on, and the blink functions read a colour at the moment they have reached.
 */
#include "layout/layout_theme.h"

#include <utility>

#include "layout/layout_mgr.h"
#include "libvisout/scene/animation.h"
#include "zyk/kmutex.h"

namespace mv {

static struct {
    LayoutTheme current;
    bool pending;  // set since the running pass began
    bool changed;  // for the running pass
    u32 changeCount;
    ColourAnim blinkOnOff, blinkThrob;
} themes[MAX_DISPLAYS];

static void initBlink(ColourAnim& blink, s32 mode) {
    constexpr double PERIOD_S = 1.0;
    blink.init();
    blink.setMode(mode);
    blink.setPeriod(PERIOD_S);
}

void LayoutTheme::initAll() {
    for (auto& theme : themes) {
        theme.current.setDefaults();
        theme.pending = theme.changed = false;
        initBlink(theme.blinkOnOff, AnimCurve::STEP);
        initBlink(theme.blinkThrob, AnimCurve::COSINE);
    }
}

const LayoutTheme* getLayoutTheme(u32 display) { return &themes[display].current; }

// ---- Changes

void LayoutTheme::set(u32 display, const LayoutTheme& theme) {
    const DisplayGuard guard(display);
    // A display above 3 has no root, so it is turned away here before it can index the array.
    if (!guard.root) return;
    themes[display].current = theme;
    // Not `changed`: set in the middle of a pass, that would reach only the objects whose update
    // is still to come.
    themes[display].pending = true;
}

bool LayoutTheme::isChanged(u32 display) { return display < MAX_DISPLAYS && themes[display].changed; }
u32 LayoutTheme::getChangeCount(u32 display) { return themes[display].changeCount; }

// The display is invalidated here and not in `set`: it has to be drawn in the pass that sees the change.
void LayoutTheme::takeChanged() {
    for (u32 n = 0; n < MAX_DISPLAYS; ++n) {
        const DisplayGuard guard(n);
        // Under the lock, so a `set` falls wholly before or after this step. Two of them before
        // one pass count as one change, and the later theme wins.
        themes[n].changed = std::exchange(themes[n].pending, false);
        if (!themes[n].changed) continue;
        ++themes[n].changeCount;
        guard.root->invalidate();
    }
}

void LayoutTheme::clearChanged() {
    for (auto& theme : themes) theme.changed = false;
}

// ---- Blinking

void LayoutTheme::advanceBlink(float seconds) {
    for (auto& theme : themes) {
        theme.blinkOnOff.advance(seconds);
        theme.blinkThrob.advance(seconds);
    }
}

Colour LayoutTheme::blinkBetween(u32 display, u32 blinkType, Colour a, Colour b) {
    if (blinkType != BLINK_ON_OFF && blinkType != BLINK_THROB) return a;
    ColourAnim& blink = blinkType == BLINK_ON_OFF ? themes[display].blinkOnOff : themes[display].blinkThrob;
    // All callers on a display share this animation, so each puts in its own colours just before
    // it reads.
    blink.setColours(a, b);
    return blink.current();
}

Colour LayoutTheme::blinkColour(u32 display, u32 blinkType, Colour colour) {
    Colour clear = colour;
    // Both ends have the same red, green and blue, so only the alpha differs between them.
    clear.setAlpha(0);
    return blinkBetween(display, blinkType, colour, clear);
}

// ---- For those who write layouts out

static kmutex_t dump_lock;

void LayoutTheme::initLock() { mutex_init(&dump_lock); }
void LayoutTheme::lockDump() { mutex_lock(&dump_lock); }
void LayoutTheme::unlockDump() { mutex_unlock(&dump_lock); }

void themeNotImplemented() { layoutNotImplemented(); }

}  // namespace mv
