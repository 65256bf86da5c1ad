// The processor's local bus: a chip select leads accesses in its window to a chip. All are off at power-up.
#pragma once
#include "board/processor/device.h"

namespace board {

Device& local_bus();  // the registers of the chip selects

}  // namespace board
