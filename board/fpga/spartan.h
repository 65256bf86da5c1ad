// The Spartan FPGA on the local bus, by 32-bit words: switches, LEDs, configuration of the video FPGAs,
// clocks and an I2C master, whose slaves are on bus 2 of board/chips/i2c_slaves.h.
#pragma once
#include "board/fpga/rule_registers.h"

namespace board {

RuleRegisters& spartan();

// What the display at the card's edge shows: eight characters of five by five dots, from the upper left.
bool card_edge_dot(unsigned character, unsigned x, unsigned y);

// Puts a house reference on input 0 or 1. The card measures the length of its fields: 50 Hz give about 11300,
// 59.94 Hz 9400. 0: nothing is connected.
void connect_reference(unsigned input, uint32_t measure);

}  // namespace board
