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

// 256 bytes that remember the last write: the first byte written selects one.
class RegisterFile : public I2cSlave {
  public:
    void start() override { _selecting = true; }
    bool write(uint8_t byte) override;
    uint8_t read() override { return at(_selected++); }
    virtual uint8_t& at(uint8_t reg) { return bytes[reg]; }

    uint8_t bytes[256] = {};

  private:
    uint8_t _selected = 0;
    bool _selecting = true;
};

I2cSlave* i2c_slave(unsigned bus, uint8_t address);  // bit 0 of the address is clear; null: nobody answers

}  // namespace board
