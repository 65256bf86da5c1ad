// Asks a time server about once a minute and corrects the card's time of day, past its filter. The start-up
// does not start it, and no other menu leads to its own.
#pragma once
#include "sw/menus/menu.h"

namespace mv {

constexpr u16 SNTP_PORT = 123;

// Reads the server's address and the daylight-saving rules from these settings. -1: there is no server, and
// no thread was started.
s32 sntp_init(s32 priority, u16 server_id, u16 rules_id);
u32 sntp_server_address();
void sntp_reset_pending_source();  // forgets an address that was entered

extern const MenuItem sntp_menu;

}  // namespace mv
