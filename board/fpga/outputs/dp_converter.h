// The converters behind the DisplayPort outputs, as the Spartan FPGA's UART reaches them. One takes flash
// commands only from its loader, which must be uploaded and run first. After each reset it boots for a while
// and answers nothing. With a part of its firmware it stays silent on the AUX channel.
#pragma once
#include <cstdint>
#include <functional>
#include <string>
#include <vector>

#include "board/fpga/rule_registers.h"
#include "board/processor/clock.h"

namespace board {

class DpConverter {
  public:
    using Bytes = std::vector<uint8_t>;

    explicit DpConverter(std::string file);
    bool runs_firmware() const;  // only then its sink answers

    uint64_t boot_ticks = 500 * TICKS_PER_MS;
    Bytes loader, flash;  // in its RAM from 0x1800 on; in its flash from 0x400000 on, since it was erased
    void erase();
    unsigned resets = 0, bytes_received = 0;
    std::function<void(uint8_t command, Bytes& reply)> on_reply;  // tests spoil it or clear it

    // ---- For the UART
    bool hold_in_reset(bool held);  // true: a reset has begun
    Bytes receive(uint8_t byte);    // the reply, after a command's last byte

  private:
    bool is_up() const { return !_in_reset && clock_now >= _boots_until; }
    bool has_firmware() const;
    void keep() const;
    size_t bytes_expected() const;
    Bytes execute();
    bool write_ram();
    bool write_flash();
    Bytes flash_crc();
    uint32_t number(size_t at, unsigned bytes) const;

    const std::string _file;  // keeps the flash without power, once it was erased; empty: nothing does
    bool _in_reset = true, _runs_loader = false, _erased = false;
    uint64_t _boots_until = 0;
    Bytes _message;  // and the data block behind it
};

DpConverter& dp_converter(unsigned output);
void spartan_converter_uart(RuleRegisters& words);

}  // namespace board
