#include "board/i2c_slaves.h"

#include <cstring>

namespace board {

// Four bytes written select a register, whose four bytes are read in a transfer of their own.
class PcieSwitch : public I2cSlave {
  public:
    void start() override { _position = 0; }
    bool write(uint8_t byte) override {
        _selected[_position++ % 4] = byte;
        return true;
    }
    uint8_t read() override { return value()[_position++ % 4]; }

  private:
    struct Register {
        uint8_t selection[4], value[4];
    };
    // clang-format off
    static constexpr Register registers[] = {
        {{0x04, 0x04, 0x3C, 0x00}, {0x86, 0x24, 0x10, 0xB5}},  // device and vendor
        {{0x04, 0x04, 0x3C, 0x1E}, {0x20, 0x41, 0x00, 0x00}},  // the links to the FPGAs are up
        {{0x04, 0x04, 0xBC, 0x1E}, {0x20, 0x41, 0x00, 0x00}},
    };
    // clang-format on

    const uint8_t* value() const {
        for (const Register& r : registers)
            if (!std::memcmp(_selected, r.selection, sizeof _selected)) return r.value;
        static constexpr uint8_t nothing[4] = {};
        return nothing;
    }

    uint8_t _selected[4] = {};
    unsigned _position = 0;
};

class TemperatureSensor : public I2cSlave {
  public:
    explicit TemperatureSensor(uint8_t degrees) : _degrees(degrees) {}
    bool write(uint8_t byte) override {
        _register = byte;
        return true;
    }
    uint8_t read() override { return _register == 1 ? _degrees : 0; }

  private:
    const uint8_t _degrees;
    uint8_t _register = 0;
};

// 256 bytes that remember the last write: the first byte written selects one.
class RegisterFile : public I2cSlave {
  public:
    void start() override { _selecting = true; }
    bool write(uint8_t byte) override {
        if (_selecting)
            _selected = byte;
        else
            _bytes[_selected++] = byte;
        _selecting = false;
        return true;
    }
    uint8_t read() override { return _bytes[_selected++]; }

  private:
    uint8_t _bytes[256] = {};
    uint8_t _selected = 0;
    bool _selecting = true;
};

I2cSlave* i2c_slave(unsigned bus, uint8_t address) {
    // clang-format off
    static const struct {
        unsigned bus;
        uint8_t address;
        I2cSlave* slave;
    } table[] = {
        {0, 0xDE, new PcieSwitch},
        {1, 0x32, new TemperatureSensor(38)},  // on the board
        {1, 0x9A, new TemperatureSensor(41)},
        {1, 0x56, new TemperatureSensor(36)},
        {1, 0x30, new TemperatureSensor(52)},  // in the FPGAs
        {1, 0x98, new TemperatureSensor(54)},
        {2, 0xE0, new RegisterFile},  // multiplexer
        {2, 0x30, new RegisterFile},  // retimers
        {2, 0x32, new RegisterFile},
    };
    // clang-format on
    for (const auto& row : table)
        if (row.bus == bus && row.address == address) return row.slave;
    return nullptr;
}

}  // namespace board
