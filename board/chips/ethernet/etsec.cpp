/*
 * Plays four Ethernet controllers that pass frames between host functions and descriptor rings in
 * the card's memory. Register writes place the rings, start timed events for graceful stops and
 * PHY management, and switch on a poll that sends what the firmware has queued, every millisecond
 * and before the processor idles. Incoming frames are put into the receive ring as soon as they
 * are handed over. Events are gathered in IEVENT by raise(), which keeps each controller's three
 * interrupt lines in step with the unmasked ones.
 */
#include "board/chips/ethernet/etsec.h"

#include <algorithm>

#include "board/chips/mpic.h"
#include "board/processor/clock.h"
#include "board/processor/cpu.h"
#include "board/processor/memory.h"

namespace board {

namespace {

enum Register : unsigned {
    IEVENT = 0x010,
    IMASK = 0x014,
    DMACTRL = 0x02C,
    TQUEUE = 0x114,
    TBASE0 = 0x204,
    RSTAT = 0x304,
    RQUEUE = 0x314,
    MRBLR = 0x340,
    RBASE0 = 0x404,
    MACCFG1 = 0x500,
    MACCFG2 = 0x504,
    MIIMCOM = 0x524,
    MIIMADD = 0x528,
    MIIMCON = 0x52C,
    MIIMSTAT = 0x530,
    MACSTNADDR1 = 0x540,
    MACSTNADDR2 = 0x544,
    WINDOW = 0x1000,
};
enum : uint32_t { GTSC = 0x02000000, TXF = 0x00100000, MMRD = 0x400, MMWR = 0x200, GRSC = 0x100, RXF = 0x80 };
enum : uint32_t { TX_EVENTS = 0x00300000, RX_EVENTS = 0x00008080 };
enum : uint32_t { GRS = 0x10, GTS = 0x08 };                      // DMACTRL
enum : uint32_t { RX_ENABLE = 4, TX_ENABLE = 1 };                // MACCFG1
enum : uint32_t { MODE = 0x300, BYTE = 0x200, NIBBLE = 0x100 };  // MACCFG2
constexpr uint32_t QHLT = 0x00800000, TX_QUEUE_0 = 0x8000, RX_QUEUE_0 = 0x80;
constexpr size_t MIN_FRAME = 60, CRC_SIZE = 4;

struct Lines {
    unsigned tx, rx, error;
};
constexpr Lines lines[ETHERNET_PORTS] = {{33, 34, 38}, {39, 40, 44}, {35, 36, 37}, {41, 42, 43}};

// Where the controller stands in a ring of descriptors in memory.
class Ring {
  public:
    enum : uint16_t { OWNED = 0x8000, WRAP = 0x2000, INTERRUPT = 0x1000, TRUNCATED = 0x0001 };

    void start(uint32_t base) { _base = _at = base; }
    // A position outside memory counts as not owned; this test has to come first, since field()
    // reads through that same address.
    bool owned() const { return memory_at(_at, 8) && (field(0, 2) & OWNED); }
    size_t length() const { return field(2, 2); }
    char* buffer(size_t size) const { return reinterpret_cast<char*>(memory_at(field(4, 4), size)); }

    // Gives the descriptor back and goes on. True when it asks for an interrupt.
    bool finish(size_t length, uint16_t errors = 0) {
        // Read before the descriptor is given back, because the wrap and interrupt bits are still
        // needed. A status of 0xB000 is written back as 0x3000, returns the ring to its base and
        // asks for an interrupt.
        const uint16_t status = uint16_t(field(0, 2));
        descriptor().write(0, 2, (status & ~OWNED) | errors);
        descriptor().write(2, 2, length);
        _at = status & WRAP ? _base : _at + 8;
        return status & INTERRUPT;
    }

  private:
    PlainRegisters descriptor() const { return {memory_at(_at, 8), 8}; }
    uint64_t field(unsigned offset, unsigned size) const { return descriptor().read(offset, size); }

    uint32_t _base = 0, _at = 0;
};

void poll_all();

class Controller {
  public:
    explicit Controller(unsigned unit) : _unit(unit) {}

