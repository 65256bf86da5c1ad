// The look of a display where its layout gives none. Objects read it under the display's lock, and learn of a
// new one in their `update`: isChanged holds for exactly one whole pass, the first that begins after `set`.
#pragma once
#include "libvisout/scene/background.h"

namespace mv {

struct LayoutTheme {
    BackgroundStyle background;

    void setDefaults();

    static void initAll();
    static void set(u32 display, const LayoutTheme& theme);  // takes the display's lock
    static bool isChanged(u32 display);

    // The renderer's: at the start and at the end of a pass.
    static void takeChanged();
    static void clearChanged();
    static void advanceBlink(float seconds);
};

const LayoutTheme* getLayoutTheme(u32 display);  // 0 to 3

}  // namespace mv
