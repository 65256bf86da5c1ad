// Asks a time server about once a minute and corrects the card's time of day, past its filter. The start-up
// does not start it.
#pragma once
#include "lib/util/types.h"

namespace mv {

constexpr u16 SNTP_PORT = 123;

// Reads the server's address and the daylight-saving rules from these settings. -1: there is no server, and
// no thread was started.
s32 sntp_init(s32 priority, u16 server_id, u16 rules_id);
u32 sntp_server_address();

// ---- An address that was entered. The first request after the save goes there.
u32 sntp_pending_source();
void sntp_set_pending_source(u32 address);
void sntp_reset_pending_source();  // forgets it
void sntp_save_settings();         // with the daylight-saving rules

}  // namespace mv