    std::function<void(const std::string&)> sent;
    uint64_t tx_stop_ticks = 10 * TICKS_PER_US, rx_stop_ticks = 10 * TICKS_PER_US;

    uint32_t& reg(unsigned offset) { return _registers[offset / 4]; }

    void write(unsigned offset, uint32_t value) {
        // Taken before the register changes. Stops and PHY reads start when their bit goes from 0
        // to 1, so writing the same value again does not start them twice.
        const uint32_t newly_set = value & ~reg(offset);
        // In these two registers a written 1 clears the bit. That is also how the firmware
        // releases a halted receive queue.
        reg(offset) = offset == IEVENT || offset == RSTAT ? reg(offset) & ~value : value;
        switch (offset) {
            case IEVENT:
            case IMASK:
                // No new event, but clearing or masking one may change the lines.
                return raise(0);
            case DMACTRL:
                if (newly_set & GTS) _tx_stopped.in(tx_stop_ticks);
                if (newly_set & GRS) _rx_stopped.in(rx_stop_ticks);
                return;
            case TBASE0:
                return _tx.start(value);
            case RBASE0:
                return _rx.start(value);
            case MACCFG1:
                if (!(value & TX_ENABLE)) return _poll.cancel();
                // Lets frames leave when the processor has nothing to do, without waiting for the
                // next poll. One function serves all units, as transmit() checks for itself
                // whether its unit may send.
                cpu_before_idle(poll_all);
                return _poll.in(TICKS_PER_MS);
            case MIIMCOM:
                if (newly_set & 1) _mii_read.in(MII_TICKS);
                return;
            case MIIMCON:
                // Unlike a read, each write to this register starts a PHY write, whatever the
                // value.
                return _mii_written.in(MII_TICKS);
        }
    }

    void raise(uint32_t events) {
        // A masked event stays in IEVENT and raises its line as soon as IMASK lets it through.
        const uint32_t pending = (reg(IEVENT) |= events) & reg(IMASK);
        mpic_set_line(lines[_unit].tx, pending & TX_EVENTS);
        mpic_set_line(lines[_unit].rx, pending & RX_EVENTS);
        mpic_set_line(lines[_unit].error, pending & ~(TX_EVENTS | RX_EVENTS));
    }

    void transmit() {
        // The transmitter must be enabled, queue 0 switched on and no graceful stop requested;
        // otherwise the descriptors stay with the controller until a later call.
        if (!(reg(MACCFG1) & TX_ENABLE) || !(reg(TQUEUE) & TX_QUEUE_0) || (reg(DMACTRL) & GTS)) return;
        while (_tx.owned()) {
            const char* const bytes = _tx.buffer(_tx.length());
            // The frame is copied before finish() hands the buffer back to the firmware. A buffer
            // outside memory gives an empty frame.
            std::string frame(bytes ? bytes : "", bytes ? _tx.length() : 0);
            // Short frames are filled with zeros to the Ethernet minimum without check sequence:
            // 42 bytes become 60.
            frame.resize(std::max(frame.size(), MIN_FRAME));
            if (_tx.finish(_tx.length())) raise(TXF);
            // Without a link or a listener the frame is lost, yet its descriptor is finished all
            // the same, so the firmware's ring does not fill up.
            if (sent && linked()) sent(frame);
        }
    }

    bool receiving() {
        return linked() && (reg(MACCFG1) & RX_ENABLE) && (reg(RQUEUE) & RX_QUEUE_0) && !(reg(DMACTRL) & GRS);
    }

    void receive(std::string frame) {
        if (!receiving() || (reg(RSTAT) & QHLT)) return;
        // Only frames to the unit's own address or to broadcast get in; others are dropped without
        // an event.
        if (!frame.starts_with(own_address()) && !frame.starts_with("\xFF\xFF\xFF\xFF\xFF\xFF")) return;
        if (!_rx.owned()) {
            // With no free descriptor the frame is dropped and the queue halts. Later frames are
            // dropped too, even if descriptors are free again, until the firmware clears the bit
            // in RSTAT.
            reg(RSTAT) |= QHLT;
            return;
        }
        // Four filler bytes take the place of the check sequence, which the reported length
        // includes: a frame of 60 bytes is stored as 64, or cut to MRBLR and marked truncated.
        frame.append(CRC_SIZE, '\xCC');
        const size_t length = std::min<size_t>(frame.size(), reg(MRBLR));
        if (char* const buffer = _rx.buffer(length)) frame.copy(buffer, length);
        if (_rx.finish(length, length < frame.size() ? Ring::TRUNCATED : 0)) raise(RXF);
    }

