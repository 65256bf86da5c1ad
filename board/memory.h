// The card's main memory as a device.
#pragma once
#include "board/device.h"

namespace board {

Device& memory();

}  // namespace board
