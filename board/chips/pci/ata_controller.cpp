/*
 * Presents two ATA sockets as a PCI function, with a command and a control block for each channel,
 * a bus master for both and a set of chip registers. Accesses to the blocks go straight to the
 * socket. When a socket reports a change through on_change, the bus master latches its interrupt
 * and tries to move data, and then the function's interrupt line is worked out again. Data moves
 * at once, inside the call that made it possible, whether the socket or the START bit came last.
 */
#include "board/chips/pci/ata_controller.h"

#include <algorithm>
#include <cstring>
#include <filesystem>

#include "board/card.h"
#include "board/processor/memory.h"

namespace board {

static AtaSocket* make_sockets() {
    auto* const sockets = new AtaSocket[2];
    const std::string image = card_options().folder + "/compactflash";
    // The folder is tested first, because without one the path would point into the host's root.
    // Only channel 1 gets an image.
    if (!card_options().folder.empty() && std::filesystem::exists(image)) sockets[1].insert(image);
    return sockets;
}
static AtaSocket& socket(unsigned channel) {
    static AtaSocket* const sockets = make_sockets();
    return sockets[channel];
}

namespace {

class CommandBlock : public Device {
  public:
    explicit CommandBlock(AtaSocket& socket) : _socket(socket) {}
    uint64_t read(uint64_t offset, unsigned) override {
        return offset == 0 ? _socket.read_data() : _socket.read(unsigned(offset));
    }
    void write(uint64_t offset, unsigned, uint64_t value) override {
        // The data register takes 16 bits, the others 8.
        if (offset == 0) return _socket.write_data(uint16_t(value));
        _socket.write(unsigned(offset), uint8_t(value));
    }

  private:
    AtaSocket& _socket;
};

class ControlBlock : public Device {
  public:
    explicit ControlBlock(AtaSocket& socket) : _socket(socket) {}
    uint64_t read(uint64_t, unsigned) override { return _socket.alternate_status(); }
    void write(uint64_t offset, unsigned, uint64_t value) override {
        if (offset == 2) _socket.control(uint8_t(value));
    }

  private:
    AtaSocket& _socket;
};

// The table that tells a bus master where in memory its data lies.
class Regions {
  public:
    explicit Regions(uint32_t table) : _entry(table) {}

    // False when the table or the memory ends before the data.
    bool move(uint8_t* data, unsigned size, bool to_memory) {
        // Sectors and regions need not match: one sector may be spread over several regions, and
        // one region may serve many sectors.
        while (size) {
            if (!_left && !next()) return false;
            const unsigned part = std::min(size, _left);
            std::memcpy(to_memory ? _at : data, to_memory ? data : _at, part);
            _at += part;
            _left -= part;
            data += part;
            size -= part;
        }
        return true;
    }
    // Stays false when an entry's memory was refused, since next has set _left by then; transfer
    // tells an error from a plain end by this.
    bool used_up() const { return _last && !_left; }

  private:
    bool next() {
        struct {
            uint32_t address;
            uint16_t size, flags;
        } entry;
        const uint8_t* const place = memory_at(_entry, sizeof entry);
        if (_last || !place) return false;
        std::memcpy(&entry, place, sizeof entry);
        _entry += sizeof entry;
        _last = entry.flags & 0x8000;
        // A size of 0 stands for 64 KiB, which 16 bits cannot hold.
        _left = entry.size ? entry.size : 0x10000;
        _at = memory_at(entry.address, _left);
        return _at;
    }

    uint32_t _entry;
    uint8_t* _at = nullptr;
    unsigned _left = 0;
    bool _last = false;
};

class BusMaster : public Device {
  public:
    uint64_t read(uint64_t offset, unsigned size) override { return _registers.read(offset, size); }

    void write(uint64_t offset, unsigned size, uint64_t value) override {
        const unsigned channel = unsigned(offset / 8);
        uint8_t& status = _bytes[8 * channel + STATUS];
        if (offset % 8 == STATUS) {
            // Writing 1 clears a bit, except ACTIVE, which a write here leaves alone: 0x07 becomes
            // 0x03 when 0x04 is written.
            status &= uint8_t(~value | ACTIVE);
            return;
        }
        _registers.write(offset, size, value);
        if (offset % 8 != COMMAND) return;
        status = uint8_t(value & START ? status | ACTIVE : status & ~ACTIVE);
        transfer(channel);
    }

    void socket_changed(unsigned channel) {
        if (socket(channel).interrupts()) _bytes[8 * channel + STATUS] |= INTERRUPT;
        // The channel may have been started before the socket wanted data, so the transfer is
        // tried again.
        transfer(channel);
    }

