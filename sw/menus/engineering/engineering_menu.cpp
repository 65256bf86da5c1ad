#include "sw/menus/engineering/engineering_menu.h"

#include "bsp/board_support.h"
#include "layout/resources/font_manager.h"
#include "lib/j2k/encoder/j2k_encoder.h"
#include "libmv/protocols/names.h"
#include "mpi/core_control.h"
#include "mpi/sample_shm.h"
#include "mpi/services/json_rpc_shm.h"
#include "mpi/services/prot_shm.h"
#include "snmp/handlers.h"
#include "sw/card_status.h"
#include "sw/display_audio.h"
#include "sw/menus/engineering/actions.h"
#include "sw/menus/engineering/prompts.h"
#include "sw/sources/source_manager.h"
#include "zyk/kprintf.h"

namespace mv {

// ---- Entries of a few lines

static void version_prompt() {
    char line[1];
    version_show();
    kprintf("\nPress Enter to continue...");
    menu_read_line(line, sizeof line);
}

static void led_test() {
    puts("Running LED Hardware Test");
    card_status_request_led_test();
}

static void snmp_prints_toggle() {
    kprintf(" Previously ");
    puts(snmp_facade::snmp_debug_prints_show() ? "Disabling debug prints.." : "Enabling debug prints..");
    snmp_facade::snmp_debug_prints_toggle();
}

static void reboot_prompt() {
    constexpr u32 OTHER_CORE = 1;
    if (!menu_prompt_yes_no("Do you really want to reboot")) return;
    puts("\nShutting down CPU cores ..");
    if (!upgrade_in_progress) ecm_set_core_enable(OTHER_CORE, true);  // or the card would go on without it
    board_reset2();
}

void shm_test() { sample_shm_send_message("test share memory: hello world\n"); }

// clang-format off
static void summary_dump() {
    static constexpr char STARS[] = "*************************";
    static constexpr struct {
        const char* title;
        void (*print)();
    } sections[] = {
        {"VIDEO CONFIG",         video_config_dump},
        {"IP CONFIG",            ip_config_dump},
        {"TEMPERATURE",          temperatures_show},
        {"SFP STATUS",           sfp_types_dump},
        {"ASID MANAGER",         asid_state_dump},
        {"SD RAM PERFORMANCE",   sdram_performance_show},
        {"SOURCE MANAGER",       srcmgr_dump},
        {"INPUT NAMES",          input_names_dump},
        {"GENLOCK DEBUG",        genlock_status_show},
        {"FPGA BUILD INFO",      fpga_build_show},
        {"DISPLAY OBJECT TALBE", display_tables_dump},
        {"ALL DRIVER STATES",    driver_states_dump},
    };
    for (const auto& section : sections) {
        kprintf("%s\n* %-22s*\n%s\n", STARS, section.title, STARS);
        section.print();
        putchar('\n');
    }
}

// ---- The tree

constexpr auto ACTION = MenuItem::ACTION;
template <theme_page_t page>
constexpr auto theme = run_unless_safe<[] { return theme_prompt(page); }>;

static constexpr MenuItem asid_items[] = {
    {"Dump AsidMgr state",              ACTION, run_unless_safe<asid_state_dump>},
    {"Dump AsidMgr space",              ACTION, run<[] {}>},
    {"Dump Asid Master table",          ACTION, run<[] {}>},
};
static constexpr MenuItem video_manager_items[] = {
    {"Dump window properties",          ACTION, run_unless_safe<window_properties_dump>},
};
static constexpr MenuItem graphics_items[] = {
    {"Show FPS",                        ACTION, run_unless_safe<show_fps_prompt>},
    {"Print pixel value",               ACTION, run_unless_safe<pixel_prompt>},
    {"Show Fonts",                      ACTION, run_unless_safe<FontManager::dump>},
    {"Test Font",                       ACTION, run_unless_safe<font_test>},
    {"Show Images",                     ACTION, run_unless_safe<images_show>},
    {"Show Video Loss Images",          ACTION, run_unless_safe<video_loss_images_show>},
};
static constexpr MenuItem compact_flash_items[] = {
    {"Check Compact Flash presence",    ACTION, run<compact_flash_presence_show>},
    {"Compact Flash hardware test",     ACTION, run<compact_flash_test>},
    {"Show CF files",                   ACTION, run<compact_flash_list>},
    {"Delete all files",                ACTION, run<compact_flash_delete_all>},
};
static constexpr MenuItem object_items[] = {
    {"Dump background object",          ACTION, run_unless_safe<background_prompt>},
    {"Dump display object table",       ACTION, run_unless_safe<display_table_prompt>},
    {"Dump display object state",       ACTION, run_unless_safe<display_object_prompt>},
    {"Dump driver state",               ACTION, run_unless_safe<driver_state_prompt>},
    {"Dump driver object",              ACTION, run_unless_safe<driver_object_prompt>},
    {"Dump display file",               ACTION, run<display_file_prompt>},
    {"Show video debug labels",         ACTION, run<debug_labels_prompt>},
};
static constexpr MenuItem theme_items[] = {
    {"Dump theme file",                 ACTION, theme<THEME_FILE>},
    {"Background Theme",                ACTION, theme<THEME_BACKGROUND>},
    {"Video Theme",                     ACTION, theme<THEME_VIDEO>},
    {"Rect Theme",                      ACTION, theme<THEME_RECT>},
    {"Text Theme",                      ACTION, theme<THEME_TEXT>},
    {"Analog Clock Theme",              ACTION, theme<THEME_ANALOG_CLOCK>},
    {"Level Bar Theme",                 ACTION, theme<THEME_LEVEL_BAR>},
    {"Surround Sound Theme",            ACTION, theme<THEME_SURROUND_SOUND>},
    {"Table Theme",                     ACTION, theme<THEME_TABLE>},
};
static constexpr MenuItem source_items[] = {
    {"Dump Source Manager",             ACTION, run_unless_safe<srcmgr_dump>},
    {"Dump Audio Manager",              ACTION, run_unless_safe<display_audio_dump>},
    {"Show Input Names",                ACTION, run_unless_safe<input_names_dump>},
};
static constexpr MenuItem time_items[] = {
    {"debug SNTP time",                 ACTION, run<sntp_debug_toggle>},
    {"show sntp time",                  ACTION, run<sntp_time_show>},
    {"show rtc time",                   ACTION, run<rtc_time_show>},
    {"global time value",               ACTION, run<global_timer_prompt>},
};
static constexpr MenuItem gpio_items[] = {
    {"Display VGPIs current state",     ACTION, run<vgpi_show_prompt>},
    {"Set one VGPI",                    ACTION, run<vgpi_set_prompt>},
    {"Display GPOs current state",      ACTION, run<gpo_menu_show_gpo>},
    {"Set one GPO",                     ACTION, run<gpo_menu_set_gpo>},
    {"Display VGPOs current state",     ACTION, run<gpo_menu_show_vgpo>},
    {"Set one VGPO",                    ACTION, run<gpo_menu_set_vgpo>},
};
static constexpr MenuItem json_items[] = {
    {"Print Json Commands",             ACTION, run<[] { json_rpc_set_print(menu_prompt_yes_no("Print Json: ")); }>},
    {"Profile Json Commands",           ACTION, run<[] { json_rpc_set_profile(menu_prompt_yes_no("Profile Json: ")); }>},
    {"Print Protocol Commands",         ACTION, run<[] { prot_shm_set_print(menu_prompt_yes_no("Print Protocol: ")); }>},
    {"Profile Protocol Commands",       ACTION, run<[] { prot_shm_set_profile(menu_prompt_yes_no("Profile Protocol: ")); }>},
};
static constexpr MenuItem frame_sync_items[] = {
    {"Frame Sync Debug Info",           ACTION, run_unless_safe<frame_sync_show>},
    {"Frame Sync Debug Thresholds",     ACTION, run_unless_safe<frame_sync_thresholds_show>},
    {"Frame Sync Debug Info Reset",     ACTION, run_unless_safe<frame_sync_reset>},
    {"Frame Sync Debug Enable",         ACTION, run_unless_safe<frame_sync_debug_prompt>},
};

static constexpr MenuItem items[] = {
    {"Show Version",                    ACTION, run<version_prompt>},
    {"Set a Hardware Register",         ACTION, run<register_set_prompt>},
    {"Get a Hardware Register",         ACTION, run<register_get_prompt>},
    {"Dump Video Configuration Table",  ACTION, run_unless_safe<video_config_dump>},
    {"Dump IP Configuration Table",     ACTION, run_unless_safe<ip_config_dump>},
    {"Video Input CRC",                 ACTION, run_unless_safe<video_crc_show>},
    {"Run Scaler Reset",                ACTION, run_unless_safe<scalers_reset>},
    {"Show Scaler Status",              ACTION, run_unless_safe<scaler_status_prompt>},
    {"Show Genlock Status",             ACTION, run_unless_safe<genlock_status_show>},
    {"Show SDRAM Performance",          ACTION, run_unless_safe<sdram_performance_show>},
    {"Show XGE Performance",            ACTION, run_unless_safe<xge_performance_show>},
    {"Show J2K Status",                 ACTION, run_unless_safe<j2k_encoder_dump_ipx_status>},
    menu_of({"Asid space Debug"},       asid_items),
    menu_of({"Video Manager Debug"},    video_manager_items),
    menu_of({"Graphics Debug"},         graphics_items),
    menu_of({"Compact Flash Menu"},     compact_flash_items),
    {"Dump SFP Type",                   ACTION, run_unless_safe<sfp_types_dump>},
    menu_of({"Display Object Debug"},   object_items),
    menu_of({"Theme Debug"},            theme_items),
    menu_of({"Source Manager Debug"},   source_items),
    {"Check Device Temperatures",       ACTION, run_unless_safe<temperatures_show>},
    {"Retimer Status",                  ACTION, run_unless_safe<retimer_status_show>},
    {"Retimer Eye Monitor",             ACTION, run<retimer_eye_prompt>},
    {"Cardedge LED Hardware Test",      ACTION, run_unless_safe<led_test>},
    menu_of({"Time Debug"},             time_items),
    menu_of({"GPIO System"},            gpio_items),
    menu_of({"Json Debug"},             json_items),
    {"Test Non PCM Fault Status",       ACTION, run_unless_safe<non_pcm_test>},
    {"Test Macroblock Fault Trigger",   ACTION, run_unless_safe<macroblock_test>},
    displayport_menu,
    {"Show FPGA Build Information",     ACTION, run_unless_safe<fpga_build_show>},
    {"Control Layer Blending",          ACTION, run_unless_safe<layer_alpha_prompt>},
    {"Control SNMP Debug Prints",       ACTION, run<snmp_prints_toggle>},
    {"Output Screenshot",               ACTION, run_unless_safe<screenshot_prompt>},
    {"Interlace Debug",                 ACTION, run_unless_safe<interlace_show>},
    {"VESA Menu",                       ACTION, run_unless_safe<vesa_prompt>},
    menu_of({"Frame Sync Debug Menu"},  frame_sync_items),
    {"Summary Dump",                    ACTION, run_unless_safe<summary_dump>},
    {"Reboot the Card",                 ACTION, run<reboot_prompt>},
};
// clang-format on
constexpr MenuItem engineering_menu = menu_of({"Engineering/Debug"}, items);

}  // namespace mv
