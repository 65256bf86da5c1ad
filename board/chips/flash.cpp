/*
 * Answers the firmware as a pair of flash chips would, with a command state machine in front of
 * the bytes that FlashArray holds. Each accepted write is taken according to what the earlier ones
 * left expected. Program and erase first pass through outcome, which checks the lock and asks the
 * hook; then they change the array and end in finish, which goes back to waiting for a command and
 * starts the busy time. Until that time is over on the board's clock, writes are ignored and reads
 * give 0.
 */
#include "board/chips/flash.h"

#include <cstring>
#include <set>
#include <vector>

#include "board/card.h"
#include "board/chips/flash_array.h"
#include "board/processor/clock.h"

namespace board {

constexpr uint32_t both(uint32_t chip) { return chip << 16 | chip; }
// 0x11223344 becomes 0x22114433: bytes trade places within each chip's half, not between the
// chips.
constexpr uint32_t swap_lanes(uint32_t v) { return (v & 0x00FF00FF) << 8 | (v >> 8 & 0x00FF00FF); }

// Far shorter than on the card, so that tests stay quick.
constexpr uint64_t PROGRAM_TIME = 10 * TICKS_PER_US, ERASE_TIME = 1 * TICKS_PER_MS;

constexpr uint32_t READY = both(0x80), SEQUENCE_ERROR = FLASH_PROGRAM_FAILED | FLASH_ERASE_FAILED;

// The folder is looked up at the first call only, so the card's options have to be set before
// anything touches the flash.
static FlashArray& array() {
    static auto* bytes =
        new FlashArray(card_options().folder.empty() ? "" : card_options().folder + "/flash");
    return *bytes;
}
uint8_t* flash_bytes() { return array().bytes(); }

namespace {

class Flash : public Device {
  public:
    FlashChips chips = P30_128M;
    std::function<uint32_t(FlashStep, uint32_t)> on_step;

    uint8_t* memory() override { return flash_bytes(); }

    // Goes byte by byte, most significant first, so size and alignment are free: two bytes at
    // offset 2 are the low half of the word at offset 0, taken with shifts 8 and 0.
    uint64_t read(uint64_t offset, unsigned size) override {
        uint64_t value = 0;
        for (unsigned i = 0; i < size; ++i, ++offset)
            value = value << 8 | (answer(uint32_t(offset & ~3u)) >> (24 - 8 * (offset & 3)) & 0xFF);
        return value;
    }

    void write(uint64_t offset, unsigned size, uint64_t value) override {
        // Only a full word reaches both chips at once; anything narrower is dropped.
        if (size != 4 || offset >= chips.bytes || busy()) return;
        const auto address = uint32_t(offset), data = uint32_t(value);
        // Codes are judged by the low half alone; the upper chip is taken to get the same one.
        const uint32_t code = on_lanes(data) & 0xFFFF;
        switch (_expected) {
            case Expected::COMMAND:
                return command(code & 0xFF);
            case Expected::WORD:
                _buffer = {{address, data}};
                return program(address);
            case Expected::COUNT:
                _expected = Expected::DATA;
                // The count is one less than the number of words: 31 announces 32 words, 128
                // bytes, which just fills a P30 buffer.
                _words_left = code + 1;
                _buffer.clear();
                if (_words_left * 4 > chips.buffer) finish(SEQUENCE_ERROR);
                return;
            case Expected::DATA:
                _buffer.push_back({address, data});
                // All words must fall in one aligned stretch of the buffer's size: with 128 bytes,
                // 0x7C and 0x80 do not go together.
                if (address / chips.buffer != _buffer[0].address / chips.buffer)
                    return finish(SEQUENCE_ERROR);
                if (--_words_left == 0) _expected = Expected::BUFFER_CONFIRM;
                return;
            case Expected::BUFFER_CONFIRM:
                return (code & 0xFF) == 0xD0 ? program(address) : finish(SEQUENCE_ERROR);
            case Expected::ERASE_CONFIRM:
                return (code & 0xFF) == 0xD0 ? erase(address) : finish(SEQUENCE_ERROR);
            case Expected::LOCK_KIND:
                return change_lock(address, code & 0xFF);
        }
    }

  private:
    enum class Shows { ARRAY, STATUS, IDENTIFIER, QUERY };
    enum class Expected { COMMAND, WORD, COUNT, DATA, BUFFER_CONFIRM, ERASE_CONFIRM, LOCK_KIND };
    struct Word {
        uint32_t address, value;
    };

    uint32_t on_lanes(uint32_t v) const { return chips.swapped ? swap_lanes(v) : v; }
    bool busy() const { return clock_now < _ready_at; }

    uint32_t block_size(uint32_t address) const {
        return address < chips.small_end ? chips.small_block : chips.block;
    }
    // Needs small_end to be a multiple of the large block. On the P30 parts 0x2ABCD gives 0x20000
    // and 0x5ABCD gives 0x40000.
    uint32_t block_of(uint32_t address) const { return address / block_size(address) * block_size(address); }

    uint32_t answer(uint32_t offset) const {
        // Ready is bit 7 of each half, so 0 reads as busy, and this holds in array mode too.
        if (busy()) return 0;
        switch (_shows) {
            case Shows::ARRAY:
                break;
            case Shows::STATUS:
                return on_lanes(READY | _errors);
            case Shows::IDENTIFIER:
                return on_lanes(both(identifier(offset)));
            case Shows::QUERY:
                return on_lanes(both(query(offset / 4)));
        }
        const uint8_t* b = flash_bytes() + offset;
        return uint32_t(b[0]) << 24 | b[1] << 16 | b[2] << 8 | b[3];
    }

