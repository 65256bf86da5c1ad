// What an output shows: its graphics mixed over its video windows, from the registers and memory of its bank
// alone. Looking changes nothing and takes no card time.
#pragma once
#include "board/fpga/scalers/scaler_pictures.h"

namespace board {

// The window slots that are on, the lowest first. Their top counts from the picture's first line.
std::vector<OutputWindow> output_windows(unsigned output);

// Outputs count from 0. The picture is empty when the card has no such output, or has not switched it on. A
// test may bring its own video.
Picture output_picture(unsigned output, decltype(window_picture)* video = window_picture);

}  // namespace board
