/*
 * Runs the master side of two bus controllers. Control writes decide where a START or STOP falls,
 * an access to the data register starts a byte, and an event on the board's clock ends it:
 * end_byte then passes the byte to or from the addressed slave and reports in the status. Both
 * controllers share one interrupt line, so a change of status or control drives it anew from the
 * two together.
 */
#include "board/chips/i2c.h"

#include "board/chips/i2c_slaves.h"
#include "board/chips/mpic.h"
#include "board/processor/clock.h"

namespace board {

enum : uint64_t { OWN_ADDRESS = 0, DIVIDER = 4, CONTROL = 8, STATUS = 12, DATA = 16 };
enum : uint8_t {  // control
    ENABLE = 0x80,
    INTERRUPTS = 0x40,
    MASTER = 0x20,
    TRANSMIT = 0x10,
    NO_ACKNOWLEDGE = 0x08,
    REPEATED_START = 0x04,
};
enum : uint8_t {  // status
    COMPLETE = 0x80,
    BUSY = 0x20,
    LOST = 0x10,
    PENDING = 0x02,
    NOT_ACKNOWLEDGED = 0x01,
};

class I2cController;
static I2cController& controller(unsigned bus);
static void drive_shared_line();

class I2cController : public Device {
  public:
    explicit I2cController(unsigned bus) : _bus(bus) {}

    bool interrupts() const { return (_control & INTERRUPTS) && (_status & PENDING); }

    void disturb(uint8_t status) {
        _byte_over.cancel();
        set_status(status);
    }

    uint64_t read(uint64_t offset, unsigned) override {
        if (offset == CONTROL) return _control;
        if (offset == STATUS) return _status;
        if (offset != DATA) return offset < sizeof _others ? _others[offset] : 0;
        const uint8_t byte = _data;
        // A read hands over the last byte and sets off the next. The first read after an address
        // therefore gives a stale byte, and a driver has to leave master receive before it fetches
        // the final one.
        if ((_control & (MASTER | TRANSMIT)) == MASTER) start_byte();
        return byte;
    }

    void write(uint64_t offset, unsigned, uint64_t value) override {
        const auto byte = uint8_t(value);
        if (offset == CONTROL) {
            set_control(byte);
        } else if (offset == STATUS) {  // only these two can be cleared
            // Writing 0 clears and writing 1 keeps: status 0xA2 becomes 0xA0 when 0x00 is written.
            set_status((_status & ~(PENDING | LOST)) | (_status & byte & (PENDING | LOST)));
        } else if (offset == DATA) {
            _data = byte;
            if ((_control & (MASTER | TRANSMIT)) == (MASTER | TRANSMIT)) start_byte();
        } else if (offset < sizeof _others) {
            _others[offset] = byte;
        }
    }

  private:
    void set_status(unsigned status) {
        _status = uint8_t(status);
        drive_shared_line();
    }

    void set_control(uint8_t value) {
        const bool was_master = _control & MASTER;
        // Without ENABLE all other bits drop too, so switching off a master also runs through the
        // STOP below.
        _control = value & ENABLE ? value : 0;
        const bool master = _control & MASTER;
        if (master && (!was_master || (value & REPEATED_START))) _address_follows = true;
        if (master && !was_master) _status |= BUSY;
        if (!master && was_master) {  // STOP, unless a slave that sends still holds the data line
            _byte_over.cancel();
            _status |= COMPLETE;
            // A reader has to refuse its last byte before the STOP, or BUSY stays set.
            // _slave_sends is cleared afterwards, so the next STOP frees the bus.
            if (!_slave_sends) _status &= uint8_t(~BUSY);
            _slave_sends = false;
        }
        if (!_control) _status = COMPLETE;
        drive_shared_line();
    }

    void start_byte() {
        set_status(_status & ~(COMPLETE | NOT_ACKNOWLEDGED));
        _byte_over.in(90 * TICKS_PER_US);
    }

    void end_byte() {
        bool acknowledged;
        if (_address_follows) {
            _address_follows = false;
            // Bit 0 is the direction: 0x33 addresses slave 0x32 and makes it the sender.
            _slave = i2c_slave(_bus, _data & ~1);
            _slave_sends = _slave && (_data & 1);
            acknowledged = _slave;
            if (_slave) _slave->start();
        } else if (_control & TRANSMIT) {
            acknowledged = _slave && _slave->write(_data);
        } else {
            // With no slave sending, the idle line reads as ones.
            _data = _slave_sends ? _slave->read() : 0xFF;
            // When receiving, the controller itself acknowledges, so a byte it refuses also ends
            // with NOT_ACKNOWLEDGED in the status.
            acknowledged = !(_control & NO_ACKNOWLEDGE);
            if (!acknowledged) _slave_sends = false;
        }
        set_status(_status | COMPLETE | PENDING | (acknowledged ? 0 : NOT_ACKNOWLEDGED));
    }

    const unsigned _bus;
    uint8_t _control = 0, _status = COMPLETE, _data = 0;
    uint8_t _others[8] = {};
    bool _address_follows = false;
    I2cSlave* _slave = nullptr;  // the one that was addressed; null: nobody answered
    bool _slave_sends = false;   // until a byte is not acknowledged
    Event _byte_over{[this] { end_byte(); }};
};

static I2cController& controller(unsigned bus) {
    static I2cController* const controllers[] = {new I2cController(0), new I2cController(1)};
    return *controllers[bus];
}

static void drive_shared_line() {
    mpic_set_line(47, controller(0).interrupts() || controller(1).interrupts());
}

Device& i2c(unsigned bus) { return controller(bus); }
void i2c_disturb(unsigned bus, uint8_t status) { controller(bus).disturb(status); }

}  // namespace board
