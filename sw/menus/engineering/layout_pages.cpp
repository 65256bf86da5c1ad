// What the displays are made of: pixels, fonts, pictures, objects and their data drivers.
#include "bsp/serial/held_prints.h"
#include "layout/drivers/data_driver.h"
#include "layout/layout_mgr.h"
#include "layout/objects/video/video_display.h"
#include "layout/renderer.h"
#include "layout/resources/font_manager.h"
#include "layout/resources/image_manifest.h"
#include "libvisout/scene/background.h"
#include "libvisout/scene/layout_calls.h"
#include "libvisout/wall/display_wall_sys.h"
#include "sw/cardinfo.h"
#include "sw/menus/engineering/actions.h"
#include "sw/menus/engineering/prompts.h"
#include "zyk/kprintf.h"

namespace mv {

static constexpr char NO_DISPLAY[] = "Invalid display.";

// ---- Graphics

void show_fps_prompt() { LayoutMgr::setShowFps(menu_prompt_yes_no("Show FPS (y/n)")); }

s32 pixel_print(u32 display, s32 x, s32 y) {
    if (display >= cardinfo_num_video_outputs()) return menu_refuse(NO_DISPLAY);
    render_request_pixel_print(display, u32(x), u32(y));
    return 0;
}

s32 pixel_prompt() {
    kprintf("Display (0..%d) > ", MAX_DISPLAYS - 1);
    const u32 display = menu_prompt_uint(nullptr);
    const s32 x = menu_prompt_int("X > "), y = menu_prompt_int("Y > ");
    return pixel_print(display, x, y);
}

s32 font_test() {
    kprintf("Font (1..%d): ", FontManager::NUM_SLOTS);
    const u32 slot = menu_prompt_uint(nullptr) - 1;
    const Glyph* glyph = nullptr;
    if (slot < FontManager::NUM_SLOTS) {
        const mutex_guard guard(DisplayWallSys::canvasMutex());  // it may take the place of one being drawn
        glyph = FontManager::getGlyph({u16(slot), 0}, 'A');
    }
    if (!glyph) return menu_refuse("Failed to load glyph \"\"");
    kprintf("GLYPH[%p]\n", glyph);
    return 0;
}

static void print_pictures(ImageManifest::set_t set, const BitmapImage* (*find)(const u8*)) {
    puts("Images\n------");
    for (u32 slot = 0; slot < ImageManifest::NUM_SLOTS; ++slot) {
        u8 digest[32];
        const bool loaded = ImageManifest::getInfo(set, slot, digest);
        if (const BitmapImage* picture = loaded ? find(digest) : nullptr)
            kprintf("slot:%d loaded:%d alpha:%d size:%dx%d\n", slot + 1, loaded, picture->isRGBA32,
                    picture->surface.width, picture->surface.height);
        else
            kprintf("slot:%d no image\n", slot + 1);
    }
}
void images_show() { print_pictures(ImageManifest::IMAGE, ImageManifest::findImage); }
void video_loss_images_show() {
    print_pictures(ImageManifest::VIDEO_LOSS, ImageManifest::findVideoLossImage);
}

// ---- Objects

s32 background_prompt() {
    const u32 n = prompt_display();
    const held_prints page;
    const DisplayGuard display(n);
    if (!display.root) return menu_refuse("Error: invalid output!");
    display.root->dump();
    return 0;
}

s32 display_table_prompt() {
    const u32 display = prompt_display();
    if (display >= MAX_DISPLAYS) return menu_refuse(NO_DISPLAY);
    LayoutMgr::dumpDisplay(display);
    return 0;
}

void display_tables_dump() {
    for (u32 display = 0; display < MAX_DISPLAYS; ++display) {
        putchar('\n');
        LayoutMgr::dumpDisplay(display);
    }
}

s32 display_object_dump(u32 display, u32 id) {
    const held_prints page;
    const ObjectGuard guard(display, id);
    if (!guard.object) return menu_refuse("Object does not exist!");
    guard.object->dump();
    return 0;
}

s32 display_object_prompt() {
    const u32 display = prompt_display();
    return display_object_dump(display, menu_prompt_uint("Display object id > "));
}

s32 display_file_dump(u32 display) {
    if (display >= MAX_DISPLAYS) return menu_refuse(NO_DISPLAY);
    layoutNotImplemented();
    return 0;
}
s32 display_file_prompt() { return display_file_dump(prompt_display("Display Number")); }

void debug_labels_prompt() {
    VideoDisplay::showDebugLabels = menu_prompt_yes_no("Show video debug labels");
    kprintf("SET[%d]\n", VideoDisplay::showDebugLabels);
}
void debug_labels_show() { VideoDisplay::showDebugLabels = true; }

// ---- Data drivers

static s32 check_driver(u32 type) {
    return type < DataDriverMgr::getDriverCount() ? 0 : menu_refuse("Invalid choice!");
}

s32 driver_state_dump(u32 type) {
    if (check_driver(type) < 0) return -1;
    DataDriverMgr::dumpDriverObjects(type);
    return 0;
}

s32 driver_object_dump(u32 type, u32 number) {
    if (check_driver(type) < 0) return -1;
    DataDriverMgr::dumpDriverObject(type, number);
    return 0;
}

void driver_states_dump() {
    for (u32 type = 0; type < DataDriverMgr::getDriverCount(); ++type) {
        puts(DataDriverMgr::getDriverName(type));
        DataDriverMgr::dumpDriverObjects(type);
    }
}

static u32 prompt_driver() {
    puts("Choose a driver type:");
    for (u32 type = 0; type < DataDriverMgr::getDriverCount(); ++type)
        kprintf("  (%d) %s\n", type + 1, DataDriverMgr::getDriverName(type));
    return menu_prompt_uint("\n> ") - 1;
}

s32 driver_state_prompt() { return driver_state_dump(prompt_driver()); }

s32 driver_object_prompt() {
    const u32 type = prompt_driver();
    return check_driver(type) < 0 ? -1 : driver_object_dump(type, menu_prompt_uint("Object number > "));
}

}  // namespace mv
