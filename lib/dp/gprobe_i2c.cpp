#include "lib/dp/gprobe_i2c.h"

#include "bsp/i2c.h"
#include "zyk/clock.h"
#include "zyk/kprintf.h"

namespace mv {

bool GProbeI2C::has_port(u32 port) const {
    if (port >= _converters) puts("ERROR: GProbe I2C index out of range");
    return port < _converters;
}

bool GProbeI2C::acquire(u32 port) {
    if (!has_port(port)) return false;
    mutex_lock(&_mutex);
    return true;
}

bool GProbeI2C::release(u32 port) {
    if (!has_port(port)) return false;
    mutex_unlock(&_mutex);
    return true;
}

void GProbeI2C::delay_ms(u32 ms) { sleep_ms(ms); }

// A byte that is lost shows in the reply.
void GProbeI2C::bus_write(u8 address, u8 b) {
    i2c_bus_init(_bus);
    i2c_write(i2c_get_bus(_bus), u8(address << 1), &b, 1);
}

u8 GProbeI2C::bus_read(u8 address) {
    u8 b;
    i2c_bus_init(_bus);
    return i2c_read(i2c_get_bus(_bus), u8(address << 1), &b, 1) == 0 ? b : 0;
}

bool GProbeI2C::transmit_wrapper_prefix(u8* checksum, int packet_length) {
    checksum_add(*checksum, send_byte(u8(packet_length)));
    return true;
}

bool GProbeI2C::receive_wrapper_prefix(u8* checksum, int* msg_len) {
    constexpr int SHORTEST = 3;
    *msg_len = read_byte();
    checksum_add(*checksum, u8(*msg_len));
    if (*msg_len < SHORTEST) puts("GProbe: Invalid I2C respsonse");
    return *msg_len >= SHORTEST;
}

}  // namespace mv
