// Resolution and refresh rate of the outputs.
#include "libvisout/wall/display_wall_sys.h"
#include "libvisout/wall/gfx_canvas.h"
#include "libvisout/wall/gfxout_mgr.h"
#include "sw/menus/main_menu.h"
#include "sw/standards/raster_std.h"
#include "zyk/kprintf.h"

namespace mv {

constexpr u32 OUTPUTS = 4;

static s32 dump_outputs(const MenuItem*) {
    DisplayWallSys::instance().dumpConfig();
    GfxCanvas::dumpAll();
    GfxOutMgr::instance().dump();
    return 0;
}

static s32 show_canvases(const MenuItem*) {
    DisplayWallSys::instance().dumpCanvases();
    return 0;
}

static s32 set_resolution(const MenuItem*) {
    puts(" Index | Resolution");
    puts("-------|-----------");
    for (u32 i = 0; i < RASTERS; ++i) kprintf("    %2d | %s\n", i, raster_std_entry(i).name);
    putchar('\n');
    const u32 output = menu_prompt_uint("Output: ");
    if (output < 1 || output > OUTPUTS) return menu_refuse("Invalid output!");
    const u32 raster = menu_prompt_setting("Res: ");
    if (raster >= RASTERS) return menu_refuse("Invalid res!");
    DisplayWallSys::instance().changeMode(output - 1, raster, FRAME_RATES);
    return 0;
}

static s32 set_refresh_rate(const MenuItem*) {
    puts(" Index | Refresh");
    puts("-------|--------");
    for (u32 i = 0; i < FRAME_RATES; ++i) kprintf("    %2d | %s\n", i, frame_rate_name(i));
    putchar('\n');
    const u32 rate = menu_prompt_setting("Refresh rate: ");
    if (rate >= FRAME_RATES) return menu_refuse("Invalid refresh rate!");
    DisplayWallSys::instance().changeMode(0, RASTERS, rate);
    return 0;
}

static constexpr MenuItem items[] = {
    {"Dump Gfxout Info", MenuItem::ACTION, dump_outputs},
    {"Show Canvas Settings", MenuItem::ACTION, show_canvases},
    {"Set Resolution", MenuItem::ACTION, set_resolution},
    {"Set Refresh Rate", MenuItem::ACTION, set_refresh_rate},
};
constexpr MenuItem display_menu = {.label = "Display Subsystem",
                                   .children = {&items[0], &items[1], &items[2], &items[3]}};

}  // namespace mv
