#include "bsp/i2c.h"

#include "zyk/clock.h"
#include "zyk/critical.h"
#include "zyk/interrupts/extintr_pic.h"

namespace mv {

enum : u32 { CONTROLLERS = 0xE0003000, OWN_ADDRESS = 0, DIVIDER = 4, CONTROL = 8, STATUS = 12, DATA = 16 };
enum : u8 {  // control
    ENABLE = 0x80,
    INTERRUPTS = 0x40,
    MASTER = 0x20,  // set: START, cleared: STOP
    TRANSMIT = 0x10,
    NO_ACKNOWLEDGE = 0x08,  // of the next received byte
    REPEATED_START = 0x04,
};
enum : u8 {  // status
    COMPLETE = 0x80,
    ADDRESSED = 0x40,
    BUSY = 0x20,
    LOST = 0x10,
    PENDING = 0x02,
    NOT_ACKNOWLEDGED = 0x01,
};
constexpr u32 TRANSFER_US = 10'000;

i2c_bus i2c_buses[2];
i2c_bus* i2c_get_bus(u32 bus) { return &i2c_buses[bus]; }

static u8 read(const i2c_bus* b, u32 reg) { return io_read8(CONTROLLERS + b->base + reg); }
static void write(const i2c_bus* b, u32 reg, u8 value) { io_write8(CONTROLLERS + b->base + reg, value); }
static void control(i2c_bus* b, u32 bits) { write(b, CONTROL, b->cr = u8(bits)); }
static void switch_off(i2c_bus* b) { control(b, 0); }
static void switch_on(i2c_bus* b) { control(b, ENABLE | INTERRUPTS); }
void i2c_stop(i2c_bus* b) { control(b, b->cr & ~MASTER); }

// ---- Set-up

static void create_once(i2c_bus* b, u32 bus) {
    critical_section guard;
    if (b->initialised) return;
    b->base = 0x100 * bus;
    b->bus = bus;
    mutex_init(&b->lock);
    procure_object_init(&b->done, 0);
    b->initialised = 1;  // from now on interrupts look at its registers
}

void i2c_controller_init(i2c_bus* b, u32 bus, u8 own_address, u8 divider) {
    create_once(b, bus);
    mutex_guard guard(&b->lock);  // a transfer of another thread ends first
    switch_off(b);
    write(b, DIVIDER, (read(b, DIVIDER) & 0xC0) | (divider & 0x3F));
    read(b, DIVIDER);
    write(b, OWN_ADDRESS, (read(b, OWN_ADDRESS) & 1) | (own_address & ~1));
    switch_on(b);
    static const int vector = intr_establish(47, 13, i2c_interrupt, nullptr);
    intr_enable(vector);
}

void i2c_bus_init(u32 bus) { i2c_controller_init(i2c_get_bus(bus), bus, 0x2F, 0x32); }

// ---- The steps of a transfer, one interrupt each. Between two of
// them its owner may give up, so each is a critical section.

static void finish(i2c_bus* b, s32 status) {
    b->state = I2C_IDLE;
    b->buf = nullptr;
    b->count = 0;
    b->status = status;
    procure_signal_one(&b->done);  // may switch to the owner: nothing follows
}

// Takes a byte, which makes the controller receive the next one: it has to know before whether that one is
// the last, and when no more is wanted.
static u8 receive(i2c_bus* b, u32 more) {
    if (b->stop && more == 1) write(b, CONTROL, b->cr | NO_ACKNOWLEDGE);
    if (b->stop && more == 0) i2c_stop(b);
    return read(b, DATA);
}

static void i2c_rx_step(i2c_bus* b) {
    *b->buf++ = receive(b, --b->count);
    if (!b->count) finish(b, 0);
}

static void i2c_tx_step(i2c_bus* b) {
    if (b->count) {
        --b->count;
        write(b, DATA, *b->buf++);
    } else {
        if (b->stop) i2c_stop(b);
        finish(b, 0);
    }
}

static s32 next_byte(i2c_bus* b, bool acknowledged) {
    if (!(b->cr & MASTER)) return I2C_NOT_MASTER;
    if (!(b->cr & TRANSMIT)) {
        i2c_rx_step(b);
    } else if (!acknowledged) {
        i2c_stop(b);
        return I2C_NO_ACKNOWLEDGE;
    } else if (b->state == I2C_READ) {  // the address has gone out
        control(b, b->cr & ~TRANSMIT);
        receive(b, b->count);
    } else {
        i2c_tx_step(b);
    }
    return 0;
}

// Returns the error that ends the transfer.
static s32 i2c_step(i2c_bus* b) {
    const u8 status = read(b, STATUS);
    if (!(status & PENDING)) return 0;  // the other controller's interrupt
    const bool lost = (status & (COMPLETE | ADDRESSED | LOST)) == LOST;
    write(b, STATUS, lost ? LOST : status & ~PENDING);
    if (lost) switch_off(b);
    if (b->state == I2C_IDLE) return 0;
    if (status & COMPLETE) return next_byte(b, !(status & NOT_ACKNOWLEDGED));
    return status & ADDRESSED ? I2C_ADDRESSED : lost ? I2C_ARBITRATION_LOST : I2C_UNEXPECTED;
}

void i2c_bus_interrupt(i2c_bus* b) {
    critical_section guard;
    if (const s32 error = i2c_step(b)) finish(b, error);
}

void i2c_interrupt(void*) {
    for (i2c_bus& b : i2c_buses)
        if (b.initialised) i2c_bus_interrupt(&b);
}

// ---- Transfers

static bool wait_until_free(const i2c_bus* b) {
    for (int tests = 0; tests < 1001; ++tests) {
        if (!(read(b, STATUS) & BUSY)) return true;
        sleep_ms(1);
    }
    return false;
}

static int i2c_start(i2c_bus* b, i2c_state state, u8 address, u8* buffer, u32 length, int repeated,
                     int stop) {
    assert_held(&b->lock);
    if (!repeated && !wait_until_free(b)) return I2C_BUS_BUSY;
    critical_section guard;
    if (repeated && (read(b, STATUS) & (PENDING | LOST)) == PENDING) {
        i2c_stop(b);
        return I2C_ARBITRATION_LOST;
    }
    procure_object_init(&b->done, 0);  // forgets a signal that came after its owner had given up
    b->state = state;
    b->buf = buffer;
    b->count = length;
    b->stop = u32(stop);
    control(b, (b->cr & ~NO_ACKNOWLEDGE) | MASTER | TRANSMIT | (repeated ? REPEATED_START : 0));
    b->cr &= ~REPEATED_START;
    write(b, DATA, address | (state == I2C_READ));
    return 0;
}

int i2c_start_write(i2c_bus* b, u8 address, const u8* buffer, u32 length, int repeated, int stop) {
    return i2c_start(b, I2C_WRITE, address, const_cast<u8*>(buffer), length, repeated, stop);
}
int i2c_start_read(i2c_bus* b, u8 address, u8* buffer, u32 length, int repeated, int stop) {
    // A slave that is to send can't be stopped before its first byte: for none the address goes out to write.
    return i2c_start(b, length ? I2C_READ : I2C_WRITE, address, buffer, length, repeated, stop);
}

int i2c_wait(i2c_bus* b) {
    procure_one(&b->done, "procure");
    return b->status;
}

// The transfer is over for its owner: nothing is written to its buffer from now on.
static void give_up(i2c_bus* b) {
    critical_section guard;
    if (b->state == I2C_IDLE) return;  // it has just ended
    i2c_stop(b);
    switch_off(b);
    switch_on(b);
    finish(b, I2C_TIMEOUT);
}

int i2c_wait_timeout(i2c_bus* b, u32 us) {
    timeout_t limit;
    timeout_in_us(&limit, us);
    if (!procure_until(&b->done, &limit, "procure_one")) give_up(b);
    return b->status;
}

static int end_of(i2c_bus* b, int error) { return error ? error : i2c_wait_timeout(b, TRANSFER_US); }

int i2c_write(i2c_bus* b, u8 address, const u8* buffer, u32 length) {
    mutex_guard guard(&b->lock);
    return end_of(b, i2c_start_write(b, address, buffer, length, 0, 1));
}

int i2c_read(i2c_bus* b, u8 address, u8* buffer, u32 length) {
    mutex_guard guard(&b->lock);
    return end_of(b, i2c_start_read(b, address, buffer, length, 0, 1));
}

int i2c_read_register(i2c_bus* b, u8 address, u8 reg, u8* value) {
    mutex_guard guard(&b->lock);
    if (const int error = end_of(b, i2c_start_write(b, address, &reg, 1, 0, 0))) return error;
    return end_of(b, i2c_start_read(b, address, value, 1, 1, 1));
}

}  // namespace mv
