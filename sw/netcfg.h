// The network settings as people edit them: at the card's edge, in the serial menu and through the other
// core. Record 0 is the management port's; its changes reach the interface and the flash with netcfg_save.
#pragma once
#include "lib/util/types.h"

namespace mv {

void netcfg_init();  // takes the stored settings, once the store runs

// ---- Addresses as text. A malformed one changes nothing.
void netcfg_set_ip_text(const char* text, u32 record);  // 0 or 1
void netcfg_format_ip(char* buffer, u32 size, u32 record);
u32 netcfg_get_ip(u32 record);
s32 netcfg_set_mask_text(const char* text);
s32 netcfg_set_gateway_text(const char* text);
s32 netcfg_set_bcast_text(const char* text);
u32 netcfg_format_mask(char* buffer, u32 size);
u32 netcfg_format_gateway(char* buffer, u32 size);
u32 netcfg_format_bcast(char* buffer, u32 size);

// ---- Octet by octet, 0 to 3 from the left
s32 netcfg_set_octet(u32* address, u32 octet, s32 value);
s32 netcfg_get_octet(const u32* address, u32 octet);
s32 netcfg_set_ip_octet(u32 octet, s32 value);
s32 netcfg_set_mask_octet(u32 octet, s32 value);
s32 netcfg_set_gateway_octet(u32 octet, s32 value);
s32 netcfg_set_bcast_octet(u32 octet, s32 value);
s32 netcfg_get_ip_octet(u32 octet);
s32 netcfg_get_mask_octet(u32 octet);
s32 netcfg_get_gateway_octet(u32 octet);
s32 netcfg_get_bcast_octet(u32 octet);

void netcfg_set_dhcp(s32 value);  // 1: the address comes from a BOOTP server
s32 netcfg_get_dhcp();

s32 netcfg_fetch();  // from the running interface, when there is one
void netcfg_register(u8 option, void (*after_save)());
s32 netcfg_show();
s32 netcfg_save();

}  // namespace mv
