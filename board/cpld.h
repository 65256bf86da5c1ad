// The board's CPLD: 32-bit words that remember the last write. Word 1 is the strobe of board/watchdog.h.
#pragma once
#include "board/device.h"

namespace board {

Device& cpld();

}  // namespace board
