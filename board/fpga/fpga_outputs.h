// The video outputs in the FPGA banks. Their frames end together, which interrupts the processor as long as a
// frame interrupt is enabled. Tests see here which windows an output shows.
#pragma once
#include <cstdint>

namespace board {

struct OutputWindow {
    uint16_t x, width, top, height;
    uint8_t page;  // of the frame buffer
};
// Of the 64 windows of an output, which is number `block` in its bank, what it took over last.
OutputWindow fpga_output_window(unsigned bank, unsigned block, unsigned window);

}  // namespace board
