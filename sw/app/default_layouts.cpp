/*
 * Picks a layout file by number, reads it from the flash archive and hands its text to LayoutMgr
 * for one display.
 */
#include "sw/app/default_layouts.h"

#include <iterator>

#include "fs/flash/archive.h"
#include "layout/layout_mgr.h"
#include "zyk/kprintf.h"

namespace mv {

static constexpr const char* layouts[] = {"layout_fullscreen.json", "layout_2x2.json", "layout_3x3.json",
                                          "layout_4x4.json", "layout_demo.json"};

void load_default_layout(s32 display, s32 layout) {
    constexpr s32 DISPLAYS = MAX_DISPLAYS, LAYOUTS = std::size(layouts);
    kprintf("Load default layout %d on display %d\n", layout, display);
    if (display < 1 || display > DISPLAYS) return;
    if (layout < 1 || layout > LAYOUTS) {
        puts("Error: invalid layout number.");
        return;
    }
    // Both numbers are in range by now, so the subtractions below can't go under 0: layout 2 opens
    // layouts[1], "layout_2x2.json".
    comp_handle_t file;
    if (comp_archive.open(&file, layouts[layout - 1]) < 0) {
        puts("Error: could not load default layout!");
        return;
    }
    // These 64 KB lie on the calling thread's stack, which needs room for them.
    char text[65536];
    const int length = comp_archive.read(&file, 0, text, sizeof text);
    if (length <= 0) {
        puts("Error: could not read from default layout!");
        return;
    }
    char errors[1024] = "";
    LayoutMgr::setLayout(u32(display - 1), text, u32(length), SCALE_FIT, errors, sizeof errors);
}

}  // namespace mv
