/*
 * Packs the station, port and register number into four command bytes for the switch, then sends
 * the value along with them or fetches it in a second transfer.
 */
#include "bsp/pci/pcie_switch.h"

#include "bsp/i2c.h"
#include "lib/util/bytes.h"

namespace mv {

constexpr u8 SWITCH = 0xDE;  // on I2C bus 0
enum : u8 { SWITCH_WRITE = 3, SWITCH_READ = 4 };

// The register's byte offset travels as a word number, and the port's two bits are split over two
// bytes. Station 1, port 2, register 0x260 give 0x03, 0x3C and 0x98 after the kind.
static void select(u8* command, u8 kind, u32 station, u32 port, u32 reg) {
    constexpr u32 ALL_BYTES = 0x3C;
    command[0] = kind;
    command[1] = u8((station << 1 & 6) | (port >> 1 & 1));
    command[2] = u8((port << 7 & 0x80) | ALL_BYTES | (reg >> 10 & 3));
    command[3] = u8(reg >> 2);
}

void pex8624_i2c_write(u32 station, u32 port, u32 reg, u32 value) {
    u8 command[8];
    select(command, SWITCH_WRITE, station, port, reg);
    store_be32(command + 4, value);
    i2c_bus_init(0);
    i2c_write(i2c_get_bus(0), SWITCH, command, sizeof command);
}

u32 pex8624_i2c_read(u32 station, u32 port, u32 reg) {
    u8 command[4], value[4] = {};
    select(command, SWITCH_READ, station, port, reg);
    i2c_bus_init(0);
    i2c_write(i2c_get_bus(0), SWITCH, command, sizeof command);
    i2c_read(i2c_get_bus(0), SWITCH, value, sizeof value);
    return load_be32(value);
}

}  // namespace mv
