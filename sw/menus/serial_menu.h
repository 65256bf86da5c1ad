// The line settings of the auxiliary serial port. No other menu leads here.
#pragma once
#include "sw/menus/menu.h"

namespace mv {

extern const MenuItem serial_menu;
extern const MenuItem serial_protocol_item;  // not among its children

}  // namespace mv
