// What is built into the FPGAs of each product.
#pragma once
#include <span>

namespace board {

struct FpgaDesign {
    unsigned product;
    unsigned banks;
    unsigned inputs, scalers, outputs, data_ports, encoders;  // per bank
    unsigned interlinks() const;  // likewise: as many as it needs and has transceivers for
};
std::span<const FpgaDesign> fpga_designs();
const FpgaDesign& fpga_design();  // of this card's product

}  // namespace board
