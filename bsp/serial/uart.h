// Registers of the processor's two UARTs. Everything sent
// waits until it has left, so these calls suit any context.
#pragma once
#include "lib/util/types.h"

namespace mv {

enum uart_register : u32 {
    UART_DATA = 0,              // received byte, byte to send
    UART_INTERRUPT_ENABLE = 1,  // 1: received data
    UART_INTERRUPT_ID = 2,
    UART_FIFO_CONTROL = 2,
    UART_LINE_CONTROL = 3,
    UART_MODEM_CONTROL = 4,
    UART_LINE_STATUS = 5,
    // while UART_DIVISOR_ACCESS is set in the line control
    UART_DIVISOR_LOW = 0,
    UART_DIVISOR_HIGH = 1,
    UART_ALTERNATE_FUNCTION = 2,
};
enum : u8 {
    UART_8_BITS = 0x03,
    UART_2_STOP_BITS = 0x04,
    UART_PARITY = 0x08,
    UART_DIVISOR_ACCESS = 0x80,  // line control
    UART_DATA_READY = 0x01,
    UART_EMPTY = 0x40,  // line status
};

u8 uart_read(u32 unit, uart_register reg);
void uart_write(u32 unit, uart_register reg, u8 value);
void uart_program(u32 unit, u8 line_control, u32 divisor);
void uart_send(u32 unit, u8 byte);

}  // namespace mv
