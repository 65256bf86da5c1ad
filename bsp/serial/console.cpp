#include "bsp/serial/console.h"

#include <cstring>

#include "bsp/board_support.h"
#include "bsp/serial/held_prints.h"
#include "bsp/serial/late_prints.h"
#include "bsp/serial/uart.h"
#include "zyk/critical.h"
#include "zyk/program.h"
#include "zyk/timebase.h"

namespace mv {

u32 console_capture_on;
char console_capture[0xFF00];

static void uart_console_putc(s32 channel, char c) { uart_send(channel, u8(c)); }
static void uart_console_close(s32) {}
static constexpr console_device uart_console_device = {uart_console_putc, uart_console_close};

static const console_device* console_dev;
static bool console_pending_lf;
static u32 last_write_ms;

void console_uart_init() {
    constexpr u32 RATE = 16 * 115'200;
    console_pending_lf = false;
    uart_program(0, UART_8_BITS | UART_2_STOP_BITS, (bus_frequency + RATE / 2) / RATE);
    console_dev = &uart_console_device;
}

void console_set_device(const console_device* device) {
    if (console_dev && console_dev->close) console_dev->close(0);
    console_dev = device;
}

static void capture(char c) {
    if (!console_capture_on) return;
    const size_t length = strnlen(console_capture, sizeof console_capture);
    if (length < sizeof console_capture - 1) {
        console_capture[length] = c;
        console_capture[length + 1] = 0;
    } else {
        console_capture_on = 0;
    }
}

static void send(char c) {
    if (console_dev && console_dev->putc) console_dev->putc(0, c);
    capture(c);
}

void console_putc(char c) {
    if (this_program.console_putc) return this_program.console_putc(c);
    critical_section guard;
    if (console_pending_lf) send('\n');
    console_pending_lf = c == '\n';
    send(c == '\n' ? '\r' : c);
}

void console_putc_port(char c, int) { console_putc(c); }
void console_write(const char* buffer, u32 length) {
    if (this_program.console_write) return this_program.console_write(buffer, length);
    if (late_prints::take(buffer, length) || held_prints::take(buffer, length)) return;
    for (u32 i = 0; i < length; ++i) {
        console_putc(buffer[i]);
        last_write_ms = tb_now_ms32();
    }
}
u32 console_quiet_ms() { return tb_now_ms32() - last_write_ms; }
void console_write_bytes(const u8* buffer, u32 length) {
    console_write(reinterpret_cast<const char*>(buffer), length);
}
void console_end_waiting() {
    constexpr u32 LONGEST = 4096;  // of each: the watchdog does not wait for more
    late_prints::stop(LONGEST);
    held_prints::stop(LONGEST);
}
void console_hook_nop() {}

}  // namespace mv
