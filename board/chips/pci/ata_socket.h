// A socket for a CompactFlash card, which is an ATA device whose sectors are an image file. An empty one
// reads 0x7F everywhere.
#pragma once
#include <cstdint>
#include <functional>
#include <string>

#include "board/processor/clock.h"

namespace board {

class AtaSocket {
  public:
    void insert(const std::string& image, bool dma = true);  // an empty file is no card
    void pull();

    // Asked before each sector is read or written; it answers with what goes wrong there.
    enum Fault { NONE, BAD_SECTOR, LOST_INTERRUPT, HANGS, PULLED };
    std::function<Fault(uint32_t sector)> on_sector;

    // ---- For the controller
    std::function<void()> on_change;  // of the two lines below
    bool interrupts() const { return _interrupt && !(_control & NO_INTERRUPTS); }
    bool wants_dma() const { return _transfer.dma && (_status & DATA_REQUEST); }

    bool writes() const { return _transfer.write; }
    uint8_t* next_dma_sector();  // null: the card has ended the transfer
    uint16_t read_data();        // the first byte is the upper one
    void write_data(uint16_t word);
    uint8_t read(unsigned reg);  // 1 to 7 of the command block
    void write(unsigned reg, uint8_t value);
    uint8_t alternate_status() const { return _image ? _status : EMPTY; }
    void control(uint8_t value);
    void reset(bool was_asserted, bool asserted);  // the reset line

  private:
    static constexpr uint8_t EMPTY = 0x7F;
    enum Status : uint8_t { BUSY = 0x80, READY = 0x50, DATA_REQUEST = 0x08, ERROR = 0x01 };
    enum Control : uint8_t { SOFT_RESET = 0x04, NO_INTERRUPTS = 0x02 };
    struct Transfer {
        uint8_t command;
        bool write, dma, ext;
    };
    static const Transfer transfers[];

    void be_busy(uint64_t ticks, void (AtaSocket::*then)());
    void set_interrupt(bool up);
    void end(uint8_t error);
    void show_signature();
    void execute();
    void start_transfer();
    bool goes_wrong();
    void offer_sector();
    void store_sector();
    void offer_dma();
    void identify();

    uint8_t* _image = nullptr;
    uint32_t _sectors = 0;
    size_t _serial = 0;  // of its image
    bool _dma = true;

    uint8_t _registers[8] = {}, _high_bytes[8] = {};  // as written; each register remembers two values
    uint8_t _status = 0, _error = 0, _control = 0;
    bool _interrupt = false, _lose_interrupt = false;

    Transfer _transfer{};
    uint32_t _sector = 0, _left = 0;  // the next one, and how many the command still has
    uint8_t _buffer[512];
    uint8_t* _data = nullptr;  // the sector that the data register moves
    unsigned _position = 0;

    void (AtaSocket::*_then)() = nullptr;
    Event _busy_over{[this] { (this->*_then)(); }};
};

}  // namespace board
