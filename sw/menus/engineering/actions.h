// What the engineers' menus run beside the pages of pages.h. Most of these ask on the console, so they belong
// on the menu's thread. A result is 0, or -1 after a refusal. No entry leads to those marked "spare".
#pragma once
#include "sw/menus/engineering/pages.h"

namespace mv {

// ---- registers.cpp
s32 register_set_prompt();
s32 register_get_prompt();
s32 flash_peek();          // spare
void pcie_error_dump();    // spare
void fill_test_pattern();  // spare

// ---- input_pages.cpp
s32 non_pcm_test();
s32 macroblock_test();
s32 frzblk_test();          // spare
s32 audio_presence_test();  // spare
s32 audio_silence_test();   // spare
void frame_sync_show();
void frame_sync_thresholds_show();
void frame_sync_reset();
void frame_sync_debug_prompt();

// ---- video_pages.cpp
void scalers_reset();
void scaler_status_prompt();
void window_commands_dump();  // spare

// ---- output_pages.cpp
void layer_alpha_prompt();
void window_z_prompt();  // spare
s32 screenshot_prompt();
void interlace_show();
s32 vesa_prompt();

// ---- port_pages.cpp
void retimer_status_show();
s32 retimer_eye_prompt();
// All of these are spare.
u64 ip_subscribe_prompt(bool with_port);  // as menu_ip_command_word, or 4 for an answer that is no y or n
s32 ip_subscribe_write(bool with_port);   // that, to the first data port; returns 1
void rtp_enable_prompt();
s32 retimer_write_prompt();
s32 retimer_read_prompt();
s32 retimer_dump_prompt();
void retimer_ctle_prompt();
void sfp_vcc_dump();
void sfp_temperature_dump();

// ---- layout_pages.cpp
void show_fps_prompt();
s32 pixel_prompt();
s32 font_test();
void images_show();
void video_loss_images_show();
s32 background_prompt();
s32 display_table_prompt();
s32 display_object_prompt();
s32 display_file_prompt();
s32 driver_state_prompt();
s32 driver_object_prompt();
void debug_labels_prompt();
void debug_labels_show();  // spare

// ---- theme_pages.cpp
s32 theme_prompt(theme_page_t page);
void theme_files_dump();  // spare

// ---- storage_pages.cpp
s32 compact_flash_presence_show();
s32 compact_flash_test();
s32 compact_flash_list();
s32 compact_flash_delete_all();

// ---- time_pages.cpp
void sntp_debug_toggle();
void sntp_time_show();
void rtc_time_show();
s32 global_timer_prompt();

// ---- gpio_pages.cpp
void vgpi_show_prompt();
s32 vgpi_set_prompt();
void gpo_menu_show_gpo();
void gpo_menu_show_vgpo();
s32 gpo_menu_set_gpo();
s32 gpo_menu_set_vgpo();

// ---- engineering_menu.cpp
void shm_test();  // spare; once the sample channel is open

}  // namespace mv
