#include "bsp/serial/uart.h"

#include "zyk/critical.h"

namespace mv {

static u32 address(u32 unit, uart_register reg) { return 0xE0004500 + 0x100 * unit + reg; }

u8 uart_read(u32 unit, uart_register reg) { return io_read8(address(unit, reg)); }
void uart_write(u32 unit, uart_register reg, u8 value) { io_write8(address(unit, reg), value); }

void uart_program(u32 unit, u8 line_control, u32 divisor) {
    critical_section guard;  // a character printed meanwhile would land in the divisor
    uart_write(unit, UART_LINE_CONTROL, line_control);
    uart_write(unit, UART_FIFO_CONTROL, 0x01);  // on
    uart_write(unit, UART_MODEM_CONTROL, 0x02);
    uart_write(unit, UART_LINE_CONTROL, line_control | UART_DIVISOR_ACCESS);
    uart_write(unit, UART_ALTERNATE_FUNCTION, 0);
    uart_write(unit, UART_DIVISOR_LOW, u8(divisor));
    uart_write(unit, UART_DIVISOR_HIGH, u8(divisor >> 8));
    uart_write(unit, UART_LINE_CONTROL, line_control);
}

void uart_send(u32 unit, u8 byte) {
    uart_write(unit, UART_DATA, byte);
    while (!(uart_read(unit, UART_LINE_STATUS) & UART_EMPTY)) cpu_relax();
}

}  // namespace mv
