// The Spartan FPGA on the local bus, by 32-bit words: switches, LEDs, configuration of the video FPGAs,
// clocks and an I2C master, whose slaves are on bus 2 of board/chips/i2c_slaves.h.
#pragma once
#include "board/fpga/rule_registers.h"

namespace board {

RuleRegisters& spartan();

extern uint64_t i2c_byte_ticks;  // what its I2C master needs for a command; 0: it is done at once

// Whether the video FPGA at that port of the PCI Express switch has been configured.
bool video_fpga_configured(unsigned port);
void configure_video_fpgas();  // as the firmware does with an image

// What the display at the card's edge shows: eight characters of five by five dots, from the upper left.
bool card_edge_dot(unsigned character, unsigned x, unsigned y);

// Puts a house reference on input 0 or 1. The card measures the length of its fields: 50 Hz give about 11300,
// 59.94 Hz 9400. 0: nothing is connected.
void connect_reference(unsigned input, uint32_t measure);

}  // namespace board
