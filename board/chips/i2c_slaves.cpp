/*
 * Provides the devices that answer on the I2C buses and the lookup that finds them by bus and
 * address. Each object in the table is made once and keeps its state between transfers, so a
 * register selected in one can be read in the next. The switch passes its transfers on to the
 * configuration registers of PCI ports, while the others answer from their own bytes.
 */
#include "board/chips/i2c_slaves.h"

#include "board/chips/pci/pci_tree.h"
#include "board/fpga/spartan.h"

namespace board {

// Four bytes written select a register of a port, whose value follows them or is read in the next transfer.
class PcieSwitch : public I2cSlave {
  public:
    // Only the position restarts; _command keeps the selection for a read that follows.
    void start() override { _position = 0; }
    bool write(uint8_t byte) override {
        _command[_position++ % 8] = byte;
        if (_command[0] == WRITE && _position == 8)
            port().config_write(
                reg(), uint32_t(_command[4]) << 24 | _command[5] << 16 | _command[6] << 8 | _command[7]);
        return true;
    }
    // After a start or four command bytes the position is a multiple of four, so the value begins
    // with its top byte.
    uint8_t read() override { return uint8_t(value() >> (24 - 8 * (_position++ % 4))); }

  private:
    enum : uint8_t { WRITE = 3, LINK = 0x78 };
    unsigned number() const { return (_command[1] & 1) << 1 | _command[2] >> 7; }
    PciFunction& port() const { return pcie_switch_port(number()); }
    // Bytes 1, 0x80 and 0x1E after the command select port 3, register 0x78.
    unsigned reg() const { return (_command[2] & 3) << 10 | _command[3] << 2; }
    uint32_t value() const {  // an FPGA has no link before it is configured
        const bool no_link = reg() == LINK && !video_fpga_configured(number());
        return no_link ? 0 : port().config_read(reg());
    }

    uint8_t _command[8] = {};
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

// The first byte after start selects; later ones are stored at rising registers, and the 8-bit
// _selected wraps from 255 to 0.
bool RegisterFile::write(uint8_t byte) {
    (_selecting ? _selected : at(_selected++)) = byte;
    _selecting = false;
    return true;
}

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
