// What the scalers have left in the pages of a bank's frame memory. A picture is worked out when it is asked
// for; that changes nothing and takes no card time.
#pragma once
#include "board/fpga/outputs/fpga_outputs.h"
#include "board/fpga/scalers/pipeline.h"

namespace board {

// Of a pixel that a stage, or a window, took from outside what the stage before had delivered.
constexpr Rgb FAULT_COLOUR{255, 0, 255};

// Of a caption's characters, which stand on black. Bits 0 to 2 are red, green and blue.
constexpr Rgb osd_colour(unsigned bits) {
    constexpr uint8_t levels[] = {0, 235};
    return {levels[bits & 1], levels[bits >> 1 & 1], levels[bits >> 2 & 1]};
}

// What a window slot shows, from its top left corner. What it lacks of the window's size is black, and so is
// a page that was never written.
Picture window_picture(unsigned bank, const OutputWindow& window);

// The same for one pixel, counted from the window's corner, and for the captions.
PixelOrigin window_pixel_origin(unsigned bank, const OutputWindow& window, unsigned x, unsigned y);
std::string window_captions(unsigned bank, const OutputWindow& window);

// A page in the size in which it was written, and the frame that it was made from. Empty and black if it
// never was.
Picture page_picture(unsigned bank, unsigned page);
InputFrame page_frame(unsigned bank, unsigned page);

}  // namespace board
