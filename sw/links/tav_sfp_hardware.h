// The pluggable modules of the data ports, the retimers on their way and the LEDs beside them. The card
// status thread polls; everybody else reads what it found last. Ports are 0 to 31.
#pragma once
#include "lib/util/types.h"

namespace mv {

enum : u32 { SFP_CAGES = 0, QSFP_CAGES = 1, CXP_CAGES = 2 };
void sfp_set_interface_mode(u32 mode);
u32 sfp_interface_mode();

// ---- Polls, in this order
void sfp_poll_module_type(u32 port);
void sfp_poll_rx_power(u32 port);
void sfp_poll_vendor(u32 port);

// ---- What they found
enum : u32 { SFP_UNKNOWN, SFP_FIBER, SFP_COPPER, CXP_FIBER, CXP_COPPER, QSFP_FIBER, QSFP_COPPER };
u32 sfp_module_media(u32 port);
s32 sfp_rx_power(u32 port);  // dBm; -99: none, -255: the module does not answer
u32 sfp_type_change_count(u32 port);
u32 sfp_connector_event_count(u32 port);
void sfp_module_info(u32 port, u32& identifier, u32& connector, char (&vendor)[16], char (&part_number)[16]);
void sfp_print_module(u32 port);
void sfp_tables_init();

// ---- How often a data port's retimers lost clock or signal
void hw_update_retimer_status(u32 data_port);
void hw_update_all_retimer_status();
void hw_clear_retimer_status(u32 data_port);
void hw_get_retimer_status(u32 data_port, u32& tx_cdr_loss, u32& tx_signal_loss, u32& rx_cdr_loss,
                           u32& rx_signal_loss);
void hw_config_retimer_rate(u32 port, bool tx, bool rx, u32 rate, u32 flag);

// ---- LEDs
void hw_set_sfp_led(u32 led, bool on);  // there are eight; up to 63 are ignored
void hw_set_port_sfp_led(u32 port, bool on);

// ---- Bytes of the module in a cage: the byte or a negative code of hw_i2c_read
int sfp_i2c_read(u32 cage, u32 address, u32 reg);
int cxp_i2c_read(u32 cage, u32 address, u32 reg, u32 mem_page);

}  // namespace mv
