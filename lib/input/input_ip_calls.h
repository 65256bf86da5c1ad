// What the hardware layer asks of the IP inputs; see input_ip.h.
#pragma once
#include "lib/util/types.h"

namespace mv {

void input_ip_mgr_update_data_port();  // applies each stream's option for its data port

void input_data_port_set_addr(u32 port, u32 ipv4_address);
void input_data_port_set_udp_port(u32 port, u32 udp_port);
void input_gmp_sfp_select(u32 port);

}  // namespace mv
