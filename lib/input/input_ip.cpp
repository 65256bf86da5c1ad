#include "lib/input/input_ip.h"

#include "sw/sdi/data_ports.h"
#include "zyk/kprintf.h"

namespace mv {

struct data_port_address {
    u32 ipv4, udp_port;
};
static data_port_address addresses[2];

static void program(u32 port) { hw_set_xge_port_udp(port, addresses[port].ipv4, addresses[port].udp_port); }
static bool exists(u32 port) {
    if (port > 1) puts("Invalid Data Port(enet)");
    return port < 2;
}

void input_data_port_set_addr(u32 port, u32 ipv4_address) {
    if (!exists(port)) return;
    addresses[port].ipv4 = ipv4_address;
    program(port);
}
u32 input_data_port_get_addr(u32 port) { return exists(port) ? addresses[port].ipv4 : 0; }
void input_data_port_set_udp_port(u32 port, u32 udp_port) {
    if (!exists(port)) return;
    addresses[port].udp_port = udp_port;
    program(port);
}

void input_gmp_sfp_select(u32 port) {
    port < 2 ? hw_set_gmp_sfp_port(port) : (void)puts("Invalid GMP SFP Port selection");
}

void input_ip_mgr_update_data_port() {}  // no input receives a stream yet

}  // namespace mv