  private:
    static constexpr uint64_t MII_TICKS = 26 * TICKS_PER_US;  // 64 bits at 2.5 MHz

    bool linked() {
        // The firmware has to set MACCFG2 to the speed that the PHY settled on; until it does, no
        // frame passes either way.
        return phy(_unit).link && (reg(MACCFG2) & MODE) == (phy(_unit).gigabit() ? BYTE : NIBBLE);
    }

    std::string own_address() {
        // The registers hold the address last byte first. For 00:01:02:03:04:05 they are
        // 0x05040302 and 0x01000000, which join to 0x050403020100, and the loop takes the bytes
        // from the low end.
        const uint64_t reversed = uint64_t(reg(MACSTNADDR1)) << 16 | reg(MACSTNADDR2) >> 16;
        std::string address;
        for (unsigned i = 0; i < 6; ++i) address += char(reversed >> 8 * i);
        return address;
    }

    // Every controller's management lines reach all PHYs.
    void end_mii(uint32_t event) {
        // 0x0209 means register 9 of the PHY at address 2.
        const unsigned address = reg(MIIMADD) >> 8 & 31, number = reg(MIIMADD) & 31;
        const bool there = address < ETHERNET_PORTS;
        // An address without a PHY reads as all ones, and a write to it is dropped; the event
        // comes in both cases, so a scan of the addresses does not hang.
        if (event == MMRD) reg(MIIMSTAT) = there ? phy(address).read(number) : 0xFFFF;
        if (event == MMWR && there) phy(address).write(number, uint16_t(reg(MIIMCON)));
        raise(event);
    }

    const unsigned _unit;
    uint32_t _registers[WINDOW / 4] = {};
    Ring _tx, _rx;
    Event _mii_read{[this] { end_mii(MMRD); }}, _mii_written{[this] { end_mii(MMWR); }};
    Event _tx_stopped{[this] { raise(GTSC); }}, _rx_stopped{[this] { raise(GRSC); }};
    // Sets itself again after each run, until clearing TX_ENABLE cancels it.
    Event _poll{[this] {
        transmit();
        _poll.in(TICKS_PER_MS);
    }};
};

Controller& controller(uint64_t unit) {
    static auto* all =
        new Controller[ETHERNET_PORTS]{Controller(0), Controller(1), Controller(2), Controller(3)};
    return all[unit];
}

void poll_all() {
    for (unsigned unit = 0; unit < ETHERNET_PORTS; ++unit) controller(unit).transmit();
}

class Windows : public Device {
    uint64_t read(uint64_t offset, unsigned) override {
        // Offset 0x1014 is IMASK of unit 1. Reading changes nothing, not even in the event
        // register.
        return controller(offset / WINDOW).reg(offset % WINDOW);
    }
    void write(uint64_t offset, unsigned, uint64_t value) override {
        controller(offset / WINDOW).write(offset % WINDOW, uint32_t(value));
    }
};

}  // namespace

Device& etsec() {
    static Device& windows = *new Windows;
    return windows;
}

void etsec_on_frame(unsigned unit, std::function<void(const std::string&)> sent) {
    controller(unit).sent = std::move(sent);
}
void etsec_receive(unsigned unit, const std::string& frame) { controller(unit).receive(frame); }
bool etsec_running(unsigned unit) { return controller(unit).receiving(); }
void etsec_raise(unsigned unit, uint32_t events) { controller(unit).raise(events); }
void etsec_stop_times(unsigned unit, uint64_t tx_ticks, uint64_t rx_ticks) {
    controller(unit).tx_stop_ticks = tx_ticks;
    controller(unit).rx_stop_ticks = rx_ticks;
}

}  // namespace board
