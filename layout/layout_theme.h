// The look of a display where its layout gives none. Objects read it under the display's lock, and learn of a
// new one in their `update`: isChanged holds for exactly one whole pass, the first that begins after `set`.
#pragma once
#include "layout/style.h"
#include "lib/util/lock_scope.h"
#include "libvisout/scene/background.h"

namespace mv {

enum label_class_t : u32 {
    CLASS_LABEL,
    CLASS_UMD,
    CLASS_DIGITAL_CLOCK,
    CLASS_FAULT,
    CLASS_TALLY,
    NUM_LABEL_CLASSES
};
constexpr const char* LABEL_CLASS_NAMES[] = {"label", "umd", "digital_clock", "fault", "tally"};
constexpr const char* labelClassName(u32 index) {
    return index < NUM_LABEL_CLASSES ? LABEL_CLASS_NAMES[index] : nullptr;
}

struct LayoutTheme {
    BackgroundStyle background = {};
    // What does not change with the alarm level, the blink type for one, is in the normal style.
    Styles video, rect, label[NUM_LABEL_CLASSES];
    Style analogClock, surSound, table;
    Style levelBar;  // bgColour lies behind its texts, and bdrWidth is that of an alarm's outline
    bool peakHold = false, peakMargin = false;  // of level bars

    void setDefaults();  // peakMargin and the surround sound's shapes and elevation have none: they stay

    static void initAll();
    // These two take the display's lock. After a syntax error the status is negative, and the theme is set as
    // far as it was read.
    static void set(u32 display, const LayoutTheme& theme);
    static int setFromJson(u32 display, u32 length, const char* json, u32 size, char* errors);
    static void writeDefault(JsonWriter& writer);  // as members of the open object

    static bool isChanged(u32 display);
    static u32 getChangeCount(u32 display);  // for those who may miss a pass; it grows as isChanged begins

    // The colour of the moment; without a blink type, the first.
    static Colour blinkBetween(u32 display, u32 blinkType, Colour a, Colour b);
    static Colour blinkColour(u32 display, u32 blinkType, Colour colour);  // and the same without alpha

    // The renderer's: at the start and at the end of a pass.
    static void takeChanged();
    static void clearChanged();
    static void advanceBlink(float seconds);

    // Held from the objects' getProperties until their records are written, and by a LayoutChange; taken
    // before a display's lock.
    static void initLock();
    static void lockDump();
    static void unlockDump();
};
using LayoutDumpGuard = LockScope<LayoutTheme::lockDump, LayoutTheme::unlockDump>;

const LayoutTheme* getLayoutTheme(u32 display);  // 0 to 3
void themeNotImplemented();

}  // namespace mv
