/*
 * Plays two serial channels behind byte-wide registers. Typed keys queue up in the channel and the
 * firmware takes them one by one from the data register, while characters it writes there go
 * straight to the output function. The interrupt line follows from the queue and the interrupt
 * enable bit, so whatever changes either must call drive_line().
 */
#include "board/chips/duart.h"

#include <string>

#include "board/chips/mpic.h"
#include "board/processor/clock.h"

namespace board {

enum : uint64_t { DATA, INTERRUPT_ENABLE, INTERRUPT_ID, LINE_CONTROL, MODEM_CONTROL, LINE_STATUS };
enum : uint8_t { DIVISOR_ACCESS = 0x80 };                        // line control
enum : uint8_t { DATA_READY = 0x01, TRANSMITTER_EMPTY = 0x40 };  // line status
enum : uint8_t { RECEIVED_DATA = 0x04, NO_INTERRUPT = 0x01 };    // interrupt identification

// Zero until duart_take_time() is called, so the transmitter then reads as empty right after a
// character.
static uint64_t character_ticks = 0;
void duart_take_time() {
    constexpr uint64_t BITS = 11, BAUD = 115'200;  // a start bit, 8 of data, 2 stop bits
    // Eleven bits at this rate are about 95 microseconds.
    character_ticks = BITS * TICKS_PER_S / BAUD;
}

class Uart : public Device {
  public:
    explicit Uart(unsigned source) : _source(source) {}

    std::function<void(char)> output;

    void type(std::string_view keys) {
        _keys += keys;
        drive_line();
    }

    bool keys_wait() const { return !_keys.empty(); }

    uint64_t read(uint64_t offset, unsigned) override {
        // While the divisor access bit is set, the first three offsets lead to separate bytes, so
        // setting the baud rate neither takes a key nor sends a character.
        if (divisor_access() && offset <= INTERRUPT_ID) return _divisor_side[offset];
        switch (offset) {
            case DATA:
                return next_key();
            case INTERRUPT_ID:
                return interrupts() ? RECEIVED_DATA : NO_INTERRUPT;
            case LINE_STATUS:
                // The transmitter counts as empty once the card's clock has reached `_sent`; data
                // is ready as long as a key waits.
                return (clock_now < _sent ? 0 : TRANSMITTER_EMPTY) | (_keys.empty() ? 0 : DATA_READY);
            default:
                return offset < sizeof _written ? _written[offset] : 0;
        }
    }

    void write(uint64_t offset, unsigned, uint64_t value) override {
        if (offset >= sizeof _written) return;
        if (divisor_access() && offset <= INTERRUPT_ID) {
            _divisor_side[offset] = uint8_t(value);
            return;
        }
        _written[offset] = uint8_t(value);
        if (offset == DATA) _sent = clock_now + character_ticks;
        // The output gets the character at once; only the line status shows the time it takes.
        if (offset == DATA && output) output(char(value));
        // Keys may have been waiting before the interrupt was enabled, and then the line has to
        // rise now.
        if (offset == INTERRUPT_ENABLE) drive_line();
    }

  private:
    bool divisor_access() const { return _written[LINE_CONTROL] & DIVISOR_ACCESS; }
    bool interrupts() const { return (_written[INTERRUPT_ENABLE] & 1) && !_keys.empty(); }
    void drive_line() { mpic_set_line(_source, interrupts()); }

    uint8_t next_key() {
        // Reading without a key gives 0 and leaves the line alone.
        if (_keys.empty()) return 0;
        const char key = _keys.front();
        _keys.erase(0, 1);
        // Taking the last key lowers the line; with more keys waiting it stays up.
        drive_line();
        return uint8_t(key);
    }

    const unsigned _source;
    uint64_t _sent = 0;  // when the last character has left
    std::string _keys;   // typed and not yet read
    uint8_t _written[8] = {};
    uint8_t _divisor_side[3] = {};  // what the first three registers are while the divisor can be set
};

static Uart& channel_at(unsigned channel) {
    static Uart* const channels[] = {new Uart(46), new Uart(32)};
    return *channels[channel];
}

Device& duart(unsigned channel) { return channel_at(channel); }
void duart_output(unsigned channel, std::function<void(char)> output) {
    channel_at(channel).output = std::move(output);
}
void duart_type(unsigned channel, std::string_view keys) { channel_at(channel).type(keys); }
bool duart_keys_wait(unsigned channel) { return channel_at(channel).keys_wait(); }

}  // namespace board
