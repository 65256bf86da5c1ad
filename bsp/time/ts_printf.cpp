#include "bsp/time/ts_printf.h"

#include "bsp/time/calendar.h"
#include "bsp/time/tod.h"
#include "zyk/kprintf.h"
#include "zyk/kthread.h"

namespace mv {

void (*ts_print_hook)(const char* f, format_args args);

int ts_vprintf(const char* f, format_args args) {
    if (ts_print_hook) {
        ts_print_hook(f, args);
        return 0;
    }
    tod_time now;
    tod_get(&now);
    const day_time t = day_time_of(u32(now.seconds));
    const kthread_t* const self = kthread_self();
    kprintf("%2u:%02u:%02u.%06u [%.16s]: ", t.hour, t.minute, t.second, now.microseconds,
            self ? self->name : "");
    vkprintf(f, args);
    return 0;
}

}  // namespace mv
