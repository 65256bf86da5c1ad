#include "lib/dp/gprobe_serial.h"

#include "bsp/spartan.h"
#include "lib/util/number.h"
#include "sw/sdi/spartan_words.h"
#include "zyk/clock.h"
#include "zyk/kprintf.h"

namespace mv {

enum uart_word : u32 { RECEIVE = 48, STATUS = 49, TRANSMIT = 90, BAUD_DIVISOR = 91, CONTROL = 92 };

SpartanGProbeSerial& SpartanGProbeSerial::getInstance() {
    static SpartanGProbeSerial serial;
    return serial;
}

void SpartanGProbeSerial::uart_write(u32 data) { spartan_write(TRANSMIT, data & 0x1FF); }
u32 SpartanGProbeSerial::uart_read() { return spartan_read(RECEIVE) & 0xFFF; }
u32 SpartanGProbeSerial::uart_status() { return spartan_read(STATUS) & 0xF; }
void SpartanGProbeSerial::set_baud_divisor(u32 divisor) { spartan_write(BAUD_DIVISOR, divisor & 0xFFFF); }
void SpartanGProbeSerial::set_control_field(u32 shift, u32 bits, u32 value) {
    set_field(ctrl_shadow, shift, bits, value);
    spartan_write(CONTROL, ctrl_shadow);
}

void SpartanGProbeSerial::init(u32 uart_count, u32 divisor, u32 f6_7, u32 f11_12, u32 f8_10, u32 f3_4, u32 f5,
                               u32 f13) {
    if (_initialized) {
        puts("SpartanGProbeSerial Instance has already been initialized!");
        return;
    }
    _uart_count = uart_count;
    ctrl_shadow = 0;
    set_baud_divisor(divisor);
    set_control_field(6, 2, f6_7);
    set_control_field(11, 2, f11_12);
    set_control_field(8, 3, f8_10 << 1 | (f8_10 > 0));
    set_control_field(3, 2, f3_4);
    set_control_field(5, 1, f5);
    set_control_field(13, 1, f13);
    _initialized = true;
}

bool SpartanGProbeSerial::has_port(u32 port) const {
    if (port >= _uart_count) puts("ERROR: GProbe UART index out of range");
    return port < _uart_count;
}

bool SpartanGProbeSerial::acquire(u32 port) {
    if (!has_port(port)) return false;
    mutex_lock(&_mutex);
    hw_set_dp_lane_sel(port);
    return true;
}

bool SpartanGProbeSerial::release(u32 port) {
    if (!has_port(port)) return false;
    mutex_unlock(&_mutex);
    return true;
}

void SpartanGProbeSerial::delay_ms(u32 ms) { sleep_ms(ms); }

// A UART that stays full loses bytes, without further waits, until it has room again: the command then fails.
u8 SpartanGProbeSerial::send_byte(u8 b) {
    constexpr u32 MOST_WAITS = 250;
    for (u32 waits = 0; uart_tx_full(); ++waits) {
        if (_stuck) return b;
        delay_ms(2);
        _stuck = waits == MOST_WAITS;
        if (_stuck) puts("ERROR: GProbe UART does not send");
    }
    _stuck = false;
    uart_write(b);
    return b;
}

void SpartanGProbeSerial::flush_receive() {
    constexpr u32 ROUNDS = 20, MOST_BYTES = 4096;
    for (u32 round = 0; round < ROUNDS && !rx_empty(); ++round) {
        for (u32 bytes = 0; !rx_empty(); ++bytes) {
            if (bytes == MOST_BYTES) {
                puts("ERROR: GProbe UART does not stop receiving");
                return;
            }
            read_byte();
        }
        delay_ms(1);
    }
}

}  // namespace mv
