// The battery-backed clock: 32 KiB of bytes of which the last eight are its registers. A card with a folder
// keeps its clock's distance to the host's there, so that it runs on while the card is off.
#pragma once
#include "board/processor/device.h"

namespace board {

Device& rtc();
extern bool rtc_ignores_host;  // set before the start: it shows the same time in each run, and keeps nothing

}  // namespace board
