// The engineers' pages without their prompts: functions that take numbers and print. Displays, banks and all
// other units count from 0. Any number may be passed: what the card lacks is refused on the console with the
// result -1, or passed over.
#pragma once
#include "lib/util/types.h"

namespace mv {

// ---- Registers: registers.cpp
constexpr u32 SPARTAN_DEVICE = 2;  // 0 and 1 are the FPGA banks
// The index is that of a bank's register, or of a word of the Spartan, which has the low 32 bits only.
s32 hardware_register_write(u32 device, u32 index, u64 value);
s32 hardware_register_read(u32 device, u32 index, u64* value);
s32 project_registers_dump(u32 bank);

// ---- Counters and versions: status_pages.cpp
void version_show();
void fpga_build_show();
void genlock_status_show();
void video_crc_show();
void sdram_performance_show();
void xge_performance_show();
void temperatures_show();     // as the card status thread found them last
void temperatures_measure();  // the same page, with the board's sensors read now

// ---- Inputs, scalers and outputs: video_pages.cpp
void video_config_dump();
void scaler_status_show(bool compact);
void asid_state_dump();
void window_properties_dump();

// ---- Data ports: port_pages.cpp. The retimers' functions don't stop the polling.
void ip_config_dump();
// What subscribes a data port to a stream, or else the number of what was wrong: 1 to 3.
u64 menu_ip_command_word(bool with_port, const char* address, u32 port, u32 stream, bool subscribe);
void ip_command_write(bool with_port, u64 word);  // to the first data port, unless it is such a number
void sfp_types_dump();
void j2k_output_stream_dump();
void retimer_losses_print(u32 side, u32 tx_cdr, u32 tx_signal, u32 rx_cdr, u32 rx_signal);
s32 retimer_register_show(u32 retimer, u32 reg);  // of the channel that is selected
struct RetimerChannel {
    u32 retimer, channel;
};
// The two eyes of a port's side, titled "TX Eye" or, among others, "TX 1A".
void retimer_eyes_show(u32 side, bool among_others, RetimerChannel tx, RetimerChannel rx);

// ---- Layouts: layout_pages.cpp
s32 pixel_print(u32 display, s32 x, s32 y);  // with the renderer's next pass
s32 display_object_dump(u32 display, u32 id);
s32 display_file_dump(u32 display);
void display_tables_dump();  // of all displays
s32 driver_state_dump(u32 type);
s32 driver_object_dump(u32 type, u32 number);
void driver_states_dump();  // of all types

// ---- Themes: theme_pages.cpp
enum theme_page_t : u32 {  // as numbered in their menu
    THEME_FILE = 1,
    THEME_BACKGROUND,
    THEME_VIDEO,
    THEME_RECT,
    THEME_TEXT,
    THEME_ANALOG_CLOCK,
    THEME_LEVEL_BAR,
    THEME_SURROUND_SOUND,
    THEME_TABLE,
};
enum theme_wording_t : u32 { FOR_CONSOLE, FOR_REMOTE };
// Video, rect and text have a state, only text has a type. There is no other page: that prints nothing.
s32 theme_dump(u32 page, u32 display, u32 type, u32 state, theme_wording_t wording = FOR_CONSOLE);

// ---- Switches: gpio_pages.cpp
void vgpi_group_dump(bool hexadecimal);
s32 vgpi_set_checked(s32 number, s32 value);

}  // namespace mv
