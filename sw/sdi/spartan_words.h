// The card's switches, LEDs, clock words, I2C master and DisplayPort controls: what the Spartan FPGA's words
// mean. The LEDs and the DisplayPort controls have one writer at a time, the I2C master has no lock.
#pragma once
#include "lib/util/types.h"

namespace mv {

u32 hw_get_dip_nv_erase();
bool hw_dip_switch_bit8();  // true: on
bool hw_dip_switch_bit9();
bool hw_dip_switch_bit10();
void hw_set_cardedge_led(u32 led, bool on);  // 36 of them

void hw_set_genlock_ref_select(bool select);
u32 hw_get_clock_mode_bit();
u32 hw_get_genlock_word();
void hw_set_genlock_word(u32 value);

void hw_set_spartan_word96(u32 value);
void hw_set_spartan_word97(u32 value);
void hw_set_spartan_word98(u32 a, u32 b);

// The I2C master for retimers and pluggable modules: the byte read or 0, else one of these.
enum : int { HW_I2C_ERROR = -99, HW_I2C_TIMEOUT = -255 };
int hw_i2c_read(u32 device_address, u32 reg);
int hw_i2c_write(u32 device_address, u32 reg, u32 data);
int hw_i2c_transfer(u32 bus, u32 command);  // silent, on the bus of a cage too

void hw_set_dp_lane_sel(u32 value);
void hw_dp_reset_all();  // these two take 2 ms
void hw_dp_reset_one(u32 n);
void hw_set_dp_ctrl_bit6(u32 value);
void hw_read_dp_config();  // asks the FPGA, once at start-up
bool hw_dp_present();
u32 hw_dp_link_value();

constexpr u32 hw_null_query() { return 0; }

// Test points 0 to 3, for an oscilloscope.
void hw_set_spartan_tp(u32 tp);
void hw_clr_spartan_tp(u32 tp);

}  // namespace mv
