// The board watchdog: starts at its first strobe and resets the card 1.6 s after the last one.
#pragma once
#include "board/processor/device.h"

namespace board {

Device& watchdog();

}  // namespace board
