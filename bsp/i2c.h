// The processor's two I2C controllers as masters. Call i2c_bus_init before each transfer: a controller that
// lost the bus to another master stays off until then. Addresses are in the 8-bit form, bit 0 clear. A caller
// sleeps until its transfer has ended, at most 10 ms; the results are 0 or a code below.
#pragma once
#include "zyk/kmutex.h"
#include "zyk/procure.h"

namespace mv {

enum : s32 {
    I2C_BUS_BUSY = -300,  // for 1001 tests, 1 ms apart: nothing was sent
    I2C_NO_ACKNOWLEDGE = -301,
    I2C_NOT_MASTER = -302,
    I2C_ADDRESSED = -303,  // as a slave
    I2C_ARBITRATION_LOST = -304,
    I2C_UNEXPECTED = -305,  // an interrupt without a cause
    I2C_TIMEOUT = -306,     // the transfer was given up, its buffer is free
};

enum i2c_state : s32 { I2C_IDLE, I2C_READ, I2C_WRITE };

struct i2c_bus {
    u32 base;  // of the controller's registers, from the first controller's
    u32 initialised;
    u32 bus;
    s32 status;           // of the last transfer
    kmutex_t lock;        // held by the owner of the current transfer
    procure_object done;  // signalled when a transfer ends
    u8 cr;                // what the control register holds
    i2c_state state;
    u32 stop;  // 0: the bus stays claimed for a repeated START
    u8* buf;
    u32 count;
};
extern i2c_bus i2c_buses[2];

void i2c_bus_init(u32 bus);
void i2c_controller_init(i2c_bus* b, u32 bus, u8 own_address, u8 divider);
i2c_bus* i2c_get_bus(u32 bus);

int i2c_write(i2c_bus* b, u8 address, const u8* buffer, u32 length);  // length 0: is the slave there?
int i2c_read(i2c_bus* b, u8 address, u8* buffer, u32 length);
int i2c_read_register(i2c_bus* b, u8 address, u8 reg, u8* value);

// ---- The same in steps, for a caller that holds `lock`: start, then wait once.
int i2c_start_write(i2c_bus* b, u8 address, const u8* buffer, u32 length, int repeated, int stop);
int i2c_start_read(i2c_bus* b, u8 address, u8* buffer, u32 length, int repeated, int stop);
int i2c_wait(i2c_bus* b);
int i2c_wait_timeout(i2c_bus* b, u32 us);
void i2c_stop(i2c_bus* b);

void i2c_interrupt(void*);  // of both controllers
void i2c_bus_interrupt(i2c_bus* b);

}  // namespace mv
