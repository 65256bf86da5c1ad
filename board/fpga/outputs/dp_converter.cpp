/*
 * Plays four converters at the far end of a serial line. A byte written to TRANSMIT goes to the
 * selected converter's receive(), which gathers a message, lets execute() carry it out once it is
 * complete, and returns a reply for the queue that RECEIVE empties byte by byte. New firmware
 * needs an order: WRITE_RAM uploads the loader, RUN starts it, and only then ERASE, WRITE_FLASH
 * and CRC work. A reset discards the loader and a half-received message, but not the flash.
 */
#include "board/fpga/outputs/dp_converter.h"

#include <algorithm>
#include <deque>
#include <fstream>
#include <iterator>
#include <numeric>
#include <span>

#include "board/card.h"
#include "board/fpga/outputs/dp_sink.h"

namespace board {

using Bytes = DpConverter::Bytes;
constexpr unsigned CONVERTERS = 4;

static std::string flash_file(unsigned output) {
    const std::string& folder = card_options().folder;
    return folder.empty() ? "" : folder + "/converter-" + std::to_string(output + 1);
}

// The first call creates all four and reads their files, so the card's folder must be known by
// then.
DpConverter& dp_converter(unsigned output) {
    static auto* const converters =
        new DpConverter[CONVERTERS]{DpConverter(flash_file(0)), DpConverter(flash_file(1)),
                                    DpConverter(flash_file(2)), DpConverter(flash_file(3))};
    return converters[output];
}

// ---- Messages: length, command, parameters, and a byte that makes their sum 0

enum : uint8_t {
    DEBUG_ON = 0x09,
    DEBUG_OFF = 0x0A,
    NACK = 0x0B,
    ACK = 0x0C,
    WRITE_FLASH = 0x10,
    ERASE = 0x19,
    CRC = 0x1C,
    RESET = 0x20,
    DEVICE_ID = 0x30,
    INFO = 0x40,
    READ_REGISTER = 0x50,
    WRITE_RAM = 0x53,
    RUN = 0x54,
};
enum : size_t { PARAMETERS = 2, BLOCK_ADDRESS = 3, BLOCK_LENGTH = 7, BLOCK_DATA = 11 };
constexpr uint32_t LOADER_ADDRESS = 0x1800, LOADER_BYTES = 0x4A91, FLASH_ADDRESS = 0x400000,
                   FLASH_BYTES = 1 << 20, FIRMWARE_BYTES = 0x80000;

static uint8_t sum(std::span<const uint8_t> bytes) {
    return uint8_t(std::accumulate(bytes.begin(), bytes.end(), 0));
}

// The length counts itself, the command and the last byte, hence + 3. A plain ACK is 03 0C F1: 3 +
// 12 + 241 = 256, which is 0 in a byte.
static Bytes message(uint8_t command, Bytes data = {}) {
    data.insert(data.begin(), {uint8_t(data.size() + 3), command});
    data.push_back(uint8_t(-sum(data)));
    return data;
}
static Bytes acknowledge(bool done) { return message(done ? ACK : NACK); }

// Highest bit first, starting from 0x1021 and not from 0. An uploader must start alike, or
// write_flash() refuses its blocks.
static uint16_t crc(std::span<const uint8_t> bytes) {
    uint16_t rest = 0x1021;
    for (const uint8_t byte : bytes) {
        rest ^= byte << 8;
        for (int bit = 0; bit < 8; ++bit) rest = uint16_t(rest << 1 ^ (rest >> 15) * 0x1021);
    }
    return rest;
}

// Highest byte first. Bytes that have not come yet read as 0, so bytes_expected() can ask for the
// command when only the length is there.
uint32_t DpConverter::number(size_t at, unsigned bytes) const {
    uint32_t value = 0;
    for (size_t i = at; i < at + bytes; ++i) value = value << 8 | (i < _message.size() ? _message[i] : 0);
    return value;
}

// ---- Its flash

DpConverter::DpConverter(std::string file) : _file(std::move(file)) {
    std::ifstream kept(_file, std::ios::binary);
    // That the file exists, even empty, records an erase. Without it has_firmware() is true
    // although `flash` is empty.
    _erased = bool(kept);
    flash.assign(std::istreambuf_iterator<char>(kept), {});
}
void DpConverter::keep() const {
    if (!_file.empty())
        std::ofstream(_file, std::ios::binary)
            .write(reinterpret_cast<const char*>(flash.data()), std::streamsize(flash.size()));
}

void DpConverter::erase() {
    flash.clear();
    _erased = true;
    keep();
}
// After an erase the size decides, which is the end of the highest block written; gaps below it
// are not noticed.
bool DpConverter::has_firmware() const { return !_erased || flash.size() >= FIRMWARE_BYTES; }
bool DpConverter::runs_firmware() const { return is_up() && has_firmware() && !_runs_loader; }

// ---- Commands

bool DpConverter::write_ram() {
    constexpr size_t DATA = PARAMETERS + 4;
    // An address below 0x1800 wraps to a huge offset and is refused, as is one that would leave a
    // gap. An earlier offset cuts off all that lay behind it, so blocks must come in ascending
    // order.
    const size_t offset = number(PARAMETERS, 4) - LOADER_ADDRESS;
    if (_message.size() <= DATA || offset > loader.size()) return false;
    loader.resize(offset);
    loader.insert(loader.end(), _message.begin() + DATA, _message.end() - 1);
    return true;
}

// As in any flash, only an erase sets bits.
bool DpConverter::write_flash() {
    const size_t offset = number(BLOCK_ADDRESS, 4) - FLASH_ADDRESS, length = number(BLOCK_LENGTH, 4);
    // This must precede the span: bytes_expected() waits for at most FLASH_BYTES of data, so a
    // block that claims more is not all in _message.
    if (offset + length > FLASH_BYTES) return false;
    const std::span<const uint8_t> data(&_message[BLOCK_DATA], length);
    if (crc(data) != number(BLOCK_DATA + length, 4)) return false;
    // A gap before the block becomes 0xFF, like erased flash. Filled with 0, it could never take
    // data, as the next line only clears bits.
    flash.resize(std::max(flash.size(), offset + length), 0xFF);
    for (size_t i = 0; i < length; ++i) flash[offset + i] &= data[i];
    return true;
}

// Asked of one address, it tells the flash chip's identity.
Bytes DpConverter::flash_crc() {
    const size_t address = number(PARAMETERS, 3), length = number(PARAMETERS + 3, 3);
    if (address == 0xFF0000) return message(CRC, {0x20, 0x14});
    if (address != FLASH_ADDRESS || length > FLASH_BYTES) return acknowledge(false);
    // write_flash() changes only the memory; the blocks reach the file here.
    keep();
    Bytes part = flash;
    part.resize(length, 0xFF);
    const uint16_t result = crc(part);
    return message(CRC, {uint8_t(result >> 8), uint8_t(result)});
}

Bytes DpConverter::execute() {
    // A length below 3 must be caught first, as _message[1] may not exist then. The sum leaves out
    // a flash write's block, which has its own CRC.
    if (_message[0] < 3 || sum({_message.data(), _message[0]}) != 0) return acknowledge(false);
    switch (_message[1]) {
        case DEBUG_ON:
        case DEBUG_OFF:
            return acknowledge(true);
        case RESET:
            return has_firmware() ? acknowledge(true) : Bytes();
        case DEVICE_ID:
            return message(DEVICE_ID, {'M', 'C', '2', '9', '0'});
        case INFO:
            return message(INFO, Bytes(12, 1));
        case READ_REGISTER:  // each holds its address
            if (_message[0] != 7) break;
            return message(READ_REGISTER, {_message[2], _message[3], _message[4], _message[5], _message[2],
                                           _message[3], _message[4], _message[5]});
        case WRITE_RAM:
            return acknowledge(write_ram());
        case RUN:
            // Assigned, not just tested: a RUN with another address or an incomplete loader also
            // ends a loader that runs.
            return acknowledge(_runs_loader =
                                   number(PARAMETERS, 4) == LOADER_ADDRESS && loader.size() == LOADER_BYTES);
        case ERASE:
            if (_runs_loader) erase();
            return acknowledge(_runs_loader);
        case WRITE_FLASH:
            // Only with a length of 3 has receive() waited for the block; with another,
            // write_flash() would read behind the message.
            return acknowledge(_runs_loader && _message[0] == 3 && write_flash());
        case CRC:
            if (_runs_loader) return flash_crc();
    }
    return acknowledge(false);
}

// A flash write has a block behind its message: address, length, data and CRC.
size_t DpConverter::bytes_expected() const {
    if (_message[0] != 3 || number(1, 1) != WRITE_FLASH) return _message[0];
    // Asked anew after each byte: 11 until the block's length is there, then the whole. A block of
    // 256 bytes makes 11 + 256 + 4 = 271.
    return _message.size() < BLOCK_DATA ? BLOCK_DATA
                                        : BLOCK_DATA + std::min(number(BLOCK_LENGTH, 4), FLASH_BYTES) + 4;
}

Bytes DpConverter::receive(uint8_t byte) {
    ++bytes_received;
    // A 0 between messages is skipped, as no message has that length; within one it counts.
    if (!is_up() || (_message.empty() && byte == 0)) return {};
    _message.push_back(byte);
    if (_message.size() < bytes_expected()) return {};
    Bytes reply = execute();
    if (on_reply) on_reply(uint8_t(number(1, 1)), reply);
    _message.clear();
    return reply;
}

bool DpConverter::hold_in_reset(bool held) {
    const bool begins = held && !_in_reset;
    // Booting is timed from the release. As _in_reset is true at first, the first release starts a
    // boot too, though no reset was counted.
    if (_in_reset && !held) _boots_until = clock_now + boot_ticks;
    _in_reset = held;
    if (!begins) return false;
    ++resets;
    _runs_loader = false;
    _message.clear();
    loader.clear();
    return true;
}

// ---- The UART. Word 20 selects a converter with its bits 0 and 1; converter n runs while its bit 2 + n is
// set.

enum : uint32_t { SELECT = 20, RECEIVE = 48, STATUS = 49, TRANSMIT = 90 };
constexpr uint64_t HAS_ROOM = 2, BYTE_WAITS = 8;

static std::deque<uint8_t>& waiting() {
    static auto* const bytes = new std::deque<uint8_t>;
    return *bytes;
}
static void show_status(RuleRegisters& words) {
    words.show(STATUS, waiting().empty() ? HAS_ROOM : HAS_ROOM | BYTE_WAITS);
}

// Each write sets the resets of all four. 0x35 selects converter 1, holds it in reset and lets 0,
// 2 and 3 run.
static void select(RuleRegisters&, uint32_t, uint64_t value) {
    for (unsigned n = 0; n < CONVERTERS; ++n)
        if (dp_converter(n).hold_in_reset(!(value >> (2 + n) & 1))) dp_sink(n).drop_link();
}

static void transmit(RuleRegisters& words, uint32_t, uint64_t value) {
    const Bytes reply = dp_converter(words.written(SELECT) % CONVERTERS).receive(uint8_t(value));
    if (reply.empty()) return;
    waiting().insert(waiting().end(), reply.begin(), reply.end());
    show_status(words);
}

// With nothing waiting, RECEIVE keeps the byte it showed last.
static void take_byte(RuleRegisters& words, uint32_t) {
    if (waiting().empty()) return;
    words.show(RECEIVE, waiting().front());
    waiting().pop_front();
    show_status(words);
}

void spartan_converter_uart(RuleRegisters& words) {
    words.add({
        {SELECT, 0, select},
        {RECEIVE, 0, nullptr, take_byte},  // written, these two are LEDs
        {STATUS, HAS_ROOM},
        {TRANSMIT, 0, transmit},
    });
}

}  // namespace board
