// The cages of the data ports and the modules in them. Those of the first bank have one for optical fibre
// each; tests insert and pull modules and change what they say.
#pragma once
#include "board/chips/i2c_slaves.h"

namespace board {

// Of the upper half there are two pages, which register 127 selects.
class ModuleMemory : public RegisterFile {
  public:
    uint8_t& at(uint8_t reg) override { return reg >= 128 && bytes[127] ? page_1[reg - 128] : bytes[reg]; }
    uint8_t page_1[128] = {};
};

struct PluggableModule {
    bool present = false;
    ModuleMemory a0, a2, a8;  // by I2C address
};
PluggableModule& pluggable_module(unsigned cage);  // 16 for each bank

// `select` is the Spartan FPGA's word 41.
I2cSlave* pluggable_module_slave(uint32_t select, uint8_t address);

}  // namespace board
