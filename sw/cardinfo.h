// Which card this is and what it has: from the boot environment and the table of products, later lowered to
// what the FPGAs report. board_identity_init comes before all else here.
#pragma once
#include "lib/util/types.h"

namespace mv {

void board_identity_init();     // panics when the environment does not name a known card
void fpga_debug_build_check();  // once the FPGAs run: lowers the counts to theirs

// ---- Identity. Texts are null when the product is unknown.
u32 cardinfo_board_id();  // the product code
u32 cardinfo_board_flags();
const char* cardinfo_family_name();
const char* cardinfo_family_short_name();
const char* cardinfo_code0_family_name();
const char* cardinfo_model_name();
const char* cardinfo_product_name();
u32 cardinfo_product_option();
const char* cardinfo_serial_number();
u32 cardinfo_boot_version();
u32 cardinfo_boot_revision();

// ---- How many there are. "kept" is the number that the FPGAs don't lower.
u32 cardinfo_num_fpgas();
u32 cardinfo_num_banks();  // never 0
u32 cardinfo_num_scalers();
u32 cardinfo_scalers_per_bank();
u32 cardinfo_num_video_inputs();
u32 cardinfo_num_video_inputs_of(u32);
u32 cardinfo_num_video_inputs_kept();
u32 cardinfo_inputs_per_bank();
u32 cardinfo_inputs_per_bank_kept();
u32 cardinfo_inputs_per_bank_computed();
u32 cardinfo_num_video_outputs();
u32 cardinfo_num_video_outputs_kept();
u32 cardinfo_outputs_per_bank();
u32 cardinfo_num_data_ports();
u32 cardinfo_num_data_port_pairs();
u32 cardinfo_data_ports_per_bank();
u32 cardinfo_data_port_pairs_per_bank();
u32 cardinfo_num_encoders();

// ---- The same on every card
constexpr u32 cardinfo_true() { return 1; }
constexpr u32 cardinfo_fixed_four() { return 4; }
constexpr u32 cardinfo_zero_a() { return 0; }
constexpr u32 cardinfo_zero_b() { return 0; }
constexpr u32 cardinfo_zero_c() { return 0; }
constexpr u32 cardinfo_zero_d() { return 0; }
constexpr const char* cardinfo_empty_text() { return ""; }
constexpr const char* cardinfo_sensor_text() { return "U60"; }
constexpr u32 cardinfo_max_line_pixels() { return 2048; }
constexpr u32 cardinfo_max_lines() { return 1200; }
constexpr u32 cardinfo_bus_clock_hz() { return 750'000'000; }  // not the platform bus's, see bus_frequency

// ---- The running image
const char* cardinfo_build_date();
const char* cardinfo_build_version();
u32 cardinfo_build_major();
u32 cardinfo_build_minor();
u32 cardinfo_build_point();
u32 cardinfo_build_number();

}  // namespace mv
