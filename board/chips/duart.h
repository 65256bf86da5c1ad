// The two serial channels. What the firmware sends goes
// to `output`; keys wait in line until it has read them.
#pragma once
#include <functional>
#include <string_view>

#include "board/processor/device.h"

namespace board {

void duart_output(unsigned channel, std::function<void(char)> output);
void duart_type(unsigned channel, std::string_view keys);
bool duart_keys_wait(unsigned channel);  // typed, and not yet read
void duart_take_time();  // that of 115,200 baud for each character sent; before, it takes none
Device& duart(unsigned channel);

}  // namespace board
