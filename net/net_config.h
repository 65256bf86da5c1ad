// The network's addresses, as they are in force and as a person sets them. Units without an interface (all of
// them while the network stack is idle) keep nothing: what is set for one is only stored. Reads take no lock,
// so a log line may ask for the address at any time.
#pragma once
#include "net/net_settings.h"

namespace mv {

constexpr u32 DEFAULT_UNIT = 0xFFFFFFFF;  // the management port's

u32 enet_port();                                    // the management port's number
u32 net_if_count();                                 // interfaces that there are
void get_hwaddr(u8* buffer, u32 length, u32 unit);  // zeros: no such unit

void set_address(u32 address, u32 mask, u32 unit);
void get_address(u32* address, u32* mask, u32 unit);  // either may be null
void set_broadcast(u32 address, u32 unit);
u32 get_broadcast(u32 unit);  // 0xFFFFFFFF: no such unit
void set_gateway(u32 address);
u32 get_gateway();        // 0: none
void set_bootp(bool on);  // whether a BOOTP server gives the address
bool get_bootp();

void get_interface_config(net_settings_t* settings, u32 unit);
// Puts settings in force and stores them for the management port. Without any, stores what is in force on
// each interface. Returns 0, or -1 when they could not be stored.
int net_set_config(const net_settings_t* settings);
void net_settings_clear();  // deletes what is stored for port 0

}  // namespace mv
