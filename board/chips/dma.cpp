/*
 * Plays four DMA channels, each with a block of 32 registers. A transfer starts from a write to
 * the destination register or from a descriptor chain; begin() only sets a timer, and the data
 * moves in one go when end() runs. The outcome goes into the status register, which also drives
 * the channel's interrupt line, or else the next descriptor of the chain is fetched and the cycle
 * repeats. Since the registers are read at the end, they must stay unchanged while a transfer is
 * pending.
 */
#include "board/chips/dma.h"

#include <cstring>
#include <utility>

#include "board/chips/mpic.h"
#include "board/processor/bus.h"
#include "board/processor/clock.h"
#include "board/processor/memory.h"

namespace board {

namespace {

enum Register : unsigned {
    MODE,
    STATUS,
    LINK_HIGH,
    LINK,
    SOURCE_HIGH,
    SOURCE,
    DESTINATION_HIGH,
    DESTINATION,
    COUNT,
    NEXT_HIGH,
    NEXT,
    REGISTERS = 32
};
enum Mode : uint32_t { START_WITH_DESTINATION = 0x400, ONE_REGISTER = 0x2000, CHAIN = 0x200000 };
enum Status : uint32_t { BLOCK_END = 2, CHAIN_END = 8, PROGRAMMING_ERROR = 0x10, TRANSFER_ERROR = 0x80 };

// What answers for a range of addresses: memory, or the registers of a device, or nobody.
struct Target {
    // Memory is tried first, then the bus. The whole range has to fit into one window, otherwise
    // neither pointer is set and answers() is false. A device backed by plain memory is reached
    // through its bytes, so its registers are not called.
    Target(uint64_t address, uint64_t size) : bytes(memory_at(address, size)) {
        const Window window = bus_find(address);
        const bool nobody = window.base == 0;  // where memory begins, too
        if (bytes || nobody || address + size > window.high) return;
        offset = address - window.base;
        device = window.device;
        if (device->memory()) bytes = device->memory() + offset;
    }
    bool answers() const { return bytes || device; }
    uint64_t read(uint64_t at) const {
        if (!bytes) return device->read(offset + at, 8);
        uint64_t value;
        std::memcpy(&value, bytes + at, 8);
        return value;
    }
    void write(uint64_t at, uint64_t value) const {
        if (bytes)
            std::memcpy(bytes + at, &value, 8);
        else
            device->write(offset + at, 8, value);
    }

    uint8_t* bytes;
    Device* device = nullptr;
    uint64_t offset = 0;
};

class Channel {
  public:
    explicit Channel(unsigned number) : _number(number) {}

    uint32_t read(unsigned reg) const { return _registers[reg]; }
    void write(unsigned reg, uint32_t value) {
        // Writing a 1 clears that bit: with 0x0A in the register, writing 0x08 leaves 0x02. Going
        // through set_status lets the interrupt line fall once no bit is left.
        if (reg == STATUS) return set_status(_registers[STATUS] & ~value);
        _registers[reg] = value;
        if (reg == DESTINATION && (_registers[MODE] & START_WITH_DESTINATION)) begin();
    }

    void start_chain() {
        if (_registers[MODE] & CHAIN) fetch();
    }

    bool fails_next = false;

  private:
    uint64_t address(Register high) const {
        // The low four bits of the high word extend the address to 36 bits: 0x1 and 0xE0000000
        // give 0x1E0000000. This relies on each low register following its high one in the
        // enumeration.
        return uint64_t(_registers[high] & 0xF) << 32 | _registers[high + 1];
    }

    void set_status(uint32_t status) {
        _registers[STATUS] = status;
        // Channels 0 to 3 use sources 24 to 27, and the line is up while any status bit is set.
        mpic_set_line(24 + _number, status);
    }

    void fetch() {
        // Descriptors are aligned to 32 bytes; the mask drops the low bits of the link, which are
        // not part of the address.
        const uint8_t* descriptor = memory_at(address(LINK_HIGH) & ~uint64_t(31), 32);
        if (!descriptor) return set_status(TRANSFER_ERROR);
        // The order of the words in memory, which is not that of the registers: the count comes
        // last. They are big-endian, hence the swap.
        static constexpr Register order[] = {SOURCE_HIGH, SOURCE, DESTINATION_HIGH, DESTINATION, NEXT_HIGH,
                                             NEXT,        COUNT};
        for (const Register reg : order) {
            std::memcpy(&_registers[reg], descriptor, 4);
            _registers[reg] = __builtin_bswap32(_registers[reg]);
            descriptor += 4;
        }
        begin();
    }

    void begin() {
        constexpr uint64_t LATENCY = TICKS_PER_US / 2, BYTES_PER_TICK = 10;
        if (!_registers[COUNT]) return set_status(PROGRAMMING_ERROR);
        // The delay grows with the size: 4096 bytes take the latency and 409 ticks.
        _end.in(LATENCY + _registers[COUNT] / BYTES_PER_TICK);
    }

    void end() {
        // The exchange clears the flag, so a requested failure hits one transfer, and it is tested
        // first so that this transfer moves nothing.
        if (std::exchange(fails_next, false) || !move()) return set_status(TRANSFER_ERROR);
        if (!(_registers[MODE] & CHAIN)) return set_status(BLOCK_END);
        // Bit 0 of the next link marks the last descriptor. Until then the chain goes on without a
        // status, and so without an interrupt between blocks.
        if (_registers[NEXT] & 1) return set_status(CHAIN_END);
        _registers[LINK_HIGH] = _registers[NEXT_HIGH];
        _registers[LINK] = _registers[NEXT];
        fetch();
    }

    bool move() {
        const uint32_t size = _registers[COUNT];
        const Target from(address(SOURCE_HIGH), size), to(address(DESTINATION_HIGH), size);
        if (!from.answers() || !to.answers()) return false;
        if (from.bytes && to.bytes) {
            std::memcpy(to.bytes, from.bytes, size);
            return true;
        }
        const bool advance = !(_registers[MODE] & ONE_REGISTER);
        // With a device on either side the data goes in whole 64-bit accesses; a size of 20 moves
        // 16 bytes and leaves the last 4. With ONE_REGISTER every value goes to the same
        // destination while the source still advances.
        for (uint32_t at = 0; at + 8 <= size; at += 8) to.write(advance ? at : 0, from.read(at));
        return true;
    }

    const unsigned _number;
    uint32_t _registers[REGISTERS] = {};
    Event _end{[this] { end(); }};
};

class Controller : public Device {
  public:
    uint64_t read(uint64_t offset, unsigned) override { return at(offset).read(offset / 4 % REGISTERS); }
    void write(uint64_t offset, unsigned, uint64_t value) override {
        at(offset).write(offset / 4 % REGISTERS, uint32_t(value));
    }
    // A channel's block is 0x80 bytes, so offset 0x94 is register 5 of channel 1.
    Channel& at(uint64_t offset) { return _channels[offset / 4 / REGISTERS]; }

  private:
    Channel _channels[4]{Channel(0), Channel(1), Channel(2), Channel(3)};
};

Controller& controller() {
    static Controller& chip = *new Controller;
    return chip;
}

}  // namespace

Device& dma() { return controller(); }
void dma_start_chain() { controller().at(0).start_chain(); }
void dma_fail_next_transfer(unsigned channel) { controller().at(channel * REGISTERS * 4).fails_next = true; }

}  // namespace board
