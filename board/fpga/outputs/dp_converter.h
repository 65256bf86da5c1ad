// The converters behind the DisplayPort outputs, as the Spartan FPGA's UART reaches them. One takes flash
// commands only from its loader, which must be uploaded and run first. Its flash outlasts a reset, but not
// the power.
#pragma once
#include <cstdint>
#include <functional>
#include <vector>

#include "board/fpga/rule_registers.h"

namespace board {

class DpConverter {
  public:
    using Bytes = std::vector<uint8_t>;

    bool runs_firmware() const { return !_in_reset && !_runs_loader; }  // only then its sink answers

    Bytes loader, flash;  // in its RAM from 0x1800 on; in its flash from 0x400000 on
    unsigned resets = 0, bytes_received = 0;
    std::function<void(uint8_t command, Bytes& reply)> on_reply;  // tests spoil it or clear it

    // ---- For the UART
    bool hold_in_reset(bool held);  // true: a reset has begun
    Bytes receive(uint8_t byte);    // the reply, after a command's last byte

  private:
    size_t bytes_expected() const;
    Bytes execute();
    bool write_ram();
    bool write_flash();
    Bytes flash_crc();
    uint32_t number(size_t at, unsigned bytes) const;

    bool _in_reset = true, _runs_loader = false;
    Bytes _message;  // and the data block behind it
};

DpConverter& dp_converter(unsigned output);
void spartan_converter_uart(RuleRegisters& words);

}  // namespace board
