// What the scalers have left in the pages of a bank's frame memory. A picture is worked out when it is asked
// for; that changes nothing and takes no card time.
#pragma once
#include "board/fpga/fpga_outputs.h"
#include "board/fpga/picture.h"

namespace board {

// What a window slot shows, from its top left corner. What it lacks of the window's size is black.
Picture window_picture(unsigned bank, const OutputWindow& window);

}  // namespace board
