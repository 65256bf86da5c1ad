#include "lib/input/input_ip.h"

#include "zyk/kprintf.h"

namespace mv {

struct data_port_address {
    u32 ipv4, udp_port;
};
static data_port_address addresses[2];

static data_port_address* address_of(u32 port) {
    if (port < 2) return &addresses[port];
    puts("Invalid Data Port(enet)");
    return nullptr;
}
void input_data_port_set_addr(u32 port, u32 ipv4_address) {
    if (data_port_address* a = address_of(port)) a->ipv4 = ipv4_address;
}
u32 input_data_port_get_addr(u32 port) {
    const data_port_address* a = address_of(port);
    return a ? a->ipv4 : 0;
}
void input_data_port_set_udp_port(u32 port, u32 udp_port) {
    if (data_port_address* a = address_of(port)) a->udp_port = udp_port;
}

void input_gmp_sfp_select(u32 port) {
    if (port > 1) puts("Invalid GMP SFP Port selection");
}

void input_ip_mgr_update_data_port() {}

}  // namespace mv
