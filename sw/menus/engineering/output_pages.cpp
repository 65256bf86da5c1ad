// Trying things on the outputs, and saving what they show.
#include <iterator>

#include "lib/dp/tav_dp.h"
#include "lib/output/display_output.h"
#include "lib/output/output_capture.h"
#include "sw/app/output_vertical_isr.h"
#include "sw/cardinfo.h"
#include "sw/menus/engineering/actions.h"
#include "sw/menus/engineering/prompts.h"
#include "sw/sdi/visout_hardware.h"
#include "sw/tav_dma.h"
#include "zyk/kprintf.h"

namespace mv {

void layer_alpha_prompt() {
    const u32 alpha = prompt_setting(" Choose a Layer Blending Alpha value (0-128) > ", 4);
    if (alpha == NO_NUMBER) return;
    kprintf("\nSetting Alpha = %d \n", alpha);
    visout::hw_set_layer_alpha(0, alpha);
}

void window_z_prompt() {
    for (u32 window = 0; window < 2; ++window) {
        kprintf(" Assign win%d z position > ", window + 1);
        const u32 z = prompt_setting(nullptr, 2);
        if (z == NO_NUMBER) continue;
        kprintf("\nSetting Win%d with Z = %d \n", window + 1, z);
        visout::hw_set_window_z(0, window, z);
    }
}

static s32 capture_prompt() {
    u32 output;
    if (!prompt_output(&output)) return -1;
    const u32 mode = prompt_decimal("Capture mode ? 0 - Single frame, 1 - Burst mode > ", 2);
    if (mode > 1) return menu_refuse("Invalid Mode choice");
    const u32 frames = mode ? prompt_decimal("Burst Mode Capture - Number of frames ? > ", 2) : 1;
    if (output_capture_busy())
        puts("The last capture is still running");
    else
        output_capture_request(output + 1, mode, frames);
    return 0;
}

s32 screenshot_prompt() {
    enum : u32 { CAPTURE = 1, EXIT };
    for (;;) {
        const u32 choice = prompt_decimal(
            "Welcome to Output Capture menu. Following are your options:\n 1) Capture output screenshot(s)\n"
            " 2) Exit menu \n > ",
            3);
        if (choice == EXIT) break;
        if (choice != CAPTURE)
            puts("Invalid option");
        else if (capture_prompt() < 0)
            return -1;
    }
    puts("Exiting...");
    return 0;
}

void interlace_show() {
    const u32 share = oisr_field_share();
    kprintf("Interlaced  = %u\n", any_output_interlaced());
    kprintf("Field Ratio = %u.%02u%%\n", share / 100, share % 100);
    oisr_field_stats_clear();
    kprintf("Field Error Count = %u\n", oisr_field_mismatch_count());
    oisr_field_mismatch_clear();
}

s32 vesa_prompt() {
    enum : u32 { SWITCH_RASTER = 1, READ_RESYNC_COUNT, LAST_OUTPUT = 2 };
    static constexpr char BYE[] = "Kay.. Bye ..";
    static constexpr u32 rasters[] = {0, 4, 1, 21, 61, 32};
    const u32 task =
        prompt_decimal("Select one: \n1) Switch to a VESA Raster\n2) Read DP Resync count\n> ", 3);
    if (task != SWITCH_RASTER && task != READ_RESYNC_COUNT) return menu_refuse(BYE);
    const u32 output = prompt_decimal("Which Output ? (starting from 0) \n> ", 2);
    if (output > LAST_OUTPUT || output >= cardinfo_num_video_outputs()) return menu_refuse(BYE);
    if (task == READ_RESYNC_COUNT) {
        kprintf("DP Re-sync count = %d\n",
                TAVDP::getInstance(output).get_dp_rport_config(RPORT_RESYNC_COUNT));
        return 0;
    }
    const u32 choice = prompt_decimal(
        "Which VESA raster ? \n1) XGA(1024x768) \n2) WXGA(1280x768) \n3) SXGA(1280x1024) \n"
        "4) WUXGA(1920x1200) \n5) WQHD(2560x1440) \n6) WQXGA(2560x1600) \n7) Sorry I am here by "
        "mistake..\n> ",
        2);
    if (choice < 1 || choice > std::size(rasters)) return menu_refuse(BYE);
    kprintf("Configuring Out %d for VESA sel = %d\n", output, choice);
    display_output_set_standard(output, rasters[choice - 1]);
    return 0;
}

}  // namespace mv
