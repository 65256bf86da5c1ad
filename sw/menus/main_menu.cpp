#include "sw/menus/main_menu.h"

#include "lib/util/format.h"
#include "sw/cardinfo.h"
#include "sw/menus/engineering/engineering_menu.h"
#include "sw/netcfg.h"
#include "zyk/kthread.h"

namespace mv {

static constexpr MenuItem network_menu = {.label = "Network Configuration",
                                          .handler = [](const MenuItem*) { return netcfg_show(); },
                                          .save = netcfg_save};
static constexpr MenuItem main_menu = {
    .label = "Main Menu", .children = {&network_menu, &display_menu, &umd_menu, &engineering_menu}};

static u32 cfg_client_thread(void*) {
    char title[60];
    ksnprintf(title, sizeof title, "(%s %s)", cardinfo_model_name(), cardinfo_build_version());
    menu_set_title(title);
    menu_run();
}

s32 cfg_client_init(s32 priority, s32) {
    static kthread_t thread;
    menu_set_root(&main_menu);
    kthread_create_stack(&thread, "cfg_client", priority, cfg_client_thread, nullptr, 0x40000);
    return 0;
}

}  // namespace mv
