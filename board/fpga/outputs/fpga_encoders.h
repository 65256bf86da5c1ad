// The encoders and encapsulators of the FPGA banks. They make no code stream and send nothing: tests see here
// what they were given. Units count within their bank.
#pragma once
#include <cstdint>
#include <string>

namespace board {

// Memory 0 holds the tables, memory 1 ancillary data; each has two slots. Empty until it was handed over.
std::string encoder_packet(unsigned bank, unsigned encoder, unsigned memory, unsigned slot);
void encoder_stall(unsigned bank, unsigned encoder);  // it makes no frames until its next reset

std::string encapsulator_header(unsigned bank, unsigned port, unsigned channel);  // as it would be sent

}  // namespace board
