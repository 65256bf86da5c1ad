#include "dualcores/mpc8641d/tilo/console.h"

#include <cstring>
#include <utility>

#include "dualcores/mpc8641d/tilo/monitor.h"

namespace tilo {

void monitor_console_write(const char* buffer, u32 length) {
    for (const char* end = buffer + length; monitor_console && buffer < end;) {
        const auto* feed = static_cast<const char*>(std::memchr(buffer, '\n', size_t(end - buffer)));
        const u32 run = u32((feed ? feed : end) - buffer);
        if (run) monitor_write(monitor_console, buffer, run);
        if (!feed) return;
        monitor_write(monitor_console, "\r\n", 2);
        buffer = feed + 1;
    }
}

void monitor_console_putc(char c) { monitor_console_write(&c, 1); }

static constexpr console_device monitor_device{monitor_console_putc, monitor_console_write, nullptr, nullptr};
static const console_device* current = &monitor_device;

const console_device* console_device_set(const console_device* device) {
    if (current && current->detach) current->detach(device);
    return std::exchange(current, device);
}

void tilo_console_putc(char c) {
    if (current) current->putc(c);
}
void tilo_console_write(const char* buffer, u32 length) {
    if (current) current->write(buffer, length);
}
int tilo_console_getc() { return current && current->getc ? current->getc() : -1; }

}  // namespace tilo
