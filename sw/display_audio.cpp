/*
 * Keeps a source for each display and a flag that says it has yet to be reported; the reporter
 * calls display_audio_source_changed until it returns false, and puts a report that failed back
 * with display_audio_source_untold.
 */
#include "sw/display_audio.h"

#include <iterator>

#include "zyk/kprintf.h"

namespace mv {

static struct {
    u32 source;
    bool changed;
} displays[4];

void display_audio_sources_reset() {
    for (auto& display : displays) display = {};
}

void display_set_audio_source(u32 display, u32 source) {
    // Choosing the same source again is no change. After a reset this holds for source 0 too.
    if (display >= std::size(displays) || displays[display].source == source) return;
    displays[display] = {source, true};
}

bool display_audio_source_changed(u32* display, u32* source) {
    // The search starts at display 0 each time, so the lowest changed one is reported first.
    for (u32 i = 0; i < std::size(displays); ++i) {
        if (!displays[i].changed) continue;
        displays[i].changed = false;  // before the source is read: a later change is reported again
        *display = i;
        *source = displays[i].source;
        return true;
    }
    return false;
}

void display_audio_source_untold(u32 display) {
    if (display < std::size(displays)) displays[display].changed = true;
}

void display_audio_dump() {
    puts("Audio Manager");
    for (u32 i = 0; i < std::size(displays); ++i)
        kprintf("  Display %u audio:%u\n", i + 1, displays[i].source);
}

}  // namespace mv
