// Inputs that arrive as IP streams, on data port 0 or 1.
#pragma once
#include "lib/util/types.h"

namespace mv {

void input_data_port_set_addr(u32 port, u32 ipv4_address);
u32 input_data_port_get_addr(u32 port);
void input_data_port_set_udp_port(u32 port, u32 udp_port);
void input_gmp_sfp_select(u32 port);

void input_ip_mgr_update_data_port();  // gives each stream its data port

}  // namespace mv
