// The video outputs in the FPGA banks. Their frames end together, which interrupts the processor as long as a
// frame interrupt is enabled. Tests see here which windows an output shows.
#pragma once
#include <cstdint>

namespace board {

uint64_t fpga_frame_ticks();  // how long a frame lasts
uint64_t fpga_frame_began();  // the present one, by the card's clock

constexpr unsigned OUTPUT_WINDOWS = 64;
struct OutputWindow {
    uint16_t x, width, top, height;
    uint8_t page;      // of the frame buffer
    unsigned fetched;  // so many pixels of each of the page's lines
};
// Of the windows of an output, which is number `block` in its bank, what it took over last.
OutputWindow fpga_output_window(unsigned bank, unsigned block, unsigned window);
uint64_t fpga_output_register(unsigned bank, unsigned block, uint32_t index);  // as written

}  // namespace board
