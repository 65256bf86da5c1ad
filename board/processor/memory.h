// The card's main memory as a device.
#pragma once
#include "board/processor/device.h"

namespace board {

Device& memory();
uint8_t* memory_at(uint64_t address, uint64_t size);  // for bus masters; null where there is none

}  // namespace board
