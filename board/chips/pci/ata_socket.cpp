/*
 * Acts out a CompactFlash card whose sectors are a file mapped into memory. A write to the command
 * register makes the card busy; when the busy time is over, a clock event calls the method kept in
 * `_then`, which ends the command or raises DATA_REQUEST. From there the controller moves the
 * data, in words through the data register or sector by sector by DMA, and `_sector` and `_left`
 * keep the place between the steps. `_status` decides what is accepted at any moment, so the steps
 * must set it in the right order.
 */
#include "board/chips/pci/ata_socket.h"

#include <fcntl.h>
#include <sys/mman.h>
#include <unistd.h>

#include <algorithm>
#include <cstring>
#include <map>
#include <utility>

#include "board/host/fail.h"

namespace board {

constexpr uint64_t COMMAND_TIME = 20 * TICKS_PER_US, SECTOR_TIME = 10 * TICKS_PER_US;
constexpr uint64_t RESET_TIME = 1 * TICKS_PER_MS;
constexpr unsigned SECTOR = 512;

enum : unsigned { FEATURES = 1, COUNT, LBA_LOW, LBA_MID, LBA_HIGH, DEVICE, COMMAND };
enum : uint8_t { UNREADABLE = 0x40, NOT_FOUND = 0x10, ABORTED = 0x04 };  // errors
enum : uint8_t { IDLE = 0x97, IDENTIFY = 0xEC, SET_FEATURES = 0xEF };    // commands without sectors

// clang-format off
const AtaSocket::Transfer AtaSocket::transfers[] = {
    {.command = 0x20, .write = false, .dma = false, .ext = false},
    {.command = 0x25, .write = false, .dma = true,  .ext = true},
    {.command = 0x30, .write = true,  .dma = false, .ext = false},
    {.command = 0xC8, .write = false, .dma = true,  .ext = false},
    {.command = 0xCA, .write = true,  .dma = true,  .ext = false},
};
// clang-format on

// ---- The socket

void AtaSocket::insert(const std::string& image, bool dma) {
    pull();
    const int file = open(image.c_str(), O_RDWR);
    // After a failed open() this gives -1 rather than 0, so a missing file goes on to fail() and
    // isn't taken for an empty socket.
    const off_t bytes = lseek(file, 0, SEEK_END);
    if (bytes == 0) {
        close(file);
        return;
    }
    void* const place =
        bytes > 0 ? mmap(nullptr, size_t(bytes), PROT_READ | PROT_WRITE, MAP_SHARED, file, 0) : MAP_FAILED;
    if (place == MAP_FAILED) fail(image);
    // The mapping stays valid without the descriptor, and MAP_SHARED carries stored sectors into
    // the file.
    close(file);
    _image = static_cast<uint8_t*>(place);
    _sectors = uint32_t(bytes / SECTOR);
    static auto& serials = *new std::map<std::string, size_t>;
    // try_emplace keeps an entry that exists, so an image put in again shows its old serial
    // number; the first image gets 1, the next new one 2.
    _serial = serials.try_emplace(image, serials.size() + 1).first->second;
    _dma = dma;
    _control = 0;
    be_busy(RESET_TIME, &AtaSocket::show_signature);
}

void AtaSocket::pull() {
    if (!_image) return;
    munmap(_image, size_t(_sectors) * SECTOR);
    _image = nullptr;
    // A command may still be under way; its `_then` would work on the image that is gone.
    _busy_over.cancel();
    _status = 0;
    set_interrupt(false);
}

// ---- Registers

uint8_t AtaSocket::read(unsigned reg) {
    if (!_image) return EMPTY;
    if (reg == FEATURES) return _error;
    if (reg != COMMAND) return _registers[reg];
    const uint8_t status = _status;
    // Reading the status acknowledges the interrupt; alternate_status() leaves it up. The status
    // is copied before, because on_change runs in between.
    set_interrupt(false);
    return status;
}

void AtaSocket::write(unsigned reg, uint8_t value) {
    if (!_image || _status & (BUSY | DATA_REQUEST)) return;
    // The value before the last one moves to `_high_bytes`, where the ext commands find their
    // upper halves: 0x01 and then 0x00 written to COUNT mean 0x100 sectors.
    _high_bytes[reg] = std::exchange(_registers[reg], value);
    if (reg != COMMAND) return;
    set_interrupt(false);
    be_busy(COMMAND_TIME, &AtaSocket::execute);
}

void AtaSocket::control(uint8_t value) {
    // Only a change of the bit counts, so `_control` must still hold the old value here.
    reset(_control & SOFT_RESET, value & SOFT_RESET);
    _control = value;
}

void AtaSocket::reset(bool was_asserted, bool asserted) {
    if (!_image || was_asserted == asserted) return;
    be_busy(RESET_TIME, &AtaSocket::show_signature);
    // While reset is held the card stays BUSY with no event to end it. The release comes through
    // here again and starts the time that leads to the signature.
    if (asserted) _busy_over.cancel();
    set_interrupt(false);
}

void AtaSocket::show_signature() {
    // COUNT and LBA_LOW become 1, the registers from LBA_MID to DEVICE 0. The status is set
    // without end(), as a reset raises no interrupt.
    for (unsigned reg = COUNT; reg <= DEVICE; ++reg) _registers[reg] = reg <= LBA_LOW;
    _error = 1;
    _status = READY;
}

// ---- Commands

void AtaSocket::be_busy(uint64_t ticks, void (AtaSocket::*then)()) {
    _status = BUSY;
    _then = then;
    _busy_over.in(ticks);
}

void AtaSocket::set_interrupt(bool up) {
    if (_interrupt == up) return;
    _interrupt = up;
    if (on_change) on_change();
}

void AtaSocket::end(uint8_t error) {
    _error = error;
    _status = error ? READY | ERROR : READY;
    // A lost interrupt is lost once: the exchange clears the flag, and the next end() raises the
    // line again.
    if (!std::exchange(_lose_interrupt, false)) set_interrupt(true);
}

void AtaSocket::execute() {
    const uint8_t command = _registers[COMMAND];
    for (const Transfer& t : transfers) {
        if (t.command != command) continue;
        _transfer = t;
        return start_transfer();
    }
    // Otherwise the data request of IDENTIFY after a DMA command would look like one for DMA in
    // wants_dma().
    _transfer = {};
    if (command == IDENTIFY) return identify();
    const bool known = command == IDLE || (command == SET_FEATURES && _registers[FEATURES] == 3);
    end(known ? 0 : ABORTED);
}

void AtaSocket::start_transfer() {
    if (_transfer.dma && !_dma) return end(ABORTED);
    const uint8_t *low = _registers, *high = _high_bytes;
    _sector = unsigned(low[LBA_HIGH]) << 16 | low[LBA_MID] << 8 | low[LBA_LOW];
    // Bits 24 and up come from the low four bits of DEVICE, or for an ext command from the older
    // value of LBA_LOW.
    _sector |= unsigned(_transfer.ext ? high[LBA_LOW] : low[DEVICE] & 0xF) << 24;
    _left = _transfer.ext ? high[COUNT] << 8 | low[COUNT] : low[COUNT];
    // A count of 0 stands for the largest transfer: 256 sectors, or 65536 with ext.
    if (_left == 0) _left = _transfer.ext ? 0x10000 : 0x100;
    // The sum needs 64 bits, or a high sector number would wrap around and pass. A transfer may
    // end exactly at the last sector.
    if (uint64_t(_sector) + _left > _sectors) return end(NOT_FOUND);
    // DMA waits for all its sectors at once, 80 us for eight; afterwards next_dma_sector() hands
    // them out without delay.
    if (_transfer.dma) return be_busy(_left * SECTOR_TIME, &AtaSocket::offer_dma);
    if (!_transfer.write) return offer_sector();
    _data = _buffer;
    _position = 0;
    _status = READY | DATA_REQUEST;
}

// True tells the caller to leave the sector alone, as the status is already settled. A lost
// interrupt returns false: the data still moves, and the next end() stays silent. After HANGS no
// event is pending, so the card stays busy until a reset or a pull.
bool AtaSocket::goes_wrong() {
    const Fault fault = on_sector ? on_sector(_sector) : NONE;
    if (fault == BAD_SECTOR) end(UNREADABLE);
    if (fault == LOST_INTERRUPT) _lose_interrupt = true;
    if (fault == HANGS) _status = BUSY;
    if (fault == PULLED) pull();
    return fault != NONE && fault != LOST_INTERRUPT;
}

// ---- Sectors through the data register

void AtaSocket::offer_sector() {
    if (goes_wrong()) return;
    end(0);
    // end() has just overwritten the whole status, so the request bit must come after it.
    _status |= DATA_REQUEST;
    _data = _image + uint64_t(_sector) * SECTOR;
    _position = 0;
}

void AtaSocket::store_sector() {
    if (goes_wrong()) return;
    // The image changes only now, after the fault check, so a bad sector keeps its old contents.
    std::memcpy(_image + uint64_t(_sector++) * SECTOR, _buffer, SECTOR);
    end(0);
    if (--_left) _status |= DATA_REQUEST;
    _position = 0;
}

uint16_t AtaSocket::read_data() {
    if (!_image) return EMPTY << 8 | EMPTY;
    if (!(_status & DATA_REQUEST)) return 0;
    const auto word = uint16_t(_data[_position] << 8 | _data[_position + 1]);
    _position += 2;
    if (_position < SECTOR) return word;
    _status = READY;
    ++_sector;
    // The interrupt came when the sector was offered; after the last one the card is just READY.
    if (--_left) be_busy(SECTOR_TIME, &AtaSocket::offer_sector);
    return word;
}

void AtaSocket::write_data(uint16_t word) {
    if (!(_status & DATA_REQUEST)) return;
    _data[_position++] = uint8_t(word >> 8);
    _data[_position++] = uint8_t(word);
    if (_position == SECTOR) be_busy(SECTOR_TIME, &AtaSocket::store_sector);
}

void AtaSocket::identify() {
    uint16_t words[256] = {};
    auto text = [&words](unsigned word, unsigned count, std::string text) {
        text.resize(count * 2, ' ');
        for (unsigned i = 0; i < count; ++i) words[word + i] = uint16_t(text[2 * i] << 8 | text[2 * i + 1]);
    };
    words[0] = 0x848A;  // a CompactFlash card
    // A cylinder has 16 * 63 = 1008 sectors: 1,000,000 sectors give 992 cylinders. Larger cards
    // stop at 16383 and tell their real size in words 60 and 61.
    words[1] = uint16_t(std::min(_sectors / (16 * 63), 16383u));
    words[3] = 16;
    words[6] = 63;
    text(10, 10, "      000000000000" + std::to_string(_serial));
    text(23, 4, "1.0");
    text(27, 20, "CompactFlash card");
    words[53] = 0x0006;
    words[60] = uint16_t(_sectors);
    words[61] = uint16_t(_sectors >> 16);
    words[63] = _dma ? 0x07 : 0;
    words[64] = 0x03;
    words[88] = _dma ? 0x1F : 0;
    // read_data() makes the first byte the upper one, so word 0, 0x848A, arrives as 0x8A84.
    std::memcpy(_buffer, words, sizeof _buffer);  // the low byte comes first, as on this host
    end(0);
    _status |= DATA_REQUEST;
    _data = _buffer;
    _position = 0;
    // With one sector left, read_data() ends the command after 256 words and never goes on to
    // offer_sector().
    _left = 1;
}

// ---- Sectors by DMA

void AtaSocket::offer_dma() {
    _status = READY | DATA_REQUEST;
    // No interrupt goes up yet, so the controller must be told here that wants_dma() has become
    // true.
    if (on_change) on_change();
}

uint8_t* AtaSocket::next_dma_sector() {
    // The end takes one more call after the last sector: a transfer of two sectors takes three,
    // and the third raises the interrupt.
    if (!_left) {
        end(0);
        return nullptr;
    }
    if (goes_wrong()) return nullptr;
    --_left;
    return _image + uint64_t(_sector++) * SECTOR;
}

}  // namespace board
