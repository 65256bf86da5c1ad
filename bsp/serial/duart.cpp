#include "bsp/serial/duart.h"

#include "bsp/board_support.h"
#include "bsp/serial/console.h"
#include "bsp/serial/serial_ports.h"
#include "bsp/serial/uart.h"
#include "bsp/time/ts_printf.h"
#include "zyk/clock.h"
#include "zyk/interrupts/extintr_pic.h"

namespace mv {

duart duarts[2];
static constexpr int sources[2] = {46, 32};

s32 serial_console_port = -1;
static void serial_console_putc(s32, char c) { port_putc(serial_console_port, u8(c)); }
static constexpr console_device serial_console_device = {serial_console_putc, nullptr};

void serial_duarts_attach() {
    duart_attach(0, 6);
    duart_attach(1, 7);
}

duart* duart_attach(u32 unit, u32 port) {
    sleep_ms(100);
    duart* d = &duarts[unit];
    ksnprintf(d->name, sizeof d->name, "duart%u", unit);
    d->port = port;
    d->unit = unit;
    ts_printf("%s. unit: %d, port(dbp:): %d(%d), platform_cp: %d\n", "duart_attach", unit, port, 0,
              serial_console_port);
    if (port == 0 && serial_console_port == -1) {
        serial_console_port = 0;
        console_set_device(&serial_console_device);
    }
    ts_printf("%s. unit: %d, port: %d. register driver\n", "duart_attach", unit, port);
    serial_port_set_driver(int(port), d, duart_setup, duart_enable, duart_query, duart_start_tx, nullptr);
    d->vector = intr_establish(sources[unit], 14, duart_interrupt, d);
    intr_enable(d->vector);
    return d;
}

int duart_setup(void* unit, int, int rate, int bits, int parity) {
    const auto* d = static_cast<duart*>(unit);
    const u32 divisor = rate > 0 ? u32((s64(8) * rate + bus_frequency) / (s64(16) * rate)) : 0;
    ts_printf("%s. unit: %d, rate: %d, d: %u\n", "duart_setup", d->unit, rate, divisor);
    if (rate < 9600) {
        ts_printf("%s. unit: %d, rate: %d, d: %u return due to rate too small\n", "duart_setup", d->unit,
                  rate, divisor);
        return 1;
    }
    uart_program(d->unit, UART_8_BITS | (bits > 1 ? UART_2_STOP_BITS : 0) | (parity ? UART_PARITY : 0),
                 divisor);
    ts_printf("%s. Done unit: %d, rate: %d, d: %u\n", "duart_setup", d->unit, rate, divisor);
    return 1;
}

void duart_enable(void* unit, int on) {
    uart_write(static_cast<duart*>(unit)->unit, UART_INTERRUPT_ENABLE, on ? 1 : 0);
}

int duart_query(void*, int) { return 0; }

void duart_start_tx(void* unit) {
    const auto* d = static_cast<duart*>(unit);
    while (serial_port_tx_count(int(d->port))) uart_send(d->unit, serial_port_tx_getc(int(d->port)));
}

void duart_interrupt(void* unit) {
    const auto* d = static_cast<duart*>(unit);
    u8 status = uart_read(d->unit, UART_LINE_STATUS);
    uart_read(d->unit, UART_INTERRUPT_ID);
    while (status & UART_DATA_READY) {
        serial_port_rx_putc(int(d->port), uart_read(d->unit, UART_DATA));
        status = uart_read(d->unit, UART_LINE_STATUS);
    }
}

}  // namespace mv
