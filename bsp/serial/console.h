// Console output: one character at a time into the first UART, from any context. A line feed goes out as a
// carriage return at once and the line feed itself before the next character.
#pragma once
#include "lib/util/types.h"

namespace mv {

struct console_device {
    void (*putc)(s32 argument, char c);
    void (*close)(s32 argument);
};

// While it is on, the text takes up all that is printed;
// once it is full, it goes off. Its user clears the text.
extern u32 console_capture_on;
extern char console_capture[0xFF00];

void console_uart_init();
void console_set_device(const console_device* device);
void console_putc(char c);
void console_putc_port(char c, int port);
void console_write(const char* buffer, u32 length);
void console_write_bytes(const u8* buffer, u32 length);
u32 console_quiet_ms();      // since the last character of a console_write
void console_end_waiting();  // for a panic: prints the end of what was to come later, and now all at once
void console_hook_nop();

}  // namespace mv