  private:
    enum : unsigned { COMMAND = 0, STATUS = 2, TABLE = 4 };
    enum : uint8_t { START = 1, TO_MEMORY = 8 };              // command
    enum : uint8_t { ACTIVE = 1, ERROR = 2, INTERRUPT = 4 };  // status

    void transfer(unsigned channel) {
        AtaSocket& s = socket(channel);
        uint8_t* const bytes = _bytes + 8 * channel;
        const bool to_memory = bytes[COMMAND] & TO_MEMORY;
        // The directions must agree: a socket that takes data needs TO_MEMORY clear. Otherwise
        // nothing moves and ACTIVE stays set.
        if (!(bytes[STATUS] & ACTIVE) || !s.wants_dma() || s.writes() == to_memory) return;
        uint32_t table;
        std::memcpy(&table, bytes + TABLE, sizeof table);
        Regions regions(table);
        while (uint8_t* const sector = s.next_dma_sector()) {
            if (regions.move(sector, 512, to_memory)) continue;
            // Sectors left over after a complete table stop the channel without ERROR; a table or
            // memory that gives out early sets it.
            if (!regions.used_up()) bytes[STATUS] |= ERROR;
            bytes[STATUS] &= uint8_t(~ACTIVE);
            return;
        }
        // A table with room left keeps ACTIVE set although the socket has no more sectors.
        if (regions.used_up()) bytes[STATUS] &= uint8_t(~ACTIVE);
    }

    uint8_t _bytes[16] = {};
    PlainRegisters _registers{_bytes, sizeof _bytes};
};

// Timings and such, which only remember the last write, and each channel's interrupt and reset line.
class ChipRegisters : public Device {
  public:
    uint64_t read(uint64_t offset, unsigned size) override { return _registers.read(offset, size); }
    void write(uint64_t offset, unsigned size, uint64_t value) override {
        // Noted before the write, because reset is given the old level of each line along with the
        // new one.
        const uint8_t before[] = {_bytes[0xA0], _bytes[0xE0]};
        _registers.write(offset, size, value);
        for (unsigned channel = 0; channel < 2; ++channel)
            socket(channel).reset(before[channel] & RESET, _bytes[0xA0 + 0x40 * channel] & RESET);
        drive_interrupt();
    }

    void drive_interrupt() {
        bool up = false;
        for (unsigned channel = 0; channel < 2; ++channel) {
            // Bit 6 masks channel 0 and bit 7 channel 1. A masked channel still shows its pending
            // bit and is only kept off the line.
            const bool pending = socket(channel).interrupts(), masked = _bytes[0x4A] & 0x40 << channel;
            uint8_t& status = _bytes[0xA1 + 0x40 * channel];
            status = uint8_t(pending ? status | 0x08 : status & ~0x08);
            up |= pending && !masked;
        }
        // The function has to exist by now: a socket that called on_change while make_controller
        // runs would enter the initialization of its static a second time.
        ata_controller().set_interrupt(up);
    }

  private:
    enum : uint8_t { RESET = 4 };
    uint8_t _bytes[256] = {};
    PlainRegisters _registers{_bytes, sizeof _bytes};
};

}  // namespace

static PciFunction& make_controller() {
    auto& function = *new PciFunction(0x1095, 0x0680, 0x010485);
    auto& bus_master = *new BusMaster;
    auto& chip = *new ChipRegisters;
    for (unsigned channel = 0; channel < 2; ++channel) {
        AtaSocket& s = socket(channel);
        // BARs 0x10 and 0x14 belong to channel 0, 0x18 and 0x1C to channel 1.
        function.add_bar(0x10 + 8 * channel, PciFunction::IO, 8, *new CommandBlock(s));
        function.add_bar(0x14 + 8 * channel, PciFunction::IO, 4, *new ControlBlock(s));
        // The lambda keeps references to bus_master and chip, so both must live as long as the
        // socket; the channel is copied, because the loop variable does not last.
        s.on_change = [&bus_master, &chip, channel] {
            bus_master.socket_changed(channel);
            chip.drive_interrupt();
        };
    }
    function.add_bar(0x20, PciFunction::IO, 16, bus_master);
    function.add_bar(0x24, PciFunction::MEMORY, 256, chip);
    function.wire_interrupt(1, 12);
    return function;
}

PciFunction& ata_controller() {
    static PciFunction& function = make_controller();
    return function;
}

AtaSocket& compact_flash_socket() { return socket(1); }

}  // namespace board
