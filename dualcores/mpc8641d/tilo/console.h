// The loader's console. All that is printed, by kprintf too, goes to the current device: the boot monitor's
// console unless another is set. Keys come from uart_getc.
#pragma once
#include "dualcores/mpc8641d/tilo/tilo.h"

namespace tilo {

struct console_device {
    void (*putc)(char c);
    void (*write)(const char* buffer, u32 length);
    void (*detach)(const console_device* successor);  // these two may be null
    int (*getc)();
};
const console_device* console_device_set(const console_device* device);  // returns the one before

void tilo_console_putc(char c);
void tilo_console_write(const char* buffer, u32 length);
int tilo_console_getc();  // -1: the device has no keys

void monitor_console_putc(char c);
void monitor_console_write(const char* buffer, u32 length);

}  // namespace tilo
