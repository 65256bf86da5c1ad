// Who answers on the I2C buses: 0 and 1 are the processor's, 2 the Spartan FPGA's. A new slave is one small
// class and one row of the table in the .cpp.
#pragma once
#include <cstdint>

namespace board {

class I2cSlave {
  public:
    virtual ~I2cSlave() = default;
    virtual void start() {}                // it was addressed
    virtual bool write(uint8_t byte) = 0;  // false: not acknowledged
    virtual uint8_t read() = 0;
};

I2cSlave* i2c_slave(unsigned bus, uint8_t address);  // bit 0 of the address is clear; null: nobody answers

}  // namespace board