    uint32_t identifier(uint32_t address) const {
        const uint32_t block = block_of(address);
        switch ((address - block) / 4) {
            case 0:
                return chips.maker;
            case 1:
                return chips.device;
            case 2:
                // 3 is locked down, 1 locked, 0 unlocked.
                return _locked_down.count(block) ? 3 : !_unlocked.count(block);
            case 6:
                return _configuration;
            default:
                return 0;
        }
    }

    uint32_t query(uint32_t word) const {
        if (!chips.buffer) return 0;
        if (word >= 0x10 && word <= 0x12) return uint32_t("QRY"[word - 0x10]);
        // The exponent is for one chip: the pair's 128 bytes are 64 each, so the answer is 6.
        return word == 0x2A ? uint32_t(__builtin_ctz(chips.buffer / 2)) : 0;
    }

    void command(uint32_t code) {
        // Commands that choose no mode of their own leave the status showing, so after a program
        // or an erase the array can be read here again only once 0xFF is given.
        _shows = Shows::STATUS;
        switch (code) {
            // clang-format off
            case 0xFF: _shows = Shows::ARRAY; break;
            case 0x90: _shows = Shows::IDENTIFIER; break;
            case 0x98: _shows = Shows::QUERY; break;
            case 0x70: break;
            case 0x50: _errors = 0; break;
            case 0x60: _expected = Expected::LOCK_KIND; break;
            case 0x20: _expected = Expected::ERASE_CONFIRM; break;
            case 0x40: _expected = Expected::WORD; break;
            case 0xE8: _expected = chips.buffer ? Expected::COUNT : Expected::COMMAND; break;
            default: finish(SEQUENCE_ERROR);
                // clang-format on
        }
    }

    void change_lock(uint32_t address, uint32_t kind) {
        _expected = Expected::COMMAND;
        const uint32_t block = block_of(address);
        // A locked-down block ignores the unlock, and nothing here takes it out of _locked_down
        // again.
        if (kind == 0xD0 && !_locked_down.count(block)) _unlocked.insert(block);
        if (kind == 0x01 || kind == 0x2F) _unlocked.erase(block);
        if (kind == 0x2F) _locked_down.insert(block);
        // The value travels in the address, not in the data: a write at 0x1C00 sets 0x0700.
        if (kind == 0x04) _configuration = address / 4 & 0xFFFF;
    }

    // What a step must pass before it changes the array; returns the bits of the chips that fail.
    uint32_t outcome(FlashStep step, uint32_t address, uint32_t failure) {
        if (!_unlocked.count(block_of(address))) return FLASH_LOCKED | failure;
        return on_step ? on_step(step, address) : 0;
    }
    static uint32_t failing_chips(uint32_t errors) {
        return (errors & 0xFFFF0000 ? 0xFFFF0000 : 0) | (errors & 0xFFFF ? 0xFFFF : 0);
    }

    void program(uint32_t address) {
        const uint32_t errors = outcome(FlashStep::PROGRAM, address, FLASH_PROGRAM_FAILED);
        const uint32_t kept = failing_chips(errors);
        for (const Word& word : _buffer) {
            array().keep(word.address + 4);
            uint8_t* b = flash_bytes() + word.address;
            // Programming only turns ones into zeros: 0xF0 programmed with 0x3C leaves 0x30. The
            // half of a failing chip is filled with ones first, so that chip's bytes stay as they
            // were.
            for (int i = 0; i < 4; ++i) b[i] &= uint8_t((word.value | kept) >> (24 - 8 * i));
        }
        finish(errors, PROGRAM_TIME);
    }

    void erase(uint32_t address) {
        const uint32_t errors = outcome(FlashStep::ERASE, address, FLASH_ERASE_FAILED);
        // Unlike in program, an error of either chip leaves the block untouched on both.
        if (!errors) {
            array().keep(block_of(address) + block_size(address));
            std::memset(flash_bytes() + block_of(address), 0xFF, block_size(address));
        }
        finish(errors, ERASE_TIME);
    }

    void finish(uint32_t errors, uint64_t time = 0) {
        _expected = Expected::COMMAND;
        // Errors pile up over several steps until command 0x50 clears them.
        _errors |= errors;
        // With no time given the chips are ready at once, since busy needs a moment later than
        // now.
        _ready_at = errors == FLASH_STUCK ? UINT64_MAX : clock_now + time;
    }

    Shows _shows = Shows::ARRAY;
    Expected _expected = Expected::COMMAND;
    uint32_t _errors = 0;
    uint64_t _ready_at = 0;
    uint32_t _words_left = 0;
    std::vector<Word> _buffer;
    std::set<uint32_t> _unlocked, _locked_down;  // blocks; all are locked at power-up
    uint32_t _configuration = 0x0700;
};

Flash& device() {
    static auto* pair = new Flash;
    return *pair;
}

}  // namespace

Device& flash() { return device(); }
// Only the layout changes: contents, locks and a sequence under way stay as they are.
void flash_fit(const FlashChips& chips) { device().chips = chips; }
void flash_on_step(std::function<uint32_t(FlashStep, uint32_t)> hook) { device().on_step = std::move(hook); }

}  // namespace board
