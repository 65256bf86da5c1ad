// The time server's address and the daylight-saving rules. No other menu leads here.
#pragma once
#include "sw/menus/menu.h"

namespace mv {

extern const MenuItem sntp_menu;

}  // namespace mv
